/** Clubs for their members. */
import { teamMember } from './account/window'
import { chargeClubAccount } from './charge'
import { clubOf } from './club'
import { createClub } from './create'
import { deposit } from './deposit'
import { demoClick, trialClick } from './hints'
import { TeamLine } from './line'
import { transferRequestReceived } from './requests'
import { teamTransferTo } from './transfer'

/**
 * Tells the core which functions of this module it may call, by type alone; a changed signature
 * here shows up there when compiling.
 */
declare module '../../core/commands/effects' {
  interface ClubModule {
    teamMember: typeof teamMember
    createClub: typeof createClub
    transferRequestReceived: typeof transferRequestReceived
  }
}

/** The user's own account in the club that a button names. */
export const member = (data: unknown): Promise<void> => teamMember(clubOf(data))

/**
 * Button markup refers to some of these by name, as in "team.demoClick", so a rename has to be
 * carried into those strings too.
 */
export {
  chargeClubAccount,
  createClub,
  demoClick,
  deposit,
  TeamLine,
  teamMember,
  teamTransferTo,
  transferRequestReceived,
  trialClick,
}
