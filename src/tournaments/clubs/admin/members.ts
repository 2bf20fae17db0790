/*
 * Lists a club's members in a selection window and invites new ones. The list is loaded on
 * opening, on return to the window and whenever a stored note or limit is announced on the bus; a
 * click hands the member on to the account window. Inviting is limited to those who run the club.
 */
import { Bus } from '../../../base/bus'
import { asWritten, markup } from '../../../base/markup'
import { siteLink } from '../../../base/site-link'
import { API } from '../../../core/commands/api'
import { askOnce, askToShow, showRefusal } from '../../../core/commands/asking'
import { User } from '../../../core/users/user'
import { listOf, recordOf, textOf } from '../../../gate/read'
import { withCode } from '../../../people/invitations/codes'
import { makeSelectWindow } from '../../../people/select-window'
import { toast } from '../../../runtime/kit/windows'
import { loadModule } from '../../../runtime/modules/loader'
import { pressOnce } from '../../../runtime/waiting'
import { teamMember } from '../account/window'
import { clubOf, nameOf } from '../club'

const runs = (club: User) => club.isHelper || club.isCaptain

/** The club's members with their balances; a click opens the member's account. */
export async function teamMembers(given: unknown, options: { showChatCounter?: boolean } = {}): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  const [window, view] = makeSelectWindow({
    id: `teamusers_${club.id}`,
    picture: club.getPicture,
    title: '{Players}',
    keep: true,
    withme: true,
    filters: true,
    // The rights are judged at the click, so a role changed while the list is open counts.
    onclick: (_event, card) => teamMember(club, User.get(card.dataset.origin), { admin: runs(club) }),
    ...options,
  })
  // Several refills may overlap; a reply that is no longer the latest is dropped, so older data
  // cannot overwrite newer.
  let requests = 0
  const refill = async () => {
    const number = ++requests
    const path = runs(club) ? 'teamadmin_getuserlist' : 'team_getuserlist'
    const reply = await API(path, { team_id: club.numericid, admin: true }, 'internal')
    if (number !== requests) return
    view.showLoading(false)
    if (!reply?.ok) return showRefusal(reply)
    const { users, popular } = recordOf(reply.result ?? reply)
    const items = listOf(users).map(user => {
      // An entry may be a whole record or a bare id, and both are brought into one form.
      const record = typeof user === 'object' ? recordOf(user) : { id: user }
      return { ...record, undername: asWritten(textOf(recordOf(user).comment) ?? '') }
    })
    view.setUsers(items, { popular: listOf(popular), mode: 'graceful', showvalue: 'balance' })
  }
  window.onreturn = refill
  // Bus.on gives back the function that ends the subscription, and closing calls it. A window
  // already open keeps the subscription it has; a second one would take its place in onHide and
  // leave the first running.
  if (!window.open) window.onHide = Bus.on('clubmemberchanged', refill)
  // The loading sign is for an empty list; known members stay visible while they are refreshed.
  view.showLoading(view.count === 0)
  await Promise.all([window.show(), refill()])
}

/** Invites people by name or by a link. */
export async function teamInvite(given: unknown): Promise<void> {
  const club = clubOf(given)
  if (!club || !runs(club)) return
  const team_id = club.numericid
  await pressOnce(`invite ${club.id}`, async () => {
    const [reply, flows] = await Promise.all([
      askToShow('/teamadmin_getinvitationcode', { team_id }),
      loadModule('mods/inv'),
    ])
    if (!reply) return
    // A ready link from the service is preferred; without one, the link is built from the club's
    // id and the invitation code.
    const url = textOf(reply.url)
    const chosen = await flows?.invite({
      // The window may be opened from anywhere, so the link names the club itself.
      url: url ? siteLink(url) : withCode(siteLink(`/c/${team_id}`), textOf(reply.invitationcode) ?? ''),
      title: markup`{Invitation}: ${nameOf(club)}`,
      multiselect: true,
      apiOptions: { type: 'clubinvite', origin: `team.${team_id}`, team_id, listhint: ['notmembers'] },
    })
    // Closing the selection or choosing nobody sends no invitation.
    if (!Array.isArray(chosen) || chosen.length === 0) return
    const outcome = await askOnce('/invite', { type: 'club', team_id, users: chosen.map(({ id }) => id) })
    if (outcome.is === 'done') toast('{Invitationsent}')
  })
}
