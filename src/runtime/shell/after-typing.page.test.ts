/*
 * Checks that `afterTyping` holds its callback back while input goes on and then calls it a single
 * time, however often it was asked. The field keeps its focus to the end, so the cursor alone must
 * not count as typing.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { hands } from '../input/hands'
import { afterTyping } from './after-typing'

test('what waits for a user who types runs once when they stop, also with the cursor still in the field', async () => {
  vi.useFakeTimers({ now: 1_000_000 })
  hands()
  const clock = new ManualClock()
  // Moves `Date` and the manual clock together, so that both show the same time passed.
  const pass = async (ms: number) => {
    vi.setSystemTime(Date.now() + ms)
    await clock.advance(ms)
  }
  const run = vi.fn()
  const mustWait = afterTyping(run, { clock })
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  expect(mustWait()).toBe(false)
  // 9 s after the second input `run` is still held back; 11 s after it, it has been called.
  for (const _ of [1, 2]) {
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
    expect([mustWait(), mustWait()]).toEqual([true, true])
    await pass(9000)
  }
  expect(run).not.toHaveBeenCalled()
  await pass(2000)
  expect([run.mock.calls.length, mustWait()]).toEqual([1, false])
  field.remove()
  vi.useRealTimers()
})
