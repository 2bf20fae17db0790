import { Refusal } from '../refusal'
import { type Board, type Hand, RANKS, SEATS, type Strain, SUITS, type Suit } from './board'

export interface Card {
  /** Its place in SUITS. */
  readonly suit: number
  readonly rank: number
}

/** Where the play of a board stands. */
export interface Position {
  /** The cards held before the current trick, by seat. */
  readonly before: readonly Hand[]
  /** The cards held now. */
  readonly hands: readonly Hand[]
  readonly leader: number
  /** The current trick's cards, from its leader's on. */
  readonly trick: readonly Card[]
  readonly toPlay: number
  /** Tricks won since the board's first card. */
  readonly won: { readonly ns: number; readonly ew: number }
}

/** Plays the cards on a board; "5D" is the five of diamonds. */
export function playCards({ first, count, hands: dealt }: Board, trump: Strain, plays: readonly unknown[]): Position {
  if (plays.length > 4 * count) throw new Refusal(-99, 'Too many plays')
  const won = { ns: 0, ew: 0 }
  let before = dealt
  let hands = dealt
  let leader = first
  let trick: Card[] = []
  for (const play of plays) {
    const player = (leader + trick.length) % 4
    const card = readPlay(String(play).toUpperCase(), player, hands[player]!, trick[0])
    hands = hands.map((hand, seat) => (seat === player ? without(hand, card) : hand))
    trick.push(card)
    if (trick.length < 4) continue
    leader = (leader + winnerOf(trick, trump)) % 4
    won[leader % 2 === 0 ? 'ns' : 'ew']++
    trick = []
    before = hands
  }
  return { before, hands, leader, trick, toPlay: (leader + trick.length) % 4, won }
}

function readPlay(text: string, player: number, hand: Hand, led: Card | undefined): Card {
  const card = { suit: SUITS.indexOf(text.charAt(1) as Suit), rank: RANKS.indexOf(text.charAt(0)) }
  const isCard = text.length === 2 && card.suit >= 0 && card.rank >= 0
  const isHeld = isCard && hand[card.suit]! & (1 << card.rank)
  const mustFollow = led && card.suit !== led.suit && hand[led.suit]
  if (!isHeld || mustFollow) throw new Refusal(1, `Player ${SEATS[player]} cannot play ${text}`)
  return card
}

const without = (hand: Hand, { suit, rank }: Card): Hand =>
  hand.map((ranks, each) => (each === suit ? ranks & ~(1 << rank) : ranks))

/** The place in the trick of the card that takes it. */
function winnerOf(trick: readonly Card[], trump: Strain): number {
  const strength = ({ suit, rank }: Card) => (SUITS[suit] === trump ? 100 : suit === trick[0]!.suit ? 50 : 0) + rank
  const strengths = trick.map(strength)
  return strengths.indexOf(Math.max(...strengths))
}
