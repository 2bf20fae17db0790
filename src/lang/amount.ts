/** Amounts of money as people type them. */
import { formatNumber } from './region'

export interface Limits {
  min?: number | undefined
  max?: number | undefined
}

/** An amount, or the phrase that says what is wrong with the text. */
export type Amount = { value: number; problem?: undefined } | { value?: undefined; problem: string }

/** Thousands parted by blanks, or as the client itself shows them to this reader: "5,000" in English is five thousand. */
function withoutGroups(text: string): string {
  const [sign] = /\D/.exec(formatNumber(1_000_000)) ?? []
  const groups = new RegExp(`^-?[1-9]\\d{0,2}(?:[\\s${sign}]\\d{3})+(?!\\d)`)
  return text.replace(groups, whole => whole.replace(/[^\d-]/g, ''))
}

/** "12,5", "12.50" and "1 200" are amounts; "1e3", "-1" and "1.500" are not: that could be one and a half, or thousands. */
export function readAmount(text: string, { min = 0, max }: Limits = {}): Amount {
  const written = withoutGroups(text.trim()).replace(',', '.')
  if (!/^-?(?:\d+\.?\d*|\.\d+)$/.test(written)) return { problem: '{Amount_notanumber}' }
  if (/\.\d{3}/.test(written)) return { problem: '{Amount_toofine}' }
  const value = Number(written)
  if (value < min) return { problem: `{Amount_atleast,${min}}` }
  return max !== undefined && value > max ? { problem: `{Amount_atmost,${max}}` } : { value }
}
