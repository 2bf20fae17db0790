/*
 * Draws an invitation either as a card among the user's games, with buttons to accept and decline,
 * or as a small button that opens its popup. Both show a person through `peerCard`, which enters
 * the name and picture into the users first. A press on a card's button goes to `answer`, which
 * sends the command and, once it succeeds, removes the invitation or leads to its place; a press
 * elsewhere on the card opens the popup.
 */
import { Bus } from '../../base/bus'
import { asWritten, type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { commandLine } from '../../gate/protocol/command-line'
import { wsGate } from '../../gate/ws-gate'
import { crells } from '../../runtime/badges/amounts'
import { expertBadge } from '../../runtime/badges/colors'
import { fillPlayerHTML, type PlayerOptions } from '../../runtime/badges/player'
import { icon } from '../../runtime/icons'
import { html } from '../../runtime/kit/elements'
import { goLater } from '../../runtime/shell/front'
import { cssInject } from '../../runtime/styles'
import type { Invitation } from './invitation'
import { type InvitationRecord, type Peer, placeOf } from './record'

export const expertMark = (level: string | undefined): Markup | undefined =>
  Object.entries(expertBadge).find(([name]) => name === level)?.[1]

/**
 * The expert mark takes precedence over the fee; with neither, or a fee of 0, there is no badge.
 */
export const feeBadge = ({ expertLevel, paycrells }: InvitationRecord): Markup | undefined =>
  expertMark(expertLevel) ?? (paycrells ? markup`<span title="{Partnerfee}">${crells(paycrells)}</span>` : undefined)

/**
 * The given options come last, so a caller can override the two defaults.
 */
export function peerCard({ uin, name, picture }: Peer, options: PlayerOptions = {}): Markup {
  return fillPlayerHTML(User.set(uin, { name, picture }), { noinfo: true, nofio: true, ...options })
}

/** The card among the user's games, where the page has them. */
export function makeCard(invitation: Invitation): HTMLElement | undefined {
  const panel = document.querySelector('#mygamespanel')
  if (!panel) return undefined
  void cssInject('invitations')
  const { id, type, full } = invitation
  const undername = markup`${type === 'tourpair' ? '{invitesinapair}' : type === 'tourteam' ? '{invitesinateam}' : '{invites}'} · ${asWritten(full.data.name ?? '')}`
  const card = html(
    markup`<div class="invitation sheet" data-origin="${id}" data-noinfo="1" data-decides="${id}">${peerCard(full.sender, { size: 40, undername, attributes: { tabindex: 0, role: 'button' } })}
      <button type="button" class="default" data-action="accept">{Accept}</button>
      <button type="button" class="control" data-action="cancel" aria-label="{Decline}">${icon('close')}</button></div>`,
    event => {
      const button = (event.target as Element).closest('button')
      void (button ? answer(invitation, button) : invitation.popup())
    },
    panel,
  )!
  card.onkeydown = event => {
    // The inner buttons handle these keys themselves; without the test, Enter on one of them would
    // open the popup instead.
    if (!['Enter', ' '].includes(event.key) || event.target instanceof HTMLButtonElement) return
    // Keeps the space bar from scrolling the page.
    event.preventDefault()
    card.click()
  }
  Bus.fire('checkmygame', undefined)
  return card
}

async function answer(invitation: Invitation, button: HTMLButtonElement): Promise<void> {
  const { action } = button.dataset
  const wished = invitation.wished()
  // When the partner's fee is already paid for, the entrance is not even awaited and acceptance
  // goes straight through.
  const isPaid = invitation.full.payforpartner
  // Its window names the fee, which a card has no room for.
  if (action === 'accept' && !isPaid && (await invitation.entrance)?.price) return invitation.popup(wished)
  // Taken before the command is sent, as the user may move on while the reply is awaited.
  const from = place()
  const target = placeOf(invitation.full)
  // Prevents a second press during the command. The button is freed before the reply is tested, so
  // a failed answer can be tried again.
  button.disabled = true
  const reply = await (action === 'accept'
    ? invitation.accept()
    : wsGate.sendCommand(commandLine('invite', { id: invitation.id, action })))
  button.disabled = false
  if (!reply.ok) return
  if (action === 'cancel') invitation.remove()
  else if (target && core.location !== target) goLater(from, target)
}

export function makeSnippet(invitation: Invitation): HTMLElement {
  const { full, ismine } = invitation
  void cssInject('invitations')
  // Shows the other side: the recipient of one's own invitation, else the sender. The badge needs
  // a fee here, so an expert level alone adds no line.
  const card = peerCard(ismine ? full.recipient : full.sender, {
    undername: full.paycrells ? feeBadge(full) : undefined,
  })
  return html(markup`<button type="button" class="invsnippet control">${card}</button>`, () => invitation.popup())!
}
