/*
 * Shows whoever came with an invitation link a window with the sender and the place, and carries
 * out their answer. prepareInvitation loads first and returns a function, so the caller decides
 * when the window opens. An origin such as "tour_57" is handled through an Entrance, which redraws
 * the window on changes and does the entering; other origins are accepted by a call to the API.
 * "failed" covers both those who stay without a name and those whom the service refuses.
 */
import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { API } from '../../core/commands/api'
import { type Entrance, type Offer, openEntrance } from '../../core/entering'
import { askForName } from '../../core/me/sign-in'
import { withPrice } from '../../core/prices'
import { User } from '../../core/users/user'
import { textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { makeBigWindow, toast } from '../../runtime/kit/windows'
import { goLater } from '../../runtime/shell/front'
import { cssInject } from '../../runtime/styles'
import type { LinkInvitation } from './codes'

/** "left": closed without an answer. Whoever looks around first is asked again on their next visit. */
type LinkAnswer = 'accepted' | 'failed' | 'no' | 'left'

/** Loads who invites where and what it costs. The result opens the window at once, and carries an acceptance out. */
export async function prepareInvitation(invitation: LinkInvitation): Promise<() => Promise<LinkAnswer>> {
  const { sender, origin } = invitation
  const tourid = /^tour_(.+)/.exec(origin)?.[1]
  const asked = new Scope()
  const [tour] = await Promise.all([
    tourid ? openEntrance(tourid, asked) : undefined,
    cssInject('invitations'),
    User.whenloaded([sender, origin]),
  ])
  // The entrance must outlive the window, since entering comes after the answer. Its scope is
  // therefore handed to the place that is current when all is done.
  return () => showInvitation(invitation, tour).finally(() => place().add(() => asked.end()))
}

async function showInvitation(invitation: LinkInvitation, tour: Entrance | undefined): Promise<LinkAnswer> {
  const { sender, origin } = invitation
  // Whoever is in already has nothing to decide, so no window is made.
  if (tour?.isIn) return 'no'
  const window = makeBigWindow(
    { repeatid: 'linkinvitation', title: '{Invitation}', compact: true },
    markup`${senderPart(User.get(sender), tour ? '{invitestoplay}' : '{invitestojoin}')}
      <div class="inviteplace hideempty"></div>
      <div class="buttons" data-decides><button type="button" data-closeselect="no">{Nothanx}</button>
        <button type="button" class="default" data-closeselect="accept"></button></div>`,
  )
  window.classList.add('invitewindow')
  const draw = () => {
    setContent(window.querySelector('.inviteplace')!, tour ? tourBadge(tour) : badge(User.get(origin)))
    setContent(window.querySelector('.default')!, tour ? withPrice('{Register}', tour.follow()) : '{Join}')
  }
  if (tour) tour.changed = draw
  draw()
  const answer = await window.promiseShow()
  if (answer !== 'accept') return answer === 'no' ? 'no' : 'left'
  // Taken before askForName, which may last a while: tour.enter gets the offer as it was at the
  // press, not as it is after the sign-in.
  const offer = tour?.pressed
  if (tour) tour.changed = () => {}
  await askForName()
  return session.uid && !isGuest() && (await accept(invitation, tour, offer)) ? 'accepted' : 'failed'
}

const badge = (place: Parameters<typeof fillPlayerHTML>[0], type?: string) =>
  fillPlayerHTML(place, { size: 96, noinfo: true, type })

/** Tournaments have no record among people and clubs: their own tells how they are called. */
const tourBadge = ({ full }: Entrance) =>
  textOf(full.title) && badge({ title: textOf(full.title), picture: textOf(full.picture) || 'trophy' }, 'logo')

/**
 * Falls back by what is known of the sender: a badge with the picture, else a line with the name,
 * else a general phrase that leaves `text` out.
 */
function senderPart(sender: User | undefined, text: string): Markup {
  if (sender?.hasPicture) return fillPlayerHTML(sender, { fullname: true, nozoom: true, undername: text })
  if (!sender?.getShowName) return markup`<p class="letsplay">{Youareinvited}</p>`
  const { fio, getShowName: name, itemid } = sender
  return markup`<p class="control" data-origin="${itemid}"><b>${asWritten(fio ? `${fio} (${name})` : name)}</b> ${text}</p>`
}

async function accept({ origin, code }: LinkInvitation, tour?: Entrance, offer?: Offer): Promise<boolean> {
  if (tour) {
    // Who was a guest may turn out to be somebody who has entered already.
    const isIn = tour.isIn || (await tour.enter({ as: 'linked', code }, offer)).ok === true
    if (isIn) toast('{Youareregistered}')
    return isIn
  }
  const [kind, id = ''] = origin.split('_')
  // Remembered before the request, so goLater knows where the user was when they accepted.
  // "team_12" then leads to "/team/12" if env.STATIC is set and to "team_12" otherwise, while
  // "user_20" becomes "user.20".
  const from = place()
  if (!(await API('/invitationcode_accept', { origin, code }))?.ok) return false
  goLater(from, kind === 'team' ? (env.STATIC ? `/team/${id}` : origin) : origin.replace('_', '.'))
  return true
}
