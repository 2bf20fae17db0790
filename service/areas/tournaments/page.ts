import { markup } from '../../../src/base/markup'
import type { Person } from '../../world/people'
import type { Tour } from './tour'

const KINDS = { single: 'Individual', pair: 'Pairs', team: 'Teams' }

/** The tournament's own page on the client host, which the lobby shows in a frame. It speaks English only. */
export function tourPage(tour: Tour, people: ReadonlyMap<string, Person>): string {
  const { kind, rounds, founder, fee } = tour.plan
  const [first] = tour.phase === 'finished' ? tour.groups : []
  const nameOf = (uid: string) => people.get(uid)?.name ?? uid
  const facts = [
    first && ['Winner', first.map(({ name, members }) => name ?? members.map(nameOf).join(' + ')).join(', ')],
    ['Format', `${KINDS[kind]}, ${rounds} rounds`],
    ['Entry', fee ? `${fee} crells` : 'Free'],
    ['Director', nameOf(founder)],
  ]
  return markup`<!doctype html><html lang="en"><meta charset="utf-8"><title>${tour.plan.title}</title>
    <meta name="viewport" content="width=device-width"><style>
      :root { color-scheme: light dark; font: 15px/1.4 system-ui, sans-serif; color: light-dark(#1c2320, #eceeea) }
      body { margin: 16px }
      dl { display: grid; grid-template-columns: auto 1fr; gap: 6px 24px; margin: 0 }
      dt { color: light-dark(#5a645f, #9aa5a0) }
      dd { margin: 0 }
    </style><dl>${facts.map(fact => fact && markup`<dt>${fact[0]}</dt><dd>${fact[1]}</dd>`)}</dl></html>`.html
}
