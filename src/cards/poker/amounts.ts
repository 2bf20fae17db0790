import { localDecimals } from '../../lang/region'
import { prettyCrells } from '../../runtime/badges/amounts'
import type { AmountRange, FastBet, PokerMove } from './records'

/** How amounts are shown. */
export interface Scale {
  /** The big blind; undefined until the service tells. */
  readonly big: number | undefined
  readonly blindScale: boolean
}

export const toHundredths = (amount: number): number => Math.round(amount * 100) / 100

/** The number on the screen for an amount. It is rounded, and must never be converted back and sent. */
export function shownNumber(amount: number, { big, blindScale }: Scale): number {
  if (!blindScale || !big) return amount
  return amount / big < 10 ? toHundredths(amount / big) : Math.round(amount / big)
}

/** The same as a text, with the reader's decimal sign. */
export const shownText = (amount: number, scale: Scale): string => localDecimals(String(shownNumber(amount, scale)))

/** What a button that pays says: no chip less than it costs, also in big blinds. */
export const priceText = (amount: number, { big, blindScale }: Scale): string =>
  blindScale && big ? `${localDecimals(String(toHundredths(amount / big)))} BB` : localDecimals(String(amount))

/** An amount, or a word and an amount ("raise 300"), as the user likes to see it. `isPrice`: not shortened to "5K". */
export function getShow(value: string | number, scale: Scale, numeric = false, isPrice = false): string {
  const given = String(value)
  if (!given || !scale.big) return given
  const text = given.replace(/ $/, '')
  const [word, second] = text.split(' ')
  const amount = Number(text) || Number(second)
  if (!amount) return text
  if (numeric || text !== given) return shownText(amount, scale)
  const prefix = Number(text) ? '' : `${word} `
  if (isPrice) return prefix + priceText(amount, scale)
  return prefix + (scale.blindScale ? `${shownText(amount, scale)} BB` : prettyCrells(amount))
}

const downTo = (amount: number, step: number) =>
  toHundredths(Math.floor(Math.round(amount * 100) / Math.max(1, Math.round(step * 100))) * step)

/** The amount that a number of the slider or the field stands for. The shown ends are the exact ends. */
export function amountOf(shown: number, range: AmountRange, scale: Scale, isSlider = false): number {
  if (shown >= shownNumber(range.max, scale)) return range.max
  if (shown <= shownNumber(range.min, scale)) return range.min
  const unit = scale.blindScale ? scale.big : undefined
  const amount = unit ? (isSlider ? Math.floor(shown) : shown) * unit : shown
  return Math.min(range.max, Math.max(range.min, downTo(amount, range.precision)))
}

/** Rising, each amount once; a pot bet wins over another name for the same amount. */
export function fastBets({ buttons = [], slider }: Pick<PokerMove, 'buttons' | 'slider'>): FastBet[] {
  const isPot = ([, name]: FastBet) => Number(name.includes('P'))
  return [...buttons, ...(slider ? [[slider.max, 'max'] as const] : [])]
    .sort((a, b) => a[0] - b[0] || isPot(b) - isPot(a))
    .filter(([amount], index, all) => amount !== all[index - 1]?.[0])
}
