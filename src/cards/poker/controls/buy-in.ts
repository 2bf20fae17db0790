import { dropPayment, unansweredPayment } from '../../../core/commands/pay-once'
import { flagOf, numberOf, readText } from '../../../gate/read'
import { isRefusal, showReply } from '../../../gate/reply'
import type { Reply } from '../../../gate/types'
import { setContent } from '../../../lang/phrases'
import { currency } from '../../../runtime/badges/amounts'
import { icon } from '../../../runtime/icons'
import { construct, hide, isVisible, makeVisible, show } from '../../../runtime/kit/elements'
import type { Poker } from '../poker'
import { type PokerRoutes, readRange } from '../records'
import { AmountPicker } from './amount-picker'

const ASK_PATIENCE_MS = 2000
const AUTO_BUY_MS = 1000

/** Buying chips at a cash table. */
export class BuyIn implements PokerRoutes {
  readonly panel = construct('.poker-buy.display_none[data-decides]')
  private readonly enough = construct('.poker-enough.display_none', this.panel)
  private readonly nomoney = construct('button.display_none[name=nomoney] {Poker_nomoney}', this.panel)
  private readonly available = construct('span.poker-available')
  private readonly go = construct('button[name=buy_go][pokercolor=call]', () => void this.buyNow())
  private readonly picker: AmountPicker
  /** When the last ask that has no answer yet was sent. */
  private askedAt: number | undefined
  /** An offer that was asked for before the last one does not open the panel. */
  private closings = 0
  private autoBuyUntil = 0
  private lastOwnCash = 0
  /** The user has closed the panel: until their stack or seat changes, only they open it again. */
  private isDeclined = false

  constructor(private readonly poker: Pick<Poker, 'game' | 'money' | 'seats' | 'isCash'>) {
    this.picker = new AmountPicker('buy', poker.money, {
      onchange: () => this.drawAmount(),
      onenter: () => void this.buyNow(),
    })
    construct('.poker-sizes', this.enough).append(this.picker.slider, this.picker.field)
    construct('.poker-go', this.enough).append(this.available, this.go)
    const close = construct('button[name=closebuy][aria-label={Close}]', this.panel, () => {
      this.isDeclined = true
      this.hideBuy()
    })
    setContent(close, icon('close'))
  }

  route_cash(): void {
    const { mycash } = this.poker.seats
    const hasChanged = mycash !== this.lastOwnCash
    // Chips have come, perhaps bought in another tab: what was offered to the empty stack would be paid again.
    if (this.lastOwnCash === 0 && mycash > 0) this.hideBuy()
    this.lastOwnCash = mycash
    if (hasChanged) this.isDeclined = false
    void this.checkBuy(hasChanged && isVisible(this.panel))
  }

  onplacechanged(): void {
    this.isDeclined = false
    void this.checkBuy()
  }

  watch_moneyscale(): void {
    this.picker.set(this.picker.amount)
  }

  /** An offer that comes at once is taken without a question. */
  buyAtOnce(): void {
    this.autoBuyUntil = this.poker.game.clock.now() + AUTO_BUY_MS
  }

  /** The user wants to buy: a refusal is their answer. */
  async ask(): Promise<void> {
    const offer = await this.checkBuy(true)
    if (offer && isRefusal(offer)) showReply(offer)
  }

  async checkBuy(force = false): Promise<Reply | undefined> {
    const { game, seats, isCash } = this.poker
    if (!game.seats.isRealPlayer || !isCash) return void this.hideBuy()
    // Who had no chips when they paid is answered by them: a reload may have cut off the reply.
    if (seats.mycash > 0 && unansweredPayment(this.payment)?.stack === 0) dropPayment(this.payment)
    const now = game.clock.now()
    const isAsking = this.askedAt !== undefined && now - this.askedAt < ASK_PATIENCE_MS
    if (force) this.isDeclined = false
    if (((seats.mycash > 0 || this.isDeclined) && !force) || isAsking) return undefined
    this.askedAt = now
    const { closings } = this
    const offer = await game.commands.send('move', 'webaskbuy', { within: game.scope })
    // A buy changes the stack, which asks again: that offer must not open the panel that the buy has closed.
    if (this.closings !== closings) return undefined
    this.askedAt = undefined
    const range = readRange(offer)
    // The stack may have been told after the seat.
    if (!offer || !range || (seats.mycash > 0 && !force)) {
      this.hideBuy()
      return offer
    }
    const avail = numberOf(offer.avail) ?? 0
    const canBuy = avail > 0 && range.max > 0
    const precision = range.precision === 0.5 ? 1 : range.precision
    this.picker.renew({ ...range, precision }, this.picker.chosen ?? range.value ?? (range.min + range.max) / 2)
    setContent(this.available, `{Available}: ${avail} ${currency(readText(offer.currsymbol))}`)
    void makeVisible(this.enough, canBuy)
    void makeVisible(this.nomoney, avail === 0)
    void show(this.panel)
    if (canBuy && game.clock.now() < this.autoBuyUntil) await this.buyNow()
    return offer
  }

  hideBuy(): void {
    this.closings++
    this.askedAt = undefined
    void hide(this.panel)
  }

  private get payment(): string {
    return `chips ${this.poker.game.item}`
  }

  private drawAmount(): void {
    const { game, money } = this.poker
    setContent(this.go, `{Buy} ${this.picker.text} ${money.blindScale ? '' : game.stakes.currency}`)
  }

  private async buyNow(): Promise<void> {
    const { game, seats } = this.poker
    if (this.go.disabled) return
    this.autoBuyUntil = 0
    this.go.disabled = true
    const reply = await game.commands.pay(this.payment, 'move', `webbuy ${this.picker.amount}`, { stack: seats.mycash })
    this.go.disabled = false
    if (flagOf(reply.ok)) this.hideBuy()
  }
}
