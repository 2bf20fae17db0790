import { beats, type CardCode, SUITS } from '../../../src/cards/deal/cards'
import type { Records, Told } from '../referee'
import { best, type Hand, heightOf, inSuit, rising, suitOf, without } from './pack'

interface Played {
  seat: number
  card: CardCode
}

/** The play of a deal, trick after trick. */
export interface Play {
  hands: readonly Hand[]
  trump: string | undefined
  /** Who cannot follow suit must trump, as at preferans. */
  mustTrump: boolean
  /** The hand that is to play. */
  turn: number
  trick: readonly Played[]
  lastTrick: readonly Played[]
  won: readonly number[]
}

export const startPlay = (hands: readonly Hand[], turn: number, strain: string, mustTrump = false): Play => ({
  hands,
  trump: strain && SUITS.includes(strain) ? strain : undefined,
  mustTrump,
  turn,
  trick: [],
  lastTrick: [],
  won: hands.map(() => 0),
})

export const isPlayedOut = (play: Play) => play.hands.every(hand => hand.length === 0)
/** The present trick too. */
export const tricksLeft = (play: Play) => Math.max(...play.hands.map(hand => hand.length))

export function playable({ hands, turn, trick, trump, mustTrump }: Play): Hand {
  const hand = hands[turn]!
  const choices = trick[0] ? [inSuit(hand, suitOf(trick[0].card)), mustTrump ? inSuit(hand, trump) : []] : []
  return choices.find(cards => cards.length > 0) ?? hand
}

const winning = (trick: readonly Played[], trump: string | undefined) =>
  trick.reduce((leader, each) => (beats(each.card, leader.card, trump) ? each : leader))

/** `playerOf` names the seat that plays a hand: the declarer plays the dummy. */
export function playCard(
  play: Play,
  card: CardCode,
  playerOf = (hand: number) => hand,
): { play: Play; events: Told[] } {
  const { turn } = play
  const hands = play.hands.with(turn, without(play.hands[turn]!, [card]))
  const trick = [...play.trick, { seat: turn, card }]
  const events: Told[] = [['cardmove', `${turn}${card}`]]
  if (trick.length < hands.length) return { play: { ...play, hands, trick, turn: (turn + 1) % hands.length }, events }
  const { seat } = winning(trick, play.trump)
  // Nobody leads after the last trick, so nobody's table waits for a click to sweep it.
  const goesOn = hands[seat]!.length > 0
  events.push(['trickdone', { plno: seat, ...(goesOn && { next: seat, next_real: playerOf(seat) }) }])
  const won = play.won.with(seat, play.won[seat]! + 1)
  return { play: { ...play, hands, trick: [], lastTrick: trick, turn: seat, won }, events }
}

const trickText = (trick: readonly Played[]) => trick.map(({ seat, card }) => seat + card).join()

export const playRecords = (play: Play): Records => ({
  cardmoves: trickText(play.trick),
  tricklast: trickText(play.lastTrick),
  arrows: isPlayedOut(play) ? '' : String(play.turn),
})

export const cardOffer = (play: Play) => ({ on: { plno: play.turn, cards: playable(play).join('') } })

/** No higher card of its suit is still to be played. */
const isMaster = (play: Play, card: CardCode) => !play.hands.flat().some(other => beats(other, card, undefined))

/** A plain card for a hand that wants tricks: cashes winners, covers cheaply, leaves a friend's trick alone. */
export function cardToWin(play: Play, isFriend: (seat: number) => boolean, isDeclarer: boolean): CardCode {
  const { trick, trump } = play
  const cards = rising(playable(play))
  if (trick.length === 0) return leadToWin(play, cards, isDeclarer)
  const cheapest = best(cards, card => -heightOf(card) - (suitOf(card) === trump ? 20 : 0))
  const leader = winning(trick, trump)
  const isLast = trick.length === play.hands.length - 1
  if (isFriend(leader.seat) && (isLast || isMaster(play, leader.card) || heightOf(leader.card) > 10)) return cheapest
  const winners = cards.filter(card => beats(card, leader.card, trump))
  if (isLast || suitOf(winners[0] ?? '') !== suitOf(trick[0]!.card)) return winners[0] ?? cheapest
  // Second hand low, third hand high.
  return winners.find(card => isMaster(play, card)) ?? (trick.length === 1 ? cheapest : (winners.at(-1) ?? cheapest))
}

function leadToWin(play: Play, cards: Hand, isDeclarer: boolean): CardCode {
  const { trump, hands, turn } = play
  const trumps = inSuit(cards, trump)
  const isTrumpOut = hands.some((hand, seat) => Math.abs(seat - turn) % 2 === 1 && inSuit(hand, trump).length > 0)
  if (isDeclarer && isTrumpOut && trumps.length > 1) return trumps.find(card => isMaster(play, card)) ?? trumps[0]!
  const plain = without(cards, trumps)
  if (plain.length === 0) return cards.at(-1)!
  return plain.find(card => isMaster(play, card)) ?? best(plain, card => inSuit(plain, suitOf(card)).length)
}

/** For a hand that wants none: the highest card that loses. */
export function cardToLose(play: Play): CardCode {
  const cards = rising(playable(play))
  if (play.trick.length === 0) return cards[0]!
  const leader = winning(play.trick, play.trump)
  const isLast = play.trick.length === play.hands.length - 1
  return cards.findLast(card => !beats(card, leader.card, play.trump)) ?? cards.at(isLast ? -1 : 0)!
}
