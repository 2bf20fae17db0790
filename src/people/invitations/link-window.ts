import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import { API } from '../../core/commands/api'
import { payByCommand } from '../../core/commands/pay-once'
import { type Follower, followRecord } from '../../core/follow-record'
import { askForName } from '../../core/me/sign-in'
import { User } from '../../core/users/user'
import { commandLine } from '../../gate/protocol/command-line'
import { recordOf, textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { makeBigWindow } from '../../runtime/kit/windows'
import { goLater } from '../../runtime/shell/front'
import { cssInject } from '../../runtime/styles'
import type { LinkInvitation } from './codes'

/** Shows who invites where, and carries an acceptance out. */
export async function showInvitation(invitation: LinkInvitation): Promise<'accepted' | 'failed' | 'no' | 'closed'> {
  const { sender, origin } = invitation
  await Promise.all([cssInject('invitations'), User.whenloaded([sender, origin])])
  const isTour = origin.startsWith('tour_')
  const place = User.get(origin)
  const window = makeBigWindow(
    { repeatid: 'linkinvitation', title: '{Invitation}', compact: true },
    markup`${senderPart(User.get(sender), isTour ? '{invitestoplay}' : '{invitestojoin}')}
      <div class="inviteplace hideempty">${fillPlayerHTML(place, { size: 96, noinfo: true })}</div>
      <div class="buttons"><button type="button" data-closeselect="no">{Nothanx}</button>
        <button type="button" class="default" data-closeselect="accept">${isTour ? '{Register}' : '{Join}'}</button></div>`,
  )
  window.classList.add('invitewindow')
  const following = isTour ? followTournament(origin, window.querySelector('.inviteplace')!) : undefined
  const answer = await window.promiseShow()
  following?.release()
  if (answer !== 'accept') return answer === 'no' ? 'no' : 'closed'
  await askForName()
  return session.uid && !isGuest() && (await accept(invitation)) ? 'accepted' : 'failed'
}

/** Tournaments have no record among people and clubs: their own topic tells how they are called. */
function followTournament(origin: string, place: Element): Follower {
  return followRecord(`${origin.replace('tour_', 'event_')}.full`, full => {
    const { title, picture } = recordOf(full)
    const badge = { title: textOf(title), picture: textOf(picture) || 'trophy' }
    if (badge.title) setContent(place, fillPlayerHTML(badge, { size: 96, type: 'logo', noinfo: true }))
  })
}

function senderPart(sender: User | undefined, text: string): Markup {
  if (sender?.hasPicture) return fillPlayerHTML(sender, { fullname: true, nozoom: true, undername: text })
  if (!sender?.getShowName) return markup`<p class="letsplay">{Youareinvited}</p>`
  const { fio, getShowName: name, itemid } = sender
  return markup`<p class="control" data-origin="${itemid}"><b>${asWritten(fio ? `${fio} (${name})` : name)}</b> ${text}</p>`
}

async function accept({ origin, code }: LinkInvitation): Promise<boolean> {
  const [kind, id = ''] = origin.split('_')
  if (kind === 'tour') {
    const line = commandLine('register', { invitationcode: code, tour: id })
    return Boolean((await payByCommand(`entry ${id}`, () => wsGate.sendCommand(line, { shows: 'reply' }))).ok)
  }
  const from = place()
  if (!(await API('/invitationcode_accept', { origin, code }))?.ok) return false
  goLater(from, kind === 'team' ? (env.STATIC ? `/team/${id}` : origin) : origin.replace('_', '.'))
  return true
}
