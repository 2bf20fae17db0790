/** The ways of inviting people in one import. */
import { siteLink } from '../../base/site-link'
import { invite as choosePeople, type InviteOptions } from './choose'
import { shareUrl } from './share'

export { type InviteOptions, preparePerson, selectTeamMembers } from './choose'
export { confirmInvite, inviteTourPartner, lookForPartner } from './partner'
export { type ShareOptions, shareUrl } from './share'
export { type InvitingTable, inviteGame, inviteHeading, makeSpeech } from './table'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/inv': typeof import('./flows')
  }
}

/** Asks whom to invite; with the action "shareurl" it goes straight to the link. */
export async function invite(
  options: InviteOptions & { action?: string | undefined },
): ReturnType<typeof choosePeople> {
  if (options.action !== 'shareurl') return choosePeople(options)
  await shareUrl(options)
  return undefined
}

/** The link that brings friends to the site. */
export const inviteFriends = (): Promise<void> =>
  shareUrl({ url: siteLink('/'), heading: '{Invitefriends}', text: '{Letsplay}' })
