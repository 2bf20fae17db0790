/** Amounts of money as people type them. */

export interface Limits {
  min?: number | undefined
  max?: number | undefined
}

/** An amount, or the phrase that says what is wrong with the text. */
export type Amount = { value: number; problem?: undefined } | { value?: undefined; problem: string }

/** "12,5" and "12.50" are amounts; "1e3", "-1" and "0.001" are not. */
export function readAmount(text: string, { min = 0, max }: Limits = {}): Amount {
  const written = text.trim().replace(',', '.')
  if (!/^-?(?:\d+\.?\d*|\.\d+)$/.test(written)) return { problem: '{Amount_notanumber}' }
  if (/\.\d{2}\d*[1-9]/.test(written)) return { problem: '{Amount_toofine}' }
  const value = Number(written)
  if (value < min) return { problem: `{Amount_atleast,${min}}` }
  return max !== undefined && value > max ? { problem: `{Amount_atmost,${max}}` } : { value }
}

/** 1.1 × 100 is a hair more than 110. */
const inCents = (value: number) => Number((value * 100).toFixed(6))

export const centsUp = (value: number): number => Math.ceil(inCents(value)) / 100
export const centsDown = (value: number): number => Math.floor(inCents(value)) / 100

/** The field of a transfer: never empty, at most ten signs, no leading zeros. */
export const tidyAmount = (text: string): string => (text || '0').slice(0, 10).replace(/^0+(?=\d)/, '')
