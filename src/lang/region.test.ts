/*
 * Checks that the engine's language picks its regional tag from the browser's list, and that
 * numbers, dates, durations and amounts follow it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { showBalance } from '../runtime/badges/amounts'
import { timerHHMMSS } from '../runtime/kit/times'
import { phrases } from './active'
import { formatDate, formatNumber } from './region'

const before = phrases.language
beforeEach(() => vi.stubGlobal('navigator', { languages: ['de-DE', 'en-GB', 'uk-UA'] }))
afterEach(() => {
  vi.unstubAllGlobals()
  phrases.language = before
})

// The stubbed list has no Russian tag, so "ru" serves as the locale itself, while "en" finds
// "en-GB" and puts the day first.
test.each([
  ['ru', '150 000|−1 500,5', '28.12.2026', '1 ч 30 мин', ',5'],
  ['uk', '150 000|−1 500,5', '28.12.2026', '1 год 30 хв', ',5'],
  ['en', '150,000|−1,500.5', '28/12/2026', '1h 30m', '.5'],
])('numbers, dates and times as who reads %s in their region writes them', (language, numbers, date, time, cents) => {
  phrases.language = language
  // Intl may group digits with no-break spaces, which would not equal the table's ordinary ones.
  const plain = (text: string) => text.replace(/[\u00A0\u202F]/g, ' ')
  expect(plain([150_000, -1500.5].map(value => formatNumber(value)).join('|'))).toBe(numbers)
  expect(formatDate(new Date(2026, 11, 28))).toBe(date)
  expect(plain(timerHHMMSS(5_400_000, true))).toBe(time)
  expect(String(showBalance(12.5))).toContain(`>${cents}<`)
})
