/*
 * Makes the tournaments that exist from the beginning. Small helpers build a tour, fill it with
 * people, add seekers of partners and step it forward with the same `advance` that the running
 * service uses. Filling has to come before stepping, because a tour with fewer than two units is
 * cancelled instead of started.
 */
import type { Random } from '../../../src/base/clock'
import { Tour, type TourPlan } from './tour'

const MINUTE = 60_000
const [ANNA, BORIS, BOB] = ['17', '19', '5']

/** A tournament of each kind and in each phase. `people` are those whom nobody can sign in as. */
export function sampleTours(now: number, people: readonly string[], random: Random): Tour[] {
  // Shared by all calls of `some`, so people are dealt out in turn and start again from the first
  // when the list is used up. Another call in between shifts everybody after it.
  let taken = 0
  const some = (count: number) => Array.from({ length: count }, () => people[taken++ % people.length]!)
  const make = (id: number, title: string, game: string, minutes: number, more: Partial<TourPlan> = {}) => {
    // Rounds the start up to a full five minutes: 90 minutes after 12:02 gives 13:35.
    const start = Math.ceil((now + minutes * MINUTE) / (5 * MINUTE)) * 5 * MINUTE
    return new Tour({ id, title, game, kind: 'single', start, rounds: 5, founder: BOB, ...more })
  }
  const fill = (tour: Tour, units: number, size: number, names: string[] = []) => {
    for (let unit = 0; unit < units; unit++) tour.add(some(size), names[unit])
    return tour
  }
  // Odd steps begin a round and even ones end it. Seven steps leave the Thursday pairs playing
  // round 4, three leave the match in round 2, and ten finish the five rounds of backgammon.
  const played = (tour: Tour, steps: number) => {
    for (let step = 0; step < steps; step++) tour.advance(now, random)
    return tour
  }
  const looking = (tour: Tour) => {
    for (const [index, uid] of some(3).entries())
      tour.lookers.set(uid, `${1480 + index * 85}${index === 1 ? '/pays' : ''}`)
    return tour
  }

  const about = 'Swiss system, <b>5 rounds</b>, 5+3 on the clock. Latecomers may join until the second round.'
  const spring = make(77, 'Spring Cup', 'chess-blitz', 90, {
    location: 'spring',
    founder: ANNA,
    fee: 100,
    prize: 150_000,
    about,
  })
  for (const sponsor of some(2)) spring.sponsors.add(sponsor)
  const thursday = make(78, 'Thursday pairs', 'bridge', -15, {
    kind: 'pair',
    rounds: 8,
    road: 'service',
    isEndless: true,
  })
  thursday.add([ANNA, BOB])
  const match = make(81, 'Four capitals', 'chess', -10, { kind: 'team', rounds: 9, isEndless: true })
  const [unnamed = '', unpaid = ''] = some(2)
  // The first four members take the seats, so the two with problems, who come last of the seven,
  // are in the team but not at a table.
  match.add([ANNA, ...some(4), unnamed, unpaid], 'Vilnius').problems = { [unnamed]: 'f', [unpaid]: '$' }
  const waiting = make(84, 'Night durak', 'durak', 40)
  // Set by hand, since `advance` goes from "reg" straight to "play".
  waiting.phase = 'wait'
  return [
    fill(spring, 9, 1),
    played(fill(thursday, 13, 2), 7),
    looking(fill(make(79, 'Open pairs', 'bridge', 60, { kind: 'pair', road: 'lobby' }), 4, 2)),
    looking(fill(make(80, 'Club pairs', 'bridge', 120, { kind: 'pair', club: 12, founder: BORIS }), 3, 2)),
    played(fill(match, 3, 4, ['Riga', 'Tallinn', 'Kyiv']), 3),
    fill(make(82, 'Team blitz', 'chess-blitz', 1800, { kind: 'team' }), 2, 4, ['Knights', 'Rooks']),
    played(fill(make(83, 'Morning backgammon', 'bg', -300, { founder: ANNA, prize: 50_000 }), 12, 1), 10),
    fill(waiting, 6, 1),
    looking(fill(make(85, 'Pairs with robots', 'bridge', 150, { kind: 'pair', road: 'service' }), 2, 2)),
  ]
}

/** A tournament so old that only the HTTP API knows it. */
export function archivedTour(now: number, people: readonly string[], random: Random): Tour {
  const start = now - 400 * 24 * 60 * MINUTE
  const tour = new Tour({ id: 76, title: 'Winter Cup', game: 'pref', kind: 'single', start, rounds: 3, founder: BOB })
  for (const uid of people.slice(0, 8)) tour.add([uid])
  // Three rounds take six steps. At least two people are needed: with fewer the tour would be
  // cancelled and this loop would not end.
  while (tour.phase !== 'finished') tour.advance(now, random)
  return tour
}
