import type { Topics } from '../topics'

export interface Club {
  id: number
  name: string
  members: number[]
  /** The manager, then the helpers. */
  admins: number[]
  currency: string
  /** Picture id. */
  emblem: string
  /** The halls whose tables it offers, where its manager has chosen them. */
  games?: string
  /** The end of its trial, in seconds. */
  trialEnd?: number
}

/** A manager cannot switch poker on: the operator grants it, here to every club. */
export const CLUB_GAMES = 'bridge pref poker'

/** Everybody may look around in it as its manager would. */
export const DEMO_CLUB = 99
export const DEMO_BALANCE = 100

export const CLUBS: readonly Club[] = [
  {
    id: 12,
    name: 'Vilnius Card Club',
    members: [5, 6, 17, 19, 21, 33],
    admins: [17, 19],
    currency: 'USD',
    emblem: 'c2'.padEnd(32, '0'),
  },
  { id: 14, name: 'Четыре туза', members: [17, 18, 20], admins: [18, 17], currency: '', emblem: 'c01'.padEnd(32, '0') },
  { id: DEMO_CLUB, name: 'Demo', members: [5, 6, 21], admins: [5], currency: 'DEMO', emblem: 'c13'.padEnd(32, '0') },
]

export function publishClub(topics: Topics, { id, name, members, currency, games = CLUB_GAMES }: Club): void {
  const topic = `team_${id}`
  topics.set(topic, 'full', {
    id: topic,
    title: name,
    type: 'team',
    tid: id,
    back: 'home',
    currsymbol: currency,
    game: 'bridge',
    games,
    mayplay: 1,
  })
  topics.set(topic, 'members', members.length)
  if (!topics.has(`games_${id}`)) topics.setMap(`games_${id}`, 'list', {})
  topics.setMap(topic, 'online', Object.fromEntries(members.map(member => [member, ''])))
}
