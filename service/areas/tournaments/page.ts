import type { Facts, Say } from '../../facts-page'
import type { Person } from '../../world/people'
import type { Tour } from './tour'

const KINDS = {
  single: ['Individual', 'Личный'],
  pair: ['Pairs', 'Парный'],
  team: ['Teams', 'Командный'],
} satisfies Record<string, Parameters<Say>>

/** The tournament's own page on the client host, which the lobby shows in a frame. */
export function tourPage(tour: Tour, people: ReadonlyMap<string, Person>, say: Say): Facts {
  const { kind, rounds, founder, fee } = tour.plan
  const [first] = tour.phase === 'finished' ? tour.groups : []
  const nameOf = (uid: string) => people.get(uid)?.name ?? uid
  const facts = [
    first && [
      say('Winner', 'Победитель'),
      first.map(({ name, members }) => name ?? members.map(nameOf).join(' + ')).join(', '),
    ],
    [say('Format', 'Формат'), say(...KINDS[kind])],
    [say('Rounds', 'Туров'), rounds],
    [say('Entry', 'Взнос'), fee ? `💰${fee}` : say('Free', 'Бесплатно')],
    [say('Director', 'Судья'), nameOf(founder)],
  ]
  return { title: tour.plan.title, facts }
}
