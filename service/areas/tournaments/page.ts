/*
 * Builds the title and rows of facts for one tournament from its plan and its current groups, with
 * `say` choosing between the English and the Russian wording.
 */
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
  const nameOf = (uid: string) => people.get(uid)?.name ?? uid
  // A place is one more than the number of units in better groups, so equals share it: groups of
  // 1, 2 and 1 units give places 1, 2, 2 and 4. Before the first round there are no rows.
  const standings = (tour.round > 0 ? tour.groups : []).flatMap((group, at, all) =>
    group.map(({ name, members, score }) => [
      all.slice(0, at).flat().length + 1,
      `${name ?? members.map(nameOf).join(' + ')} · ${Number(score.toFixed(2))}`,
    ]),
  )
  const facts = [
    [say('Format', 'Формат'), say(...KINDS[kind])],
    [say('Rounds', 'Туров'), rounds],
    [say('Entry', 'Взнос'), fee ? `💰${fee}` : say('Free', 'Бесплатно')],
    [say('Director', 'Судья'), nameOf(founder)],
    ...standings,
  ]
  return { title: tour.plan.title, facts }
}
