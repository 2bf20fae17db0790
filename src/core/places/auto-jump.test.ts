/*
 * Drives AutoJump with a ManualClock, so minutes of waiting pass without real time. The helper
 * builds a jump whose world writes each request into asked and each destination into went. Every
 * test starts with fresh ones, advances the clock and then compares them.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import type { Reply } from '../../gate/types'
import { AutoJump, type JumpWorld } from './auto-jump'

let clock: ManualClock
let asked: string[]
let went: string[]
let isPlaced: boolean

/**
 * The push comes before the answer, so count includes the present question and starts at 1.
 * Because world is spread last, a test can replace a default; one that replaces ask leaves asked
 * empty.
 */
function jumper(answer: (count: number) => Reply, world: Partial<JumpWorld> = {}): AutoJump {
  return new AutoJump({
    clock,
    ask: async request => {
      asked.push(request)
      return answer(asked.length)
    },
    isBusy: () => false,
    isReged: () => false,
    isPlaced: () => isPlaced,
    currentPlace: () => 'room_3',
    go: place => void went.push(place),
    ...world,
  })
}

beforeEach(() => {
  clock = new ManualClock()
  asked = []
  went = []
  isPlaced = false
})

test('asks until the service names a table', async () => {
  jumper(count => (count < 3 ? { wait: true } : { item: 'game_31' })).set({ request: 'where', event: 77 })
  await clock.advance(2999)
  expect(asked).toEqual([])
  await clock.advance(60_000)
  // Questions fall at 3, 6 and 9 s; the third reply has no wait, so the rest of the minute stays
  // quiet.
  expect([asked.length, went]).toEqual([3, ['game_31']])
})

test('gives up after ten repeats, and at once when the user is placed, busy, or nobody answers', async () => {
  jumper(() => ({ wait: '1' })).set({ request: 'where', event: 77 })
  await clock.advance(200_000)
  // One first question and ten repeats: the eleventh reply raises repeats to 11, above
  // MAX_REPEATS, and plans nothing more.
  expect(asked.length).toBe(11)

  isPlaced = true
  jumper(() => ({ wait: true })).set({ request: 'placed' })
  jumper(() => ({ ok: false, failure: 'gate: not connected' })).set({ request: 'silent' })
  jumper(() => ({ wait: true }), { isBusy: () => true }).set({ request: 'busy' })
  await clock.advance(60_000)
  // "placed" is asked once because that check follows the reply, while isBusy is tested before
  // asking, so "busy" never gets here.
  expect(asked.slice(11)).toEqual(['placed', 'silent'])
})

test('an answer leads nowhere once another jump, or none, was asked for', async () => {
  const answers: ((reply: Reply) => void)[] = []
  const jump = jumper(() => ({}), { ask: () => new Promise(resolve => answers.push(resolve)) })
  for (const next of [{ request: 'another' }, undefined]) {
    jump.set({ request: 'where' })
    await clock.advance(3000)
    jump.set(next)
    // The reply arrives after set(next), so make() finds another jump than the one it asked for
    // and drops the item.
    answers.at(-1)!({ item: 'game_31' })
    await clock.advance(0)
  }
  // "another" is never asked: the next round's set cancels its timer before the 3 s are over.
  expect([answers.length, went]).toEqual([2, []])
})

test('wakes when the service says, unless that is too far off', async () => {
  const wakeAfter = (seconds: number) => Math.floor(clock.now() / 1000) + seconds
  const jump = jumper(count => (count === 1 ? { wakeuptime: wakeAfter(20) } : { wakeuptime: wakeAfter(90) }))
  jump.set({ request: 'where' })
  await clock.advance(3000 + 20_500)
  // The reply at 3 s names a time 20 s ahead, and delayFor adds a second: the next question is due
  // at 24 s, not yet at 23.5 s.
  expect(asked.length).toBe(1)
  await clock.advance(1000)
  expect(asked.length).toBe(2)
  await clock.advance(3000)
  // 90 s ahead exceeds LONGEST_WAIT, so the plain 3 s apply.
  expect(asked.length).toBe(3)
  jump.set()
  await clock.advance(60_000)
  expect(asked.length).toBe(3)
})
