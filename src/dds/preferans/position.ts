/*
 * Turns the unchecked parts of a question into hands and rules for a search, or throws a `Refusal`
 * at the first check that fails. The board is read first, because declarer, leader and plays are
 * checked against the players it yields. In `trick`, hands, declarer and played cards count from
 * the leader and have the trumps' byte exchanged; `universe` keeps the cards as dealt.
 */
import { Refusal } from '../refusal'
import { cardName, parseBoard, parsePlay, parseTrump, playersOf, SEATS, type Seat, seatIndex } from './board'
import { BYTESUIT, countCards, exchangeTrumps, type Rules, TRUMP_BYTE, TRUMP_SUIT } from './cards'
import type { Trick } from './search'

const MAX_TRICKS = 10

/** A question read and checked, in the form that a search takes. */
export interface Position {
  readonly trick: Trick
  readonly rules: Rules
  /** The suit byte that changed places with the trumps' byte in the hands of `trick`. */
  readonly trumpByte: number
  /** The three players from the leader on. */
  readonly seats: readonly Seat[]
  /** All cards of the three hands, before the exchange. */
  readonly universe: number
}

export function readPosition(board: unknown, trump: unknown, plays: unknown, declarer: unknown): Position {
  const deal = parseBoard(board)
  const strain = parseTrump(trump)
  const players = playersOf(deal)
  // A place from the leader, not a seat; a seat without cards is not among the players and gives
  // -1.
  const declarerPlace = players.indexOf(seatIndex(declarer))
  if (declarerPlace < 0) throw new Refusal(-202, 'declarer must be a seat with cards')
  // `N:- A... K... Q...` names North, but the first hand with cards is East's, so place 0 would
  // not be the leader.
  if (players[0] !== deal.first) throw new Refusal(-203, 'The board must start with the seat leading the trick')

  const isSuit = BYTESUIT.includes(strain)
  const trumpByte = isSuit ? BYTESUIT.indexOf(strain) : TRUMP_BYTE
  const [a = 0, b = 0, c = 0] = players.map(seat => exchangeTrumps(deal.hands[seat]!, trumpByte))
  const tricks = countCards(a)
  // The counts agree even in mid-trick, since played cards are still in their hands.
  if (countCards(b) !== tricks || countCards(c) !== tricks || tricks > MAX_TRICKS) {
    throw new Refusal(-14, 'Wrong number of remaining cards in a hand')
  }
  return {
    trick: { hands: [a, b, c], declarer: declarerPlace, played: readPlays(plays, [a, b, c], trumpByte) },
    rules: { trumps: isSuit ? TRUMP_SUIT : 0, misere: strain === 'M' },
    trumpByte,
    seats: players.map(seat => SEATS[seat]!),
    universe: deal.hands.reduce((all, hand) => all | hand, 0),
  }
}

function readPlays(plays: unknown, hands: readonly number[], trumpByte: number): number[] {
  const list: unknown[] = Array.isArray(plays) ? plays : []
  if (list.length > 2) throw new Refusal(-204, 'A preferans trick has 3 cards: at most 2 can be played')
  return list.map((play, place) => {
    const real = parsePlay(play)
    const card = exchangeTrumps(real, trumpByte)
    if (hands[place]! & card) return card
    throw new Refusal(
      -205,
      `Played card ${cardName(real)} is not in the hand of its player (the board keeps cards of the current trick)`,
    )
  })
}
