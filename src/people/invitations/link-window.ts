import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import { API } from '../../core/commands/api'
import { agreesTo, enterTournament, followTerms, offerEntry, type TourTerms } from '../../core/entering'
import { askForName } from '../../core/me/sign-in'
import { withPrice } from '../../core/prices'
import { User } from '../../core/users/user'
import { commandLine } from '../../gate/protocol/command-line'
import { textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { beforeChange } from '../../runtime/kit/press'
import { makeBigWindow } from '../../runtime/kit/windows'
import { goLater } from '../../runtime/shell/front'
import { cssInject } from '../../runtime/styles'
import type { LinkInvitation } from './codes'

/** "left" is for those who were led elsewhere while the window stood open; whoever closes it has answered "no". */
type LinkAnswer = 'accepted' | 'failed' | 'no' | 'left'

/** Loads who invites where and what it costs. The result opens the window at once, and carries an acceptance out. */
export async function prepareInvitation(invitation: LinkInvitation): Promise<() => Promise<LinkAnswer>> {
  const { sender, origin } = invitation
  const tourid = /^tour_(.+)/.exec(origin)?.[1]
  const [tour] = await Promise.all([
    tourid ? followTerms(tourid) : undefined,
    cssInject('invitations'),
    User.whenloaded([sender, origin]),
  ])
  return () => showInvitation(invitation, tour)
}

async function showInvitation(invitation: LinkInvitation, tour: TourTerms | undefined): Promise<LinkAnswer> {
  const { sender, origin } = invitation
  const window = makeBigWindow(
    { repeatid: 'linkinvitation', title: '{Invitation}', compact: true },
    markup`${senderPart(User.get(sender), tour ? '{invitestoplay}' : '{invitestojoin}')}
      <div class="inviteplace hideempty"></div>
      <div class="buttons" data-decides><button type="button" data-closeselect="no">{Nothanx}</button>
        <button type="button" class="default"></button></div>`,
  )
  window.classList.add('invitewindow')
  const draw = () => {
    beforeChange(window)
    setContent(window.querySelector('.inviteplace')!, tour ? tourBadge(tour) : badge(User.get(origin)))
    const button = window.querySelector<HTMLElement>('.default')!
    setContent(button, tour ? withPrice('{Register}', tour.price) : '{Join}')
    offerEntry(button, tour?.price)
  }
  if (tour) tour.changed = draw
  draw()
  const stay = place()
  const answer = await window.promiseShow()
  const shown = tour?.price
  if (answer === 'accept') await askForName()
  const isAgreed = answer === 'accept' && session.uid && !isGuest() && (await agreesTo(() => tour?.price, shown))
  tour?.release()
  if (answer !== 'accept') return answer === 'no' || !stay.ended ? 'no' : 'left'
  return isAgreed && (await accept(invitation)) ? 'accepted' : 'failed'
}

const badge = (place: Parameters<typeof fillPlayerHTML>[0], type?: string) =>
  fillPlayerHTML(place, { size: 96, noinfo: true, type })

/** Tournaments have no record among people and clubs: their own tells how they are called. */
const tourBadge = ({ full }: TourTerms) =>
  textOf(full.title) && badge({ title: textOf(full.title), picture: textOf(full.picture) || 'trophy' }, 'logo')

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
    return Boolean((await enterTournament(id, () => wsGate.sendCommand(line, { shows: 'reply' }))).ok)
  }
  const from = place()
  if (!(await API('/invitationcode_accept', { origin, code }))?.ok) return false
  goLater(from, kind === 'team' ? (env.STATIC ? `/team/${id}` : origin) : origin.replace('_', '.'))
  return true
}
