import type { Facts } from '../../facts-page'
import type { Person } from '../../world/people'
import type { Tour } from './tour'

const KINDS = { single: 'Individual', pair: 'Pairs', team: 'Teams' }

/** The tournament's own page on the client host, which the lobby shows in a frame. */
export function tourPage(tour: Tour, people: ReadonlyMap<string, Person>): Facts {
  const { kind, rounds, founder, fee } = tour.plan
  const [first] = tour.phase === 'finished' ? tour.groups : []
  const nameOf = (uid: string) => people.get(uid)?.name ?? uid
  const facts = [
    first && ['Winner', first.map(({ name, members }) => name ?? members.map(nameOf).join(' + ')).join(', ')],
    ['Format', `${KINDS[kind]}, ${rounds} rounds`],
    ['Entry', fee ? `${fee} crells` : 'Free'],
    ['Director', nameOf(founder)],
  ]
  return { title: tour.plan.title, facts }
}
