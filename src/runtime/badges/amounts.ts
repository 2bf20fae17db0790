import { type Markup, markup } from '../../base/markup'

/** "no": whole numbers; "pretty": 5K, 1.3M; "always": the cents too where there are none. */
export type BalanceMode = 'no' | 'pretty' | 'always'

/** An amount of money or crells: 12.345 is "12" with a small ".34". The currency "?" puts the crells' sign before it. */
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
  if (mode === 'no') return `${prefix}${Math.floor(value)}`
  if (mode === 'pretty') return `${prefix}${prettyCrells(value)}`
  const [whole, cents = '0'] = String(value).split('.')
  if (mode !== 'always' && Number.isInteger(value)) return `${prefix}${value}`
  return markup`<span>${prefix}${whole}</span><span class="cents">.${cents}</span>`
}

/** A short form for large amounts: 6000 is "6K", 1300000 "1.3M". */
export function prettyCrells(amount: number): string {
  if (!amount) return '0'
  if (amount > 10_000_000) return `${Math.round(amount / 1_000_000)}M`
  if (amount > 1_000_000) return `${Math.round(amount / 100_000) / 10}M`
  if (amount > 5000) return `${Math.round(amount / 1000)}K`
  return String(amount > 10 ? Math.round(amount) : amount)
}

export const numberWithCommas = (number: number | string): string =>
  String(number).replace(/\d(?=(?:\d{3})+(?!\d))/g, '$&,')

export const currency = (code: string): string => (code === 'DEMO' ? '🦔' : code)
