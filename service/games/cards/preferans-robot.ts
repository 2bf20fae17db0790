import { sum } from '../../../src/base/numbers'
import { SUITS } from '../../../src/cards/deal/cards'
import { best, type Hand, heightOf, inSuit, rising, suitOf, without } from './pack'

export const trumpOf = (hand: Hand): string =>
  best([...SUITS], suit => sum(inSuit(hand, suit).map(card => 100 + heightOf(card))))

/** The tricks that a hand can count on: guarded honours, and the length of its trumps. */
export function likelyTricks(hand: Hand, trump: string): number {
  return sum(
    [...SUITS].map(suit => {
      const cards = rising(inSuit(hand, suit)).reverse()
      const honours = cards.slice(0, 3).filter((card, place) => {
        const missing = 14 - heightOf(card) - place
        return heightOf(card) > 11 && missing <= 1 && cards.length > place + missing
      }).length
      return suit === trump ? honours + Math.max(0, cards.length - 3) : Math.min(2, honours)
    }),
  )
}

/** Cards that may take a trick against their owner's will; a suit is safe as seven, nine, jack, king or lower. */
export const dangers = (hand: Hand): Hand =>
  [...SUITS].flatMap(suit => rising(inSuit(hand, suit)).filter((card, place) => heightOf(card) > 7 + 2 * place))

/** The two cards to lay away: the most dangerous at a misère, else the lowest of the short suits. */
export function discard(hand: Hand, isMisere: boolean): Hand {
  if (isMisere) return [...rising(without(hand, dangers(hand))), ...rising(dangers(hand))].slice(-2)
  const worth = (card: string) =>
    (suitOf(card) === trumpOf(hand) ? 100 : 0) + (heightOf(card) > 12 ? 50 : 0) + inSuit(hand, suitOf(card)).length
  return rising(hand)
    .sort((a, b) => worth(a) - worth(b))
    .slice(0, 2)
}
