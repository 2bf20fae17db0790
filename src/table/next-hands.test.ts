import { expect, test } from 'vitest'
import { NextHands } from './next-hands'

/** A number is a pause, in ms. */
test.each([
  ['before its event', ['sahk', 'newdeal'], ['sahk']],
  ['between the events of its game and its deal', ['newgame', 'sahk', 'newdeal'], ['sahk']],
  ['before both events', ['sahk', 'newgame', 2000, 'newdeal'], ['sahk', 'sahk']],
  ['a while before its event, on a weak line', ['newdeal', 9000, 'sahk', 3000, 'newdeal'], ['sahk']],
  ['after its event', ['sa', '', 'newdeal', 'sahk', 9000, 'newdeal', 'dadk', 9000, 'newdeal'], []],
  ['after a deal that was not played out', ['newdeal', 'sahk', 'sa', 9000, 'dadk', 'newdeal'], ['dadk']],
  ['after a deal that nobody played', ['newdeal', 'sahk', 'sahk', 9000, 'dadk', 'newdeal'], ['dadk']],
  ['in fewer letters than the last one', ['sahk', 9000, 'sqj', 'newdeal'], ['sqj']],
  ['after a deal that was over at once', ['newdeal', 'sahk', 3000, 'newdeal', 'dadk', 3000, 'sqj', 'newdeal'], ['sqj']],
  ['before a deal that is over at once', ['sahk', 'newdeal', 3000, 'newdeal'], ['sahk']],
  ['as a deal ends that has lasted a second', ['newdeal', 'sahk', 950, 'dadk', 100, 'newdeal'], ['dadk']],
  ['after a deal without the user', ['sahk', 9000, 'newdeal', 9000, 'dadk', 'newdeal'], ['dadk']],
])('the hand of the next deal comes %s', async (_, told, expected) => {
  const shown: string[] = []
  let hand = ''
  let now = 1e12
  const hands = new NextHands(() => void shown.push(hand))
  for (const value of told) {
    if (typeof value === 'number') {
      now += value
      continue
    }
    const isEvent = value.startsWith('new')
    if (!isEvent) hand = value
    hands.heard({ type: 'set', value, ...(isEvent ? { minor: 'event' } : { minor: '2_hand', secret: '2' }) }, now)
    await Promise.resolve()
  }
  expect(shown).toEqual(expected)
})
