/*
 * Keeps one window with a card for each queue that the service has sent an estimate for. A record
 * finds or makes the window and the card, rewrites the card's text and, if a seat is near, asks
 * `front()` to show the window. Cards and scopes are kept under the same queue id; removing a
 * queue ends its scope, and the last card to go hides the window, which is kept for later records.
 */
import { systemClock } from '../../base/clock'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { commandLine } from '../../gate/protocol/command-line'
import { numberOf, recordOf, textOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { serviceContent } from '../../lang/clean'
import { setContent } from '../../lang/phrases'
import { construct, hide } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { cssInject } from '../../runtime/styles'

const FIRM_REASONS = ['pool', 'fast', 'pp']
const DELAYS = new Map([
  ['settings', '{Regeta_settings}'],
  ['thin', '{Regeta_thin}'],
])
const SOON_SECONDS = 10

/** The queues in which the user waits, each with the service's estimate. It comes to whoever is free when a seat is near. */
export class WaitingWindow {
  private readonly cards = new Map<string, HTMLElement>()
  private window: BigWindow | undefined
  /** Queues with a seat that is near, each for as long as that is so. */
  private readonly near = new Map<string, Scope>()

  constructor(private readonly titleOf: (queue: string) => string | undefined) {}

  /** Takes a `regeta` record: {"reger":"5","eta":40,"why":"pool"}. */
  onRegEta(value: unknown): void {
    const record = recordOf(value)
    // A missing estimate becomes -1, which can't be firm.
    const [id, eta = -1, why = ''] = [textOf(record.reger), numberOf(record.eta), textOf(record.why)]
    if (!id) return
    const window = (this.window ??= makeWindow())
    const card = this.cards.get(id) ?? this.makeCard(id, window.querySelector('.waitcards')!)
    // With `pool`, an eta of 40 is firm but not soon and gets a ring counting from +40, while 8 is
    // soon and reads `{nowait}` with no ring. With `thin`, any eta gets the text from `DELAYS`
    // instead.
    const isFirm = eta >= 0 && FIRM_REASONS.includes(why)
    const isSoon = isFirm && eta <= SOON_SECONDS
    const ring = markup`<ozu-timer data-ring="1" data-visibility="always" data-to="+${eta}" data-mark="${why === 'pp' ? 'no' : ''}"></ozu-timer>`
    setContent(
      card.querySelector('.told')!,
      markup`${isFirm && !isSoon && ring}<span class="about"><b>${this.nameOf(id)}</b><span class="status" role="status">${
        isSoon ? '{nowait}' : !isFirm && DELAYS.get(why)
      }</span></span>`,
    )
    // Each new record outdates the last one, even when the seat is no longer near.
    this.near.get(id)?.end()
    // An eta of 0 still reads `{nowait}` on the card but does not bring up the window.
    if (!isSoon || eta < 1 || window.open) return
    const within = new Scope()
    this.near.set(id, within)
    // The nearness lasts as long as the estimate: an eta of 8 ends it after 8000 ms.
    within.after(systemClock, eta * 1000, () => within.end())
    void front().open(() => window.show(), { within, isAwaited: true })
  }

  /**
   * Just the name is replaced, so a ring in the card keeps counting.
   */
  nameChanged(id: string): void {
    const name = this.cards.get(id)?.querySelector('b')
    if (name) setContent(name, this.nameOf(id))
  }

  private nameOf(id: string) {
    return serviceContent(this.titleOf(id) || id)
  }

  /** The button stays while the estimates beside it change: it may be under the finger, or have the focus. */
  private makeCard(id: string, parent: Element): HTMLElement {
    const card = construct('.waitcard', parent)
    construct('.told', card)
    construct('button[type=button] {Cancel}', card, () => this.cancel(id))
    this.cards.set(id, card)
    return card
  }

  removeWaitingReg(id: string): void {
    this.near.get(id)?.end()
    this.cards.get(id)?.remove()
    // `delete` is false for a queue without a card, so a repeated removal does not hide the window
    // again.
    if (this.cards.delete(id) && this.cards.size === 0 && this.window) void hide(this.window)
  }

  private cancel(id: string): void {
    // The card goes at once, without waiting for the service to answer.
    this.removeWaitingReg(id)
    void wsGate.sendPlay(commandLine('reg', { reger: id, on: false }), { shows: 'nothing' })
  }
}

function makeWindow(): BigWindow {
  void cssInject('reger')
  const options = { id: 'regetawindow', title: '{Waitingforseat}', closeonclick: 'empty', compact: true }
  return makeBigWindow(options, markup`<div class="waitcards"></div>`)
}
