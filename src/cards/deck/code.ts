import { RANKS, SUITS } from '../deal/cards'

export type CardType = 'card' | 'domino'

/** The values of a domino half: "a" is 10. */
export const PIPS = '0123456789abcdefghij'
/** A card's suit index is the place of its suit letter here. */
export const SUIT_INDEX = 'scdh'

/** What a code of two characters says: "sa" is the ace of spades, "36" a tile. */
export interface CardValue {
  /** Index of the suit, or a tile's first half; -1 when unknown. */
  suit: number
  /** Ace 14 down to two 2; for a tile it falls as the second half rises. */
  range: number
  /** As it is shown: "A", "10". */
  rank: string
}

export function readCode(code: string, type: CardType): CardValue | undefined {
  const [first = '', second = ''] = code.toLowerCase()
  const isTile = type === 'domino'
  const letter = !isTile && second === '1' ? 't' : second
  const place = letter ? (isTile ? PIPS : RANKS).indexOf(letter) : -1
  if (place < 0) return undefined
  const suit = (isTile ? PIPS : SUIT_INDEX).indexOf(first)
  return { suit, range: 14 - place, rank: letter === 't' ? '10' : letter.toUpperCase() }
}

/**
 * The codes in a hand text; null is an empty place. The text is dotted by suits ("ak..q"), a run ("sak0h2") or, at
 * domino, one tile.
 */
export function handCodes(text: string, type: CardType, suits = SUITS): (string | null)[] {
  const order = suits.toLowerCase()
  const hand = text.toLowerCase()
  if (hand.includes('.')) return dottedCodes(hand, order)
  if (type === 'domino') return hand ? [hand.padStart(2, '0')] : []
  const codes: (string | null)[] = []
  let suit = ''
  for (const character of hand) {
    if (order.includes(character)) suit = character
    else if (character === '0') codes.push(null)
    else if (suit && !'_,'.includes(character)) codes.push(suit + character)
  }
  return codes
}

const dottedCodes = (hand: string, order: string): string[] =>
  hand
    .split('.')
    .slice(0, order.length)
    .flatMap((ranks, index) =>
      [...ranks].filter(rank => rank !== '0' || order.includes('0')).map(rank => order.charAt(index) + rank),
    )

/** Whether a hand text is a count of face-down cards. ".5" and "5." are tiles. */
export const isClosedCount = (text: string): boolean => /^\d+$/.test(text)
