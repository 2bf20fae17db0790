import { expect, test } from 'vitest'
import { NextHands } from './next-hands'

test.each([
  ['before its event', ['sahk', 'newdeal'], ['sahk']],
  ['between the events of its game and its deal', ['newgame', 'sahk', 'newdeal'], ['sahk']],
  ['before both events', ['sahk', 'newgame', 'newdeal'], ['sahk', 'sahk']],
  ['after its event', ['sa', '', 'newdeal', 'sahk', 'newdeal', 'dadk', 'newdeal'], []],
  ['after a deal that was not played out', ['newdeal', 'sahk', 'sa', 'dadk', 'newdeal'], ['dadk']],
  ['after a deal that nobody played', ['newdeal', 'sahk', 'sahk', 'dadk', 'newdeal'], ['dadk']],
])('the hand of the next deal comes %s', async (_, told, expected) => {
  const shown: string[] = []
  let hand = ''
  const hands = new NextHands(() => void shown.push(hand))
  for (const value of told) {
    const isEvent = value.startsWith('new')
    if (!isEvent) hand = value
    hands.heard({ type: 'set', value, ...(isEvent ? { minor: 'event' } : { minor: '2_hand', secret: '2' }) })
    await Promise.resolve()
  }
  expect(shown).toEqual(expected)
})
