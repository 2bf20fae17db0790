/*
 * Pins down that days are counted by local calendar date: twenty minutes back across midnight is
 * already yesterday.
 */
import { expect, test } from 'vitest'
import { daysAgoText } from './days-ago'

test.each([
  ['2026-03-10T23:00', /^\{Today\}$/],
  [new Date('2026-03-09T23:50').getTime() / 1000, /^\{Yesterday\}$/],
  ['2026-03-05T12:00', /5/],
  ['soon', /^$/],
])('ten minutes after midnight, %s', (time, text) => {
  expect(daysAgoText(time, new Date('2026-03-10T00:10').getTime())).toMatch(text)
})
