/*
 * Drives the indicator through connection phases on a manual clock and reads the result from the
 * page. Trouble must last 2000 ms before it shows, so the advances are chosen around that limit.
 * Clock, indicator and markup are built anew for every test.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { env } from '../../base/env'
import type { ConnPhase } from '../../gate/types'
import { GateIndicator } from './indicator'

let clock: ManualClock
let indicator: GateIndicator
const place = () => document.querySelector('.track_disconnected') as HTMLElement
const timer = () => document.querySelector('ozu-timer') as HTMLElement
const isShown = () => place().classList.contains('visible')

beforeEach(() => {
  env.UNLOAD = false
  document.body.innerHTML =
    '<div class="track_disconnected"><ozu-timer></ozu-timer><span class="track_disconnected_text"></span></div>'
  clock = new ManualClock()
  indicator = new GateIndicator(clock)
})

test('a connection that comes back soon is no news', async () => {
  indicator.follow({ phase: 'waiting', online: false })
  await clock.advance(1900)
  // After 1900 ms the limit is not reached, and going online cancels the pending wait.
  indicator.follow({ phase: 'authenticating', online: true })
  await clock.advance(5000)
  expect(isShown()).toBe(false)
})

test('a longer trouble is told with the time that the reader has seen of it', async () => {
  const begin = clock.now()
  indicator.follow({ phase: 'waiting', online: false })
  await clock.advance(1000)
  // A change from one troubled phase to another keeps the first start, so 1000 + 1000 ms reaches
  // the limit.
  indicator.follow({ phase: 'connecting', online: false })
  await clock.advance(1000)
  expect([isShown(), place().textContent?.endsWith('...'), timer().dataset.to]).toEqual([true, true, String(begin)])
  await clock.advance(60_000)
  indicator.pageShown()
  // The timer now counts from when the page was shown again, 1000 + 1000 + 60000 ms after the
  // beginning.
  expect(timer().dataset.to).toBe(String(begin + 62_000))
  indicator.follow({ phase: 'online', online: true })
  expect([isShown(), place().textContent]).toEqual([false, ''])
})

test('a sign-in that is refused for a while is told too, though the line is there', async () => {
  const shownAfter = async (detail: ConnPhase['detail']) => {
    indicator.follow({ phase: 'authenticating', online: true, detail })
    await clock.advance(3000)
    return isShown()
  }
  // The calls run in order: online without failures there is no text to show, so only the refused
  // sign-in starts a wait.
  expect([await shownAfter(null), await shownAfter({ failures: 1, error: 'busy' })]).toEqual([false, true])
  indicator.follow({ phase: 'online', online: true, detail: { authMode: 'token' } })
  expect(isShown()).toBe(false)
})

test('leaving the page is no trouble, unless it stays', async () => {
  indicator.follow({ phase: 'offline', online: false })
  await clock.advance(3000)
  // After 3000 ms the wait is over, so the leaving flag alone decides what is shown.
  const shown = [true, false].map(isLeaving => {
    env.UNLOAD = isLeaving
    indicator.apply()
    return isShown()
  })
  expect(shown).toEqual([false, true])
})
