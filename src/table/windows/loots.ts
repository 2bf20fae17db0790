/** The window of one of the user's things that stands in the way of a request, with the ways around it. */
import { markup } from '../../base/markup'
import { payByCommand, tellUnanswered, UNANSWERED } from '../../core/commands/pay-once'
import { annul, annulmentOf } from '../../core/me/annulment'
import { core } from '../../core/state'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { crells } from '../../runtime/badges/amounts'
import '../../lobby/odometer'
import type { Odometer } from '../../lobby/odometer'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { makeCool, markAnimate } from '../../runtime/celebrations'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { setSpinner } from '../../runtime/waiting'

interface Options {
  title?: string
  /** [{caption, cmd}] */
  alternatives?: unknown
}

/**
 * Opens for exactly one thing; with none or several it does nothing. `alternatives` comes in
 * unchecked and is read field by field.
 */
export async function show(items: readonly unknown[], { title, alternatives }: Options = {}): Promise<void> {
  if (items.length !== 1) return
  const item = recordOf(items[0])
  // A missing or zero fee leaves out the annul button, together with the balance and the notice
  // that belong to it.
  const fee = numberOf(item.annulate_fee)
  const ways = listOf(alternatives).map(recordOf)
  const card = fillPlayerHTML(
    { id: textOf(item.id), name: textOf(item.name), title: textOf(item.title), picture: textOf(item.picture) },
    { size: 128, countdownto: numberOf(item.validtill), noinfo: true },
  )
  // The balance is rounded down, so it never looks larger than it is; an unknown one shows as 0.
  const annulment = markup`<button type="button" class="default annul">{Annul} ${crells(fee ?? 0)}</button>
    ${UNANSWERED}
    <div class="balance soft">{Balance}: 💰<ozu-odometer class="money">${Math.floor(core.mycrells.value || 0)}</ozu-odometer></div>`
  const window = makeBigWindow(
    { repeatid: 'oneitem', title: title || '{Item}', simple: true },
    markup`<div class="owneditem column"><div class="itemcard">${card}</div>${!!fee && annulment}${ways.map(
      way => markup`<button type="button" class="graybutton alternative">${textOf(way.caption)}</button>`,
    )}</div>`,
  )
  // Null if there is no fee, so everything that concerns paying is tied to the button's presence.
  const annulButton = window.querySelector<HTMLElement>('.annul')
  const id = textOf(item.id) ?? ''
  if (annulButton) {
    annulButton.onclick = () => pay(window, annulButton, () => annul(id, fee))
    // Tells of an earlier annulment of this same thing that got no answer, before the user pays
    // again.
    tellUnanswered(window.querySelector('.unanswered')!, annulmentOf(id))
  }
  // The buttons were drawn from `ways` in the same order, so the index leads back to the right
  // command.
  window.querySelectorAll<HTMLElement>('.alternative').forEach((button, index) => {
    button.onclick = () => takeWay(window, button, textOf(ways[index]?.cmd))
  })
  // The styles come before the window is shown, so that it doesn't appear unstyled.
  await cssInject('tablewindows')
  await window.show()
}

/**
 * Sends the payment and turns the same button into {Close} on success. After a refusal the button
 * keeps its handler, so the user can try again.
 */
async function pay(window: BigWindow, button: HTMLElement, send: () => Promise<Reply>): Promise<void> {
  setSpinner(button, 'annul')
  const reply = await send()
  setSpinner(button, false)
  button.classList.remove('waiting_background')
  // The window may have been closed or filled anew during the wait, and then there is nothing left
  // to change.
  if (!reply.ok || !button.isConnected) return
  // Replacing the handler also keeps a further click from paying a second time.
  button.onclick = () => void hide(window)
  setContent(button, '{Close}')
  window.setWinBody({ title: '{Success}!' })
  const balance = numberOf(reply.balance)
  // Without a new balance in the reply the old one would be out of date. It is hidden but keeps
  // its room, so the window doesn't jump.
  if (balance === undefined) window.querySelector<HTMLElement>('.balance')!.style.visibility = 'hidden'
  else window.querySelector<Odometer>('ozu-odometer')!.update(Math.floor(balance))
  markAnimate(window.querySelector<HTMLElement>('.itemcard')!)
  void makeCool({ code: 'puzzledone' })
}

/**
 * Sends the command of one way around the obstacle, then closes the window if the button still
 * stands in it. A way without a command does nothing.
 */
async function takeWay(window: BigWindow, button: HTMLElement, command: string | undefined): Promise<void> {
  if (!command) return
  setSpinner(button, 'alternative')
  // payByCommand decides how the command is sent; `how` is only passed through to the gate.
  await payByCommand(command, how => wsGate.sendCommand(command, how))
  // The reply may have filled the window with the next obstacle.
  if (button.isConnected) await hide(window)
}
