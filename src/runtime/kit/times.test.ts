import { expect, test } from 'vitest'
import { pad00, timerHHMM, timerHHMMSS } from './times'

const [SECOND, MINUTE, HOUR, DAY] = [1000, 60_000, 3_600_000, 86_400_000]

test.each([
  [[-5], '00:00'],
  [[0], '00:00'],
  [[65 * SECOND + 999], '01:05'],
  [[HOUR + 2 * MINUTE + 5 * SECOND], '01:02:05'],
  [[12.5 * HOUR, false, false, true], '12:00:00'],
  [[11.5 * HOUR, false, false, true], '11:30:00'],
  [[DAY + SECOND], '1d'],
  [[DAY + 2 * HOUR + 5 * MINUTE], '1d 2h 5m'],
  [[2 * HOUR + 3 * SECOND, true, true], '2h'],
  [[5 * MINUTE + 3 * SECOND, true, true], '5m 3s'],
] as [Parameters<typeof timerHHMMSS>, string][])('timerHHMMSS %j is %s', (args, text) => {
  expect(timerHHMMSS(...args)).toBe(text)
})

test('clock times have two digits each', () => {
  expect([pad00(7), pad00(12), timerHHMM(new Date(2026, 0, 5, 9, 5).getTime())]).toEqual(['07', '12', '09:05'])
})
