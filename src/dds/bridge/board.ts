import { Refusal } from '../refusal'

export const SEATS = ['N', 'E', 'S', 'W'] as const
export type Seat = (typeof SEATS)[number]
export const SUITS = ['S', 'H', 'D', 'C'] as const
export type Suit = (typeof SUITS)[number]
export type Strain = Suit | 'N'
/** From the lowest; a card's rank is its place here. */
export const RANKS = '23456789TJQKA'

/** The ranks held of each suit, a bit for a rank. */
export type Hand = readonly number[]

export interface Board {
  /** The seat that leads to the current trick. */
  readonly first: number
  /** Cards in every hand. */
  readonly count: number
  /** By seat. */
  readonly hands: readonly Hand[]
}

/** Reads "N:AK5.QT..98 …": the hands clockwise from the named seat, the current trick's cards still in them. */
export function parseBoard(board: unknown): Board {
  const [, letter, rest] = (typeof board === 'string' && /^\s*([nesw]):\s*(.*?)\s*$/is.exec(board)) || []
  if (letter === undefined || rest === undefined) throw new Refusal(-99, `Wrong board: ${board}`)
  const first = SEATS.indexOf(letter.toUpperCase() as Seat)
  const texts = rest.split(/\s+/)
  if (texts.length !== 4) throw wrongCount()

  const hands: Hand[] = []
  const seen = [0, 0, 0, 0]
  let count = 0
  texts.forEach((text, place) => {
    const hand = parseHand(text, seen)
    const cards = countCards(hand)
    if (place === 0) count = cards
    if (cards === 0 || cards !== count) throw wrongCount()
    hands[(first + place) % 4] = hand
  })
  return { first, count, hands }
}

const wrongCount = () => new Refusal(-14, 'Wrong number of remaining cards in a hand')

/** Reads "AK5.QT..98"; `seen` gathers the cards of all hands. */
function parseHand(text: string, seen: number[]): Hand {
  const suits = text.toUpperCase().split('.')
  if (suits.length !== 4) throw new Refusal(-99, `Wrong hand: ${text}`)
  return suits.map((ranks, suit) => {
    let held = 0
    for (const letter of ranks) {
      const rank = RANKS.indexOf(letter)
      if (rank < 0) throw new Refusal(-99, `Wrong card: ${letter}${SUITS[suit]}`)
      if (seen[suit]! & (1 << rank)) throw new Refusal(-99, `Duplicated card: ${letter}${SUITS[suit]}`)
      seen[suit]! |= 1 << rank
      held |= 1 << rank
    }
    return held
  })
}

export function parseTrump(trump: unknown): Strain {
  const letter = String(trump || 'N')
    .charAt(0)
    .toUpperCase()
  if (!'SHDCN'.includes(letter)) throw new Refusal(-99, `Wrong trump: ${trump}`)
  return letter as Strain
}

export const countCards = (hand: Hand): number => hand.reduce((sum, ranks) => sum + countRanks(ranks), 0)

export function countRanks(ranks: number): number {
  let count = 0
  for (let rest = ranks; rest; rest &= rest - 1) count++
  return count
}

/** From high to low. */
export const listRanks = (ranks: number): number[] =>
  [12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0].filter(rank => ranks & (1 << rank))
