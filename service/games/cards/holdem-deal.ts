import solver from 'pokersolver'
import { clamp, sum } from '../../../src/base/numbers'
import type { Hand } from './pack'

/** With a fraction, as at many tables. */
export const BIG = 12.5

export interface Seat {
  stack: number
  /** In this round, and in the whole deal. */
  bet: number
  paid: number
  /** Empty when out of the deal. */
  cards: Hand
  hasActed: boolean
  action: string
  /** Decided ahead of the turn: "check", "call" or "bet". */
  pre: string
  sitsOut: boolean
}

/** The betting of one deal. The functions here change it in place. */
export interface Betting {
  seats: Seat[]
  board: Hand
  turn: number
  leastRaise: number
}

export const inCents = (amount: number): number => Math.round(amount * 100) / 100

export const live = ({ seats }: Betting) => seats.filter(({ cards }) => cards.length > 0)
export const highest = ({ seats }: Betting) => Math.max(...seats.map(({ bet }) => bet))
export const bank = ({ seats }: Betting) => inCents(sum(seats.map(({ paid }) => paid)))

/** The first seat after `from` that is meant; -1 for none. */
export function nextSeat({ seats }: Betting, from: number, isMeant: (seat: Seat) => boolean): number {
  return seats.map((_, step) => (from + step + 1) % seats.length).find(at => isMeant(seats[at]!)) ?? -1
}

export function mustAct(deal: Betting, seat: Seat): boolean {
  const others = live(deal).filter(other => other !== seat)
  if (seat.cards.length === 0 || seat.stack === 0 || others.length === 0) return false
  return seat.bet < highest(deal) || (!seat.hasActed && others.some(({ stack }) => stack > 0))
}

/** What the seat on turn pays to call, and the bets that it may raise to. */
export function choices(deal: Betting) {
  const seat = deal.seats[deal.turn]!
  const call = Math.min(seat.stack, highest(deal) - seat.bet)
  const max = seat.bet + seat.stack
  const min = Math.min(max, highest(deal) + deal.leastRaise)
  const ofPot = (share: number) => clamp(highest(deal) + Math.round((bank(deal) + call) * share), min, max)
  const mayRaise = max > highest(deal) && live(deal).some(other => other !== seat && other.stack > 0)
  return { call, min, max, ofPot, mayRaise }
}

/** Brings the seat's bet up to this, as far as its stack goes; gives what that has cost. */
export function payUpTo(seat: Seat, bet: number): number {
  const amount = inCents(Math.min(seat.stack, bet - seat.bet))
  seat.stack = inCents(seat.stack - amount)
  seat.bet = inCents(seat.bet + amount)
  seat.paid = inCents(seat.paid + amount)
  return amount
}

export const solve = (cards: Hand) => solver.Hand.solve(cards.map(card => card[1]!.toUpperCase() + card[0]))

const choose = (cards: Hand, count: number): Hand[] =>
  count === 0 ? [[]] : cards.flatMap((card, at) => choose(cards.slice(at + 1), count - 1).map(rest => [card, ...rest]))

/** A hand of Omaha plays exactly two of its own cards. */
export function bestHand(own: Hand, board: Hand) {
  if (own.length === 2) return solve([...own, ...board])
  const fives = choose(own, 2).flatMap(two => choose(board, 3).map(three => solve([...two, ...three])))
  return solver.Hand.winners(fives)[0]!
}

/** What each seat wins: the pot layer by layer, each to the best hands among those who paid into it. */
export function winnings(deal: Betting): number[] {
  const { seats, board } = deal
  const won = seats.map(() => 0)
  const levels = [...new Set(seats.map(({ paid }) => paid))].sort((a, b) => a - b)
  levels.forEach((level, index) => {
    const payers = seats.filter(({ paid }) => paid >= level)
    const layer = Math.round((level - (levels[index - 1] ?? 0)) * payers.length * 100)
    const stayed = payers.filter(({ cards }) => cards.length > 0)
    const rivals = stayed.length > 0 ? stayed : live(deal)
    const hands = rivals.length > 1 ? rivals.map(({ cards }) => bestHand(cards, board)) : []
    const best = rivals.length > 1 ? solver.Hand.winners(hands).map(hand => rivals[hands.indexOf(hand)]!) : rivals
    best.forEach((seat, at) => {
      const cents = Math.floor(layer / best.length) + Number(at < layer % best.length)
      won[seats.indexOf(seat)] = inCents(won[seats.indexOf(seat)]! + cents / 100)
    })
  })
  return won
}
