import { deployment } from '../../base/deployment'
import type { User } from '../../core/users/user'
import type { RoomRecord } from './record'

/** What decides which controls a room shows. */
export interface RoomFacts {
  full: RoomRecord
  /** The club whose room this is, as far as it matters here. */
  club: Pick<User, 'isMember' | 'isHelper' | 'canAdmin' | 'isDemoclub' | 'members'> | undefined
  clubNumber: string | undefined
  tournament: string | undefined
  /** The user's place in the club, "D$USD-12.5". */
  role: string | undefined
  hasClubs: boolean
  isAdmin: boolean
  edition: { isTest?: boolean; isOzvena?: boolean; isZentola?: boolean; promo?: { createclub?: boolean } | undefined }
}

/** The controls of a room, each shown or not. */
export interface Offers {
  play: boolean
  promotion: boolean
  analysis: boolean
  /** The bridge room leads to the solo table and its puzzles. */
  bridgeAnalysis: boolean
  puzzles: boolean
  eventResults: boolean
  createClub: boolean
  /** The only member of a club is asked to invite others. */
  inviteFirst: boolean
  inviteByMail: boolean
  createTour: boolean
  newGame: boolean
  newTournament: boolean
  playersChat: boolean
  closedNotice: boolean
}

export function offersOf(facts: RoomFacts): Offers {
  const { full, club, clubNumber, tournament, hasClubs, edition } = facts
  const { isTest = false, isOzvena = false, isZentola = false, promo } = edition
  const members = Number(club?.members) || 0
  const role = facts.role?.split('$')[0]
  const isMember = isTest || Boolean(club?.isMember)
  const mayPlay = Boolean(full.autotables || full.mayplay)
  const newGame = (isMember || (!clubNumber && isZentola)) && mayPlay
  const hasGame = isOzvena || full.game !== undefined
  const isSelling = promo !== undefined && !full.back && !tournament
  const hasSolo = full.game === 'bridge' && !tournament && !club
  return {
    play: (!isZentola || isTest) && !tournament && !full.noplay && !club,
    promotion: isSelling,
    analysis: isOzvena || isTest,
    bridgeAnalysis: hasSolo,
    puzzles: hasSolo,
    eventResults: hasSolo && Boolean(deployment.featuredEvent),
    createClub: promo?.createclub === true && !hasClubs,
    inviteFirst: members === 1 && club?.isHelper === true,
    inviteByMail: isTest || (facts.isAdmin && full.team !== undefined),
    createTour: isTest || (role?.includes('C') === true && hasGame),
    newGame,
    newTournament: newGame && Boolean(club?.isHelper || club?.canAdmin),
    playersChat: newGame && (isTest || (club?.isHelper === true && members > 1 && !club.isDemoclub)),
    closedNotice: clubNumber !== undefined && full.closed === true && !isMember,
  }
}
