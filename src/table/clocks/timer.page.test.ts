/*
 * Checks the clocks from the bare `Timer` through the seats of a table to the `ozu-timer` element.
 * The first tests move a `ManualClock` by hand, so the moments of change are exact; those of the
 * element run on the device's time.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { ManualClock } from '../../base/clock'
import { env } from '../../base/env'
import { makeTable } from '../table.fixture'
import { parseTimeStr, Timer } from './timer'

const CARDS = { game: { group: 'cards', type: 'durak', sides: 2 }, players: '7:Ann,8:Bob' }

test('a countdown shows every second once, and stops at zero', async () => {
  const clock = new ManualClock()
  const timer = new Timer({
    clock,
    stopwatch: true,
    destination: clock.now() + 3040,
    rung: { yellow: 2500, red: 1000 },
  })
  const seen = new Set<string>()
  for (let ms = 0; ms < 4000; ms += 20) {
    seen.add(`${timer.holder?.textContent} ${timer.holder?.getAttribute('rung')}`)
    await clock.advance(20)
  }
  // The rung is set only when the text changes: 2500 ms is passed while "00:02" stands, so yellow
  // first comes with "00:01", at 1999 ms.
  expect([...seen]).toEqual(['00:03 ', '00:02 ', '00:01 yellow', '00:00 red'])
  expect(timer.isRunning).toBe(false)
})

test('counting up, the text changes on the whole second of the service', async () => {
  const clock = new ManualClock()
  env.TIMESERVERDIFF = 60_000
  onTestFinished(() => void (env.TIMESERVERDIFF = 0))
  // The service's moment is shifted by the minute of difference, which leaves 1900 ms elapsed on
  // the device; 100 ms later the second is full.
  const timer = new Timer({ clock, destination: clock.now() - 60_000 - 1900 })
  expect(timer.holder?.textContent).toBe('00:01')
  await clock.advance(100)
  expect(timer.holder?.textContent).toBe('00:02')
})

test.each([
  ['another seat with 90 s', 1, 90, {}, 30],
  ['another seat with ten minutes', 1, 600, {}, 60],
  ['another seat at a tournament', 1, 600, { tour: { id: 5, offline: 1 } }, 30],
  ['my seat with 90 s', 0, 90, {}, 0],
])('the clock of %s', async (_, seat, left, more, showsAfter) => {
  const { game, clock, feed } = await makeTable({ uid: '7', records: { ...CARDS, game: { ...CARDS.game, ...more } } })
  // One comma for each seat before this one: seat 1 gets ",-" and the moment.
  await feed({ timers: `${','.repeat(seat)}-${clock.now() + left * 1000}` })
  const { timer } = game.seats.players[seat]!
  let waited = 0
  // Ticks fall 1 ms after the whole second, so steps of 1000 ms would notice the clock one step
  // late.
  for (; !timer.isVisible() && waited < 100; waited++) await clock.advance(1001)
  // With 90 s left, another's clock shows at the sooner of 60 s from now and 60 s before the end,
  // so after 30. With 600 s the first limit decides, and a tournament halves it.
  expect(waited).toBe(showsAfter)
})

test('timer strings: standing, with an addon, running it, none', async () => {
  const { game, clock, feed } = await makeTable({ records: CARDS })
  const { timer, eltimer } = game.seats.players[0]!
  await feed({ timers: '12000,' })
  expect([eltimer.textContent, timer.isVisible(), timer.isRunning]).toEqual(['00:12', true, false])
  await feed({ timers: `[5]-${clock.now() + 20_000},` })
  // The 20 s and the 5 s on top make 25000; a seat that still has its addon in reserve keeps its
  // clock hidden.
  expect([timer.getValue(true), timer.isVisible()]).toEqual([25_000, false])
  await feed({ timers: `![5]-${clock.now() + 5000},` })
  expect([eltimer.hasAttribute('alarm'), timer.isVisible()]).toEqual([true, true])
  await feed({ timers: '' })
  expect([eltimer.textContent, timer.isRunning]).toEqual(['', false])
})

test('the element follows its attributes, and does not tick outside the page', async () => {
  await import('./elements')
  const element = document.body.appendChild(document.createElement('ozu-timer'))
  element.dataset.countdown = '2m30s'
  expect([element.textContent, parseTimeStr('')]).toEqual(['02:30', 0])
  // Has to go first, since a countdown takes precedence over `data-to`.
  delete element.dataset.countdown
  element.dataset.to = String(Date.now() - 5000)
  // No `dir` is given, so a moment in the past counts up.
  expect(element.direction).toBe(1)
  const pause = vi.spyOn(element.timer, 'pause')
  element.remove()
  expect(pause).toHaveBeenCalled()
})

test('a countdown in markup goes on by the service when the clock of the device is put right', () => {
  onTestFinished(() => void (env.TIMESERVERDIFF = 0))
  const element = document.createElement('ozu-timer')
  Object.assign(element.dataset, { to: String(Date.now() - 60_000), dir: '-', stopwatch: '1' })
  document.body.append(element)
  expect([element.timer.isRunning, element.textContent]).toEqual([false, '00:00'])
  // 60 s ago plus 90.5 s is 30.5 s ahead; the half second leaves room for the time the test itself
  // takes.
  env.TIMESERVERDIFF = 90_500
  Bus.fire('clockset')
  expect([element.timer.isRunning, element.textContent]).toEqual([true, '00:30'])
})
