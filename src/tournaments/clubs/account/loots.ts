/** The restrictions that lie on the user, in the own account window. */
import { systemClock } from '../../../base/clock'
import { asWritten, markup } from '../../../base/markup'
import type { End } from '../../../base/scope'
import { unansweredPayment, unansweredText } from '../../../core/commands/pay-once'
import { annul, annulmentOf } from '../../../core/me/annulment'
import { fillMine } from '../../../core/me/owner'
import { readLoots } from '../../../core/me/read'
import { core, type Loot } from '../../../core/state'
import { commandLine } from '../../../gate/protocol/command-line'
import { flagOf, listOf, numberOf, recordOf, textOf } from '../../../gate/read'
import { wsGate } from '../../../gate/ws-gate'
import { crells } from '../../../runtime/badges/amounts'
import { READING_MS } from '../../../runtime/kit/swallow'
import { importQuietly } from '../../../runtime/modules/loader'
import { fillMagicIMG } from '../../../runtime/pictures/images'
import { put } from '../../drawing'

/**
 * Loaded only when a row has to leave, so that a window without departures does not fetch the
 * effect.
 */
const importDust = () => import('../../../table/effects/dust')

/**
 * The list is handed to `fillMine` before the event goes out, because listeners start to redraw
 * during the dispatch. `gone` names the rows that should leave with an effect.
 */
function announce(loots: readonly Loot[], detail?: { gone: string[] }): void {
  fillMine('myloots', loots)
  dispatchEvent(new CustomEvent('myloots', { detail }))
}

export async function refreshMyLoots(): Promise<void> {
  // A failed reply or one without a list changes nothing and sends no event, so the list already
  // kept stays in view.
  const { ok, loots } = await wsGate.sendPlay(commandLine('myloots'), { shows: 'nothing' })
  if (ok && Array.isArray(loots)) announce(readLoots(loots))
}

/**
 * The caller must run the returned function when the window goes, or the listener keeps redrawing
 * it. An event without `gone` redraws with no effect.
 */
export function followMyLoots(window: Element): End {
  const redraw = (event: Event) => renderMyLoots(window, listOf(recordOf((event as CustomEvent).detail).gone))
  addEventListener('myloots', redraw)
  return () => removeEventListener('myloots', redraw)
}

export async function renderMyLoots(window: Element, gone: readonly unknown[] = []): Promise<void> {
  const holder = window.querySelector<HTMLElement>('.loots')
  if (!holder) return
  const rows = [...holder.querySelectorAll<HTMLElement>('.loot')]
  // A row's `data-id` is text while the ids in `gone` may be numbers, so both are compared as
  // strings.
  const leaving = rows.filter(row => gone.some(id => String(id) === row.dataset.id))
  if (leaving.length > 0) {
    // A failed import leaves `effect` undefined: the rows then go without dust, and the redraw
    // below still happens.
    const effect = await importQuietly(importDust, 'dust').catch(() => undefined)
    // The next one comes under the finger: nobody pays for it before they could see that.
    const closes = () => (holder.inert = true)
    await Promise.all(leaving.map(row => effect?.dust(row, { closes })))
    systemClock.after(READING_MS, () => (holder.inert = false))
    // A refused annulment brings back the same list, which must be drawn all the same.
    put(holder, '')
  }
  // `validtill` is in seconds and `Date.now()` in milliseconds. A missing or zero end counts as
  // endless, so such a restriction stays listed.
  const isInForce = ({ validtill }: Loot) => (numberOf(validtill) || Number.POSITIVE_INFINITY) >= Date.now() / 1000
  // Read after the effect has ended, so a list that came in the meantime is the one drawn.
  // Positive entries are not restrictions and are left out.
  const loots = (core.myloots ?? []).filter(loot => !flagOf(loot.positive) && isInForce(loot))
  holder.hidden = loots.length === 0
  put(holder, markup`${loots.map(lootRow)}`)
}

function lootRow({ id, picture, title, name, subtitle, validtill, annulate_fee }: Loot) {
  const [till, fee = 0] = [numberOf(validtill), numberOf(annulate_fee)]
  // The key under which the payment for this restriction is looked up. While that payment is under
  // way the button is left out, and a fee of 0 never has one.
  const payment = annulmentOf(id)
  // Two may cost the same: a press is for one of them.
  return markup`<div class="loot" data-id="${id}" data-decides="${id}">
    <div class="picture">${fillMagicIMG(textOf(picture), { size: 64, nozoom: true })}${
      Boolean(till) && markup`<span class="band"><ozu-timer data-coarse="1" data-to="${till}"></ozu-timer></span>`
    }</div>
    <div class="words"><b>${asWritten(textOf(title) || textOf(name) || '')}</b><span class="soft small">${asWritten(textOf(subtitle) ?? '')}</span>
      <span class="unanswered hideempty">${unansweredText(payment)}</span></div>
    ${fee > 0 && !unansweredPayment(payment)?.isUnderWay && markup`<button type="button" data-action="annulate" data-itemid="${id}" data-fee="${fee}">{Annul} ${crells(fee)}</button>`}
  </div>`
}

/** The row goes at once, and comes back when the service does not agree. */
export async function annulLoot(button: HTMLButtonElement): Promise<void> {
  const { itemid = '', fee = '' } = button.dataset
  // The mark set on the next line makes a second press on the same button end here, before another
  // payment can start.
  if (button.ariaDisabled) return
  button.ariaDisabled = 'true'
  // Reads the kept list anew at each call, so the second call after the answer also removes a row
  // that a refresh has put back meanwhile.
  const leave = () => {
    const rest = (core.myloots ?? []).filter(({ id }) => String(id) !== itemid)
    announce(rest, { gone: [itemid] })
  }
  // Runs before the answer is known; if the annulment fails, `refreshMyLoots` fetches the list and
  // the row returns.
  leave()
  // A window opened meanwhile has the row again.
  if ((await annul(itemid, fee)).ok) leave()
  else await refreshMyLoots()
}
