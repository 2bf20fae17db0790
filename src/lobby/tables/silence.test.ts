/*
 * Checks the verdict on a silent item by changing one or two facts at a time in a window that
 * would otherwise end in blame. The order of the rules matters as well, so some rows set two facts
 * that point to different verdicts.
 */
import { expect, test } from 'vitest'
import { judge, type Silence } from './silence'

const START = 1_000_000
/**
 * By default 3 + 9 = 12 messages came in, enough both to blame the service and to report it.
 */
const silence = (facts: Partial<Silence>): Silence => ({
  id: '9_1',
  topic: 'gbrief_1',
  start: START,
  now: START + 30_000,
  retries: 0,
  early: 3,
  late: 9,
  resumedAt: 0,
  answered: false,
  connected: true,
  hidden: false,
  loginPendingMs: 0,
  ...facts,
})

// The dead object is 89s old because its 59s before the start add to the 30s window; at 61s
// before, it is past the limit of 60s and no longer counts.
test.each<[string, Partial<Silence>, string, RegExp?]>([
  [
    'the service said nothing on a live connection',
    {},
    'blame',
    /^9_1: no data within 30s \(inbound alive: \+12 msgs\)$/,
  ],
  ['the object was reported dead a minute ago', { deadAt: START - 59_000 }, 'drop', /dead 89s ago/],
  ['that was longer ago', { deadAt: START - 61_000 }, 'blame'],
  ['the list was away meanwhile', { resumedAt: START + 1, answered: true }, 'again', /overlapped a pause/],
  ['the topic spoke of other things', { answered: true, connected: false }, 'gap', /never sent \.brief/],
  ['the page slept', { now: START + 46_000 }, 'again', /stretched to 46s/],
  ['there was no connection', { connected: false }, 'again'],
  ['nobody looked', { hidden: true }, 'again'],
  ['a sign-in was pending', { loginPendingMs: 12_000 }, 'again', /pending 12s/],
  ['nothing came at all', { early: 0, late: 0 }, 'again', /NO inbound/],
  ['the connection fell silent', { late: 0 }, 'again', /silent 20s ago \(\+3 msgs/],
  ['the same once more is not told again', { late: 0, retries: 1 }, 'again'],
])('%s', (_, facts, act, line) => {
  const verdict = judge(silence(facts))
  expect(verdict.act).toBe(act)
  if (line) expect(verdict.line).toMatch(line)
  else if (act === 'again') expect(verdict.line).toBeUndefined()
})

test('only troubles of the connection count as retries, and a lively gate is reported', () => {
  const counts = [{ late: 0 }, { connected: false }, { now: START + 46_000 }].map(facts => judge(silence(facts)))
  expect(counts.map(verdict => 'counts' in verdict)).toEqual([true, false, false])
  // 3 + 6 = 9 messages stay below the ten needed for a report.
  expect([judge(silence({})), judge(silence({ late: 6 }))]).toMatchObject([{ report: true }, { report: false }])
})
