/*
 * Runs the tile element against a brief text and local records, and polls its text because redraws
 * are deferred. The first test covers the change from date to hour, the second the loss of records
 * after a reconnection.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { wsGate } from '../../gate/ws-gate'
import './tile'

test("a tile that shows a tournament's date tells its hour when the day has come", async () => {
  // Faking Date alone leaves the real timers running, which the polling needs.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 1, 12) })
  onTestFinished(() => void vi.useRealTimers())
  const tile = document.body.appendChild(document.createElement('ozu-touritem'))
  tile.dataset.brief = `p=reg,w=${new Date(2026, 2, 3, 19, 30).getTime() / 1000}`
  await expect.poll(() => tile.textContent).toContain('2026. ')
  // The start is now less than a day ahead, but the tile has no reason to draw again until the
  // event below.
  vi.setSystemTime(new Date(2026, 2, 3, 0, 1))
  Bus.fire('newday')
  await expect.poll(() => tile.textContent).toContain('19:30. ')
})

test('what a new connection does not bring again is gone from the tile', async () => {
  const tile = document.body.appendChild(document.createElement('ozu-touritem'))
  tile.dataset.topic = 'event_7'
  const full = { title: 'Cup' }
  wsGate.setLocal('event_7', { full, phase: 'play', round: 5, c: 12 })
  await expect.poll(() => tile.textContent).toMatch(/Cup.*5.*12/s)
  // The second set of records lacks round and count, so a tile that merged old and new would still
  // show 5 and 12.
  wsGate.dropLocal('event_7')
  wsGate.setLocal('event_7', { full, phase: 'reg' })
  await expect.poll(() => tile.textContent).not.toMatch(/5|12/)
  expect(tile.textContent).toContain('Cup')
})
