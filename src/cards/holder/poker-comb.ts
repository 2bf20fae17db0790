/*
 * Counts how many cards share a range, then tests combinations from the strongest down, so the
 * first match wins. The result is a plain number that can be compared with another hand's.
 */
import type { CardValue } from '../deck/code'

/** Poker combinations from the lowest to the highest. */
export const Poker = {
  HIGH: 0,
  PAIR: 1,
  TWOPAIRS: 2,
  SET: 3,
  STRAIGHT: 4,
  FLUSH: 5,
  FULL: 6,
  FOUR: 7,
  FS: 8,
  ROYAL: 9,
} as const
export type Combination = (typeof Poker)[keyof typeof Poker]

/** The combination of up to five cards. */
export function pokerComb(cards: readonly Pick<CardValue, 'suit' | 'range'>[]): Combination {
  const ranges = [...new Set(cards.map(card => card.range))].sort((a, b) => b - a)
  const held = (times: number) => ranges.filter(r => cards.filter(card => card.range === r).length === times).length
  const [highest = 0, second, , , lowest = 0] = ranges
  // Five distinct ranges that span 4 make a straight. 14, 5, 4, 3, 2 spans 12 and passes by the
  // second test instead.
  const isStraight = cards.length === 5 && held(1) === 5 && (highest - lowest === 4 || (highest === 14 && second === 5))
  const isFlush = cards.length === 5 && cards.every(card => card.suit === cards[0]?.suit)
  // With lowest at 10 the run is 14 to 10.
  if (isStraight && isFlush) return lowest === 10 ? Poker.ROYAL : Poker.FS
  if (held(4)) return Poker.FOUR
  if (held(3) && held(2)) return Poker.FULL
  if (isFlush) return Poker.FLUSH
  if (isStraight) return Poker.STRAIGHT
  if (held(3)) return Poker.SET
  if (held(2) >= 2) return Poker.TWOPAIRS
  return held(2) ? Poker.PAIR : Poker.HIGH
}
