import { env } from '../../base/env'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { core } from '../state'
import type { User } from './user'

/** The user's own place and money in a club. */
export interface MyPlace {
  /** Whose place it is: a later user of this page must not see it. */
  uin: string
  state?: string
  balance?: number
}

/** Everybody may look around in the demo club as its captain. */
const isOpenToAll = (club: User) => club.strid === 'demo' || (env.ZENTOLA && club.id === 'team_1')

export const isDemoclub = (club: User): boolean => club.strid === 'demo' || club.id === 'team_1'

const stateHolds = (club: User, letters: string) => [...letters].some(letter => club.mystate?.includes(letter))

/**
 * The user's own state is told with every change; the list of those who run the club was read some time ago. So that
 * counts only for somebody whose state was not told.
 */
const hasRole = (club: User, letters: string, isListed: boolean) =>
  isOpenToAll(club) || (club.mystate === undefined ? isListed : stateHolds(club, letters))

/** "D" in the user's state: the captain. */
export const isCaptain = (club: User): boolean => hasRole(club, 'D', club.captain?.isMe === true)

export const isHelper = (club: User): boolean =>
  hasRole(club, 'C', false) || (isCaptain(club) && club.captain?.isMe === true)

export const canAdmin = (club: User): boolean =>
  hasRole(club, 'CD', session.uid !== undefined && adminsOf(club).includes(session.uid))

/** For plain members their state in the club, as the service wrote it. */
export const isMember = (club: User): string | boolean =>
  isOpenToAll(club) || isHelper(club) || core.myTeamsMap.get(club.numericid ?? '') || false

export function balanceIn(club: User): number | undefined {
  if (club.place?.balance !== undefined) return club.place.balance
  const entrance = numberOf(club.entrance_balance)
  return entrance && (isDemoclub(club) || isMember(club)) ? entrance : undefined
}

export const adminsOf = (club: User): readonly string[] =>
  (typeof club.admins === 'string' ? club.admins.split(/[\s,;]+/) : listOf(club.admins)).flatMap(id => textOf(id) || [])

/** The first of "bridge-open chess-blitz" is the club's sign: "bridge". */
export const gameIcon = (club: User): string =>
  club.objectid === 'team' ? (textOf(club.games)?.trim().split(/\s+/)[0]?.split('-')[0] ?? '') : ''

export const isFreetrial = (club: User, now: number): boolean =>
  club.freetrial === true || now / 1000 < (numberOf(recordOf(club.trial).free) ?? 0)
