/*
 * Shows one invitation in a window and carries out what the user decides there. Loading is split
 * from opening: the first step fetches the entrance and the styles and returns a function that
 * opens the window without further loading. The window has one markup for the sender and another
 * for the recipient, whose entry fee is redrawn while the entrance is followed. The pressed
 * button's value then leads to the tournament, to an acceptance, or to a command that reports the
 * invitation as viewed and may revoke it.
 */
import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import { capitalize } from '../../base/text'
import { checkMS } from '../../base/time'
import type { Entrance } from '../../core/entering'
import { priceMarkup } from '../../core/prices'
import { commandLine } from '../../gate/protocol/command-line'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { formatDate } from '../../lang/region'
import { crells, inCrells } from '../../runtime/badges/amounts'
import { goLocation } from '../../runtime/history'
import { timerHHMM } from '../../runtime/kit/times'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { feeBadge, peerCard } from './cards'
import type { Invitation } from './invitation'
import { type InvitationRecord, placeOf } from './record'

/**
 * An empty string, which the select gives when payment is declined, counts as no fee and leaves
 * the plain label.
 */
const acceptText = (fee: number | string | undefined) => (fee ? `{Acceptandearn} ${inCrells(fee)}` : '{Accept}')

/** Loads what the window of an invitation shows. The result opens it at once. */
export async function preparePopup(invitation: Invitation): Promise<() => Promise<void>> {
  const [tour] = await Promise.all([invitation.entrance, cssInject('invitations')])
  return () => popup(invitation, tour)
}

/** The window of one invitation: to answer it, or to take one's own back. */
async function popup(invitation: Invitation, tour: Entrance | undefined): Promise<void> {
  const { id, full, ismine } = invitation
  const title = full.data.name ? asWritten(full.data.name) : '{Message}'
  const window = makeBigWindow(
    { repeatid: 'invitationpopup', title, compact: true },
    ismine ? sent(full) : received(full),
  )
  window.classList.add('invitewindow')
  Object.assign(window.dataset, { origin: id, noinfo: '1' })
  const isPaid = full.payforpartner
  // The sender's window has no fee line, so this returns there before it follows the entrance. The
  // line is emptied when there is no price or when the sender pays for the partner.
  const draw = () => {
    const fee = window.querySelector('.entryfee')
    if (!fee) return
    const price = tour?.follow()
    setContent(fee, price && !isPaid ? markup`{Yourentryfee}: ${priceMarkup(price)}` : '')
    // Found whenever the fee line is, because the recipient's markup holds both.
    window.querySelector<HTMLElement>('[data-decides]')!.dataset.decides = fee.textContent
  }
  // Set before the first draw, so that a change reported from then on is drawn too.
  if (tour) tour.changed = draw
  draw()
  const choice = window.querySelector('select')
  if (choice) choice.onchange = () => setContent(window.querySelector('button.default')!, acceptText(choice.value))
  // Whoever has entered meanwhile, with somebody else or on another device, accepts nothing any more.
  const action = await window.promiseShow(tour?.offer.moment, false)
  const offer = tour?.pressed
  // Detached before the following ends, since draw calls tour.follow() itself and belongs to a
  // window that is now closed.
  if (tour) tour.changed = () => {}
  tour?.follow(false)
  if (action === 'gone') return
  // This button is drawn only for places such as "tour_57", which placeOf turns into "T57".
  if (action === 'open') return goLocation(placeOf(full) ?? '')
  // Without a select, or with payment declined, the value is empty and 0 is passed on; with the
  // first option of a fee of 300 it is "300".
  if (action === 'accept') return void (await invitation.accept(choice?.value || 0, offer))
  // False unless the user revokes; spreading false adds nothing, so any other closing that gets
  // here just sends viewed.
  const answer = action === 'revoke' && { action }
  const reply = await wsGate.sendCommand(commandLine('invite', { id, viewed: 1, ...answer }))
  // Removed only after the service has agreed; on failure the invitation stays.
  if (reply.ok && answer) invitation.remove()
}

function terms({ payforpartner, iplay }: InvitationRecord): Markup {
  const lines = [payforpartner && '{Payforpartner}', iplay && '{Iplayourcontracts}'].filter(Boolean)
  return markup`<div class="terms hideempty">${lines.map(line => markup`<span>✔ ${line}</span>`)}</div>`
}

/**
 * The close button's value has no branch of its own in popup, so it merely reports the invitation
 * as viewed.
 */
function sent(full: InvitationRecord): Markup {
  return markup`<p class="letsplay">{Letsplayinpair}</p>${peerCard(full.recipient, { undername: feeBadge(full) })}${terms(full)}${
    full.paycrells && markup`<p>{Partnerfee}: ${crells(full.paycrells)}</p>`
  }<div class="buttons"><button type="button" class="alert" data-closeselect="revoke">{Cancelinvitation}</button>
    <button type="button" class="default" data-closeselect="close">{Close}</button></div>`
}

function received(full: InvitationRecord): Markup {
  const { type, name, data, paycrells, choosesFee } = full
  const heading =
    type === 'tourpair'
      ? markup`{Letsplayinpair}: {tournament} ${asWritten(name ?? data.name ?? '')}.`
      : type === 'tourteam'
        ? '{Joinourteam}'
        : '{Invitation}'
  // The fee paragraph starts empty for draw to fill. The select appears only if the sender pays
  // something and the recipient may take less.
  return markup`${peerCard(full.sender, { size: 96 })}<p class="letsplay">${heading}</p>${details(full)}${terms(full)}<p class="entryfee hideempty"></p>${
    choosesFee && paycrells && feeChoice(paycrells)
  }<div class="buttons" data-decides><button type="button" class="default" data-closeselect="accept">${acceptText(paycrells)}</button></div>`
}

function details({ game, data }: InvitationRecord): Markup {
  // Stays undefined without a start time, and then the time element is left out.
  const start = data.starttime && checkMS(data.starttime) + env.TIMESERVERDIFF
  const lines = markup`${game && `{Game}: {${capitalize(game)}}. `}${
    start &&
    markup`{Starttime}: <time title="${formatDate(start, { dateStyle: 'medium', timeStyle: 'short' })}"><b>${timerHHMM(start)}</b></time>`
  }`
  // Only a tournament has a place to open, so other invitations get a paragraph instead of a
  // button.
  if (!data.id?.startsWith('tour_')) return markup`<p class="hideempty">${lines}</p>`
  // Without game and start the button would have no text, so it falls back to a general phrase.
  return markup`<button type="button" class="control details" data-closeselect="open"><span>${lines.html ? lines : '{Details}'}</span></button>`
}

function feeChoice(fee: number): Markup {
  // Rounded to whole crells, halves upwards: a fee of 25 gives 13.
  const half = Math.round(fee / 2)
  // The full fee comes first and so is selected at the start, in step with the label that the
  // accept button is drawn with.
  return markup`<select name="discount" aria-label="{Partnerfee}"><option value="${fee}">{Youearn} ${inCrells(fee)}</option>
    <option value="${half}">50% {discount}: ${inCrells(half)}</option><option value="">{Declinepayment} ({free})</option></select>`
}
