import { readAmount } from '../../../lang/amount'
import { localDecimals } from '../../../lang/region'
import { construct } from '../../../runtime/kit/elements'
import { READING_MS } from '../../../runtime/kit/swallow'
import { amountOf, priceText, type Scale, shownNumber } from '../amounts'
import type { AmountRange } from '../records'

/** A slider and a field for one amount. The amount is kept in the table's currency; they only show it. */
export class AmountPicker {
  /** The picker rounds by itself: a slider's own steps count from its minimum, and would miss its maximum. */
  readonly slider = construct('input[type=range][step=any][aria-label={Poker_amount}]')
  /** Of text: a field of numbers would swallow the comma in "1,5", and bet 15. */
  readonly field = construct('input[inputmode=decimal][autocomplete=off][aria-label={Poker_amount}]')
  amount = 0
  /** The last amount that the user has set by hand. */
  chosen: number | undefined
  private range: AmountRange | undefined
  /** The field holds what somebody is typing: "7" of 750. */
  private isTyping = false
  /** When the user can have read the amount that is proposed for a new decision. */
  private readAt = 0

  constructor(
    kind: 'bet' | 'buy',
    private readonly scale: Scale,
    private readonly hooks: { onchange(): void; onenter(): void },
  ) {
    const { slider, field } = this
    slider.name = `${kind}_slider`
    field.name = `${kind}_amount`
    slider.oninput = () => this.take(slider.valueAsNumber, slider)
    field.oninput = () => {
      this.isTyping = true
      if (this.typed !== undefined) this.take(this.typed, field)
    }
    field.onblur = () => {
      this.isTyping = false
      this.set(this.amount)
    }
    field.onkeydown = ({ key }) => void (key === 'Enter' && this.typed !== undefined && this.enter())
    slider.onkeydown = ({ key }) => void (key === 'Enter' && this.enter())
  }

  /** The amount as a button says it: exact in the currency. */
  get text(): string {
    return priceText(this.amount, this.scale)
  }

  /** Proposes an amount for a new decision. */
  offer(range: AmountRange | undefined, amount: number): void {
    this.isTyping = false
    this.readAt = performance.now() + READING_MS
    this.renew(range, amount)
  }

  /** The same decision with other limits: what is being typed stays. */
  renew(range: AmountRange | undefined, amount: number): void {
    this.range = range
    this.slider.hidden = this.field.hidden = !range
    this.set(amount, this.isTyping ? this.field : undefined)
  }

  set(amount: number, source?: HTMLInputElement): void {
    const { range, scale, slider, field } = this
    this.amount = range ? Math.min(range.max, Math.max(range.min, amount)) : amount
    if (range) {
      const [min, max, shown] = [
        shownNumber(range.min, scale),
        shownNumber(range.max, scale),
        shownNumber(this.amount, scale),
      ]
      slider.min = String(min)
      slider.max = String(max)
      // A number that is cut off reads as a smaller one.
      field.style.setProperty('--digits', String(slider.max.length))
      if (source !== slider) slider.value = String(shown)
      if (source !== field) field.value = localDecimals(String(shown))
      slider.ariaValueText = this.text
      slider.style.setProperty('--filled', `${(100 * (slider.valueAsNumber - min)) / (max - min || 1)}%`)
    }
    this.hooks.onchange()
  }

  /** Moves the slider by so many thousandths of its length. */
  nudge(thousandths: number): void {
    const { slider } = this
    slider.valueAsNumber += ((Number(slider.max) - Number(slider.min)) / 1000) * thousandths
    this.take(slider.valueAsNumber, slider)
  }

  /** The number in the field; undefined while that holds none, or too little. What is too much stands for the most. */
  private get typed(): number | undefined {
    return readAmount(this.field.value, { min: Number(this.slider.min) }).value
  }

  /** An Enter that was meant for the amount of the last street finds a proposal that nobody has read yet. */
  private enter(): void {
    if (performance.now() >= this.readAt) this.hooks.onenter()
  }

  private take(shown: number, source: HTMLInputElement): void {
    if (!this.range) return
    this.readAt = 0
    this.chosen = amountOf(shown, this.range, this.scale, source === this.slider)
    this.set(this.chosen, source)
  }
}
