import { type Markup, markup } from '../../base/markup'
import { formatNumber } from '../../lang/region'

/** "no": whole numbers; "pretty": 5K, 1.3M; "always": the cents too where there are none. */
export type BalanceMode = 'no' | 'pretty' | 'always'

/** An amount of money or crells: 12.345 is "12" with a small ".34", or ",34" where that is the decimal sign. The currency "?" puts the crells' sign before it. */
export function showBalance(
  amount: number | string | null | undefined,
  currency?: string | { currency?: string } | null,
  mode?: BalanceMode,
): string | Markup {
  const given = amount === '' || amount === null ? Number.NaN : Number(amount)
  if (Number.isNaN(given)) return ''
  // 12.29 × 100 is a hair less than 1229.
  const value = Math.trunc(Number((given * 100).toFixed(6))) / 100
  const prefix = (typeof currency === 'object' ? currency?.currency : currency) === '?' ? '💰' : ''
  if (mode === 'no') return `${prefix}${formatNumber(Math.floor(value))}`
  if (mode === 'pretty') return `${prefix}${prettyCrells(value)}`
  const text = formatNumber(value, { minimumFractionDigits: mode === 'always' ? 1 : 0 })
  // Groups have three digits.
  const [, whole, cents] = /^(.+)(\D\d{1,2})$/.exec(text) ?? []
  return cents ? markup`<span>${prefix}${whole}<span class="cents">${cents}</span></span>` : `${prefix}${text}`
}

const short = (amount: number) => formatNumber(amount, { useGrouping: false })

/** A short form for large amounts: 6000 is "6K", 1300000 "1.3M". */
export function prettyCrells(amount: number): string {
  if (!amount) return '0'
  if (amount > 10_000_000) return `${short(Math.round(amount / 1_000_000))}M`
  if (amount > 1_000_000) return `${short(Math.round(amount / 100_000) / 10)}M`
  if (amount > 5000) return `${short(Math.round(amount / 1000))}K`
  return short(amount > 10 ? Math.round(amount) : amount)
}

/** Every number of the text in groups of three digits, as the reader's language parts them. */
export const numberWithCommas = (text: number | string): string =>
  String(text).replace(/\d+(?:\.\d+)?/g, digits => formatNumber(Number(digits)))

/** "💰150,000", for texts; the element below takes its sign from the style sheet. */
export const inCrells = (amount: number | string): string => `💰${numberWithCommas(amount)}`

export const crells = (amount: number | string): Markup =>
  markup`<span class="crells">${numberWithCommas(amount)}</span>`

export const currency = (code: string): string => (code === 'DEMO' ? '🦔' : code)
