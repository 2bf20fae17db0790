/*
 * Checks the order and the marks of the hint queue, and when a proposal is due, with a clock and a
 * user that the tests set by hand.
 */
import { expect, test } from 'vitest'
import { isDue, type ProposalState } from './proposals'
import { getmsbyperiod, HintQueue, type HintRecord } from './queue'

const DAY = 86_400_000

function open() {
  const world = { time: 0, uid: '17', now: () => world.time, user: () => world.uid, keep() {} }
  const queue = new HintQueue(world)
  // Clears the candidates but not the marks, as a refill does, so earlier answers still count in
  // the next call.
  const lineOf = (...hints: HintRecord[]) => {
    queue.clear()
    for (const hint of hints) queue.add(hint)
    return queue.line?.id
  }
  return { world, queue, lineOf }
}

test('an action beats a hint, then the priority, then who came first', () => {
  const { lineOf } = open()
  // 'high' equals -100, so b and c tie, and b stays because it was added first.
  expect(lineOf({ id: 'a', priority: -50 }, { id: 'b', priority: 'high' }, { id: 'c', priority: -100 })).toBe('b')
  expect(lineOf({ id: 'b' }, { id: 'd', priority: 'low', button: { text: 'Go' } })).toBe('d')
  expect(lineOf({ id: 'e', type: 'click' })).toBeUndefined()
})

test('a closed hint sleeps its time; a done one is gone for that user', () => {
  const { world, queue, lineOf } = open()
  const hint = { id: 'a', frequency: '2h', keeplast: true }
  queue.snooze(hint)
  expect([lineOf(hint), queue.fallback?.id]).toEqual([undefined, 'a'])
  // Exactly two hours on, the mark is no longer greater than the time, so the hint is due.
  world.time = 7_200_000
  expect(lineOf(hint)).toBe('a')
  queue.done('a')
  expect([lineOf(hint), queue.fallback]).toEqual([undefined, undefined])
  world.uid = '18'
  expect(lineOf(hint)).toBe('a')
  // The pattern takes a single digit: "10d" gives 0, while "5m" gives 5 × 60,000.
  expect(['day', '10d', '5m'].map(getmsbyperiod)).toEqual([DAY, 0, 300_000])
})

test.each<[ProposalState['status'], number, number, boolean]>([
  ['dismissed', 100, 1, false],
  ['later', 6, 1, false],
  ['later', 8, 1, true],
  ['seen', 8, 2, true],
  ['seen', 100, 3, false],
])('a proposal %s %i days ago after %i showings is due: %s', (status, days, count, expected) => {
  const proposal = { id: 'p', when: 'lobby', text: '', buttons: [] }
  const situation = { now: days * DAY, game: undefined, hall: '', lastClick: 0 }
  expect(isDue({ ...proposal, prod: true }, { status, ts: 0, count }, situation)).toBe(expected)
  // Without `prod` the earlier answer is ignored, even a dismissal.
  expect(isDue(proposal, { status, ts: 0, count }, situation)).toBe(true)
})
