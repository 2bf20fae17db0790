import type { Random } from '../../../src/base/clock'
import { type CardCode, RANKS, SUITS, sortSuit } from '../../../src/cards/deal/cards'

export type Hand = readonly CardCode[]

export const suitOf = (card: CardCode) => card.charAt(0)
/** The two is 2, the ace 14. */
export const heightOf = (card: CardCode) => 14 - RANKS.indexOf(card.charAt(1))
export const inSuit = (hand: Hand, suit: string | undefined) => hand.filter(card => suitOf(card) === suit)
export const rising = (hand: Hand) => hand.toSorted((a, b) => heightOf(a) - heightOf(b))
export const without = (hand: Hand, cards: Hand) => hand.filter(card => !cards.includes(card))

/** The entry with the highest worth; of equals the first. */
export const best = <T>(list: readonly T[], worth: (entry: T) => number): T =>
  list.reduce((leader, entry) => (worth(entry) > worth(leader) ? entry : leader))

/** Shuffles a pack of the highest `ranks` of each suit and deals it. */
export function deal(random: Random, ranks: number, seats: number, each: number): { hands: Hand[]; rest: Hand } {
  const pack = [...SUITS]
    .flatMap(suit => [...RANKS.slice(0, ranks)].map(rank => ({ card: suit + rank, lot: random() })))
    .sort((a, b) => a.lot - b.lot)
    .map(({ card }) => card)
  const hands = Array.from({ length: seats }, (_, seat) => pack.slice(seat * each, (seat + 1) * each))
  return { hands, rest: pack.slice(seats * each) }
}

/** "akq.t98..42"; empty without cards. */
export const dotted = (hand: Hand): string =>
  hand.length === 0
    ? ''
    : [...SUITS]
        .map(suit =>
          sortSuit(
            inSuit(hand, suit)
              .map(card => card.charAt(1))
              .join(''),
          ),
        )
        .join('.')

/** The record `hands`. A closed hand is conditional, "?13", so that its owner's private view of it wins. */
export const publicHands = (hands: readonly Hand[], isOpen: (seat: number) => boolean = () => false): string =>
  hands.map((hand, seat) => (isOpen(seat) || hand.length === 0 ? dotted(hand) : `?${hand.length}`)).join()
