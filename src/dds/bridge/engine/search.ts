import { bit, inSuit, rankOf, ranks, suitOf, TRUMPS, top, upTo } from './cards'
import { goodLeadOf, leastOf, matteredIn, recall, remember, rememberLead, slotOf } from './known'
import {
  leadBase,
  reach,
  strength,
  worthOfDiscard,
  worthOfFavourite,
  worthOfLead,
  worthOfPlay,
  worthOfSuit,
} from './order'
import { leadersTake, NOT_SURE, othersTake } from './sure'

// Every search answers whether the side that led to the trick takes `need` of the tricks left, this one included.
// The answer is YES or nothing in the highest bit, and below it the lowest cards whose rank mattered:
// wherever the cards above those lie the same, and all suits are as long, the answer holds too.
// Hands are passed in the order of playing, beginning with the one to play.

export const YES: u64 = (<u64>1) << 63

let hasTrumps = false
/** Cards tried since the start. */
export let tried: u32 = 0

export function setTrumps(isTrumpGame: bool): void {
  hasTrumps = isTrumpGame
}

/** Lengths of the suits, four bits each, by seat and suit. */
export function lengthsOf(a: u64, b: u64, c: u64, d: u64): u64 {
  let lengths: u64 = 0
  for (let suit = 3; suit >= 0; suit--) {
    lengths |= popcnt(<u64>ranks(a, suit)) << ((<u64>suit) << 2)
    lengths |= popcnt(<u64>ranks(b, suit)) << (((<u64>suit) << 2) + 16)
    lengths |= popcnt(<u64>ranks(c, suit)) << (((<u64>suit) << 2) + 32)
    lengths |= popcnt(<u64>ranks(d, suit)) << (((<u64>suit) << 2) + 48)
  }
  return lengths
}

function without(lengths: u64, seat: i32, card: i32): u64 {
  return lengths - ((<u64>1) << ((<u64>((seat << 2) + suitOf(card))) << 2))
}

export function lead(me: u64, next: u64, mate: u64, last: u64, lengths: u64, seat: i32, need: i32): u64 {
  const left = <i32>popcnt(me)
  if (need <= 0) return YES
  if (need > left) return 0
  if (left === 1) return lastTrick(<i32>ctz(me), <i32>ctz(next), <i32>ctz(mate), <i32>ctz(last))
  const ours = leadersTake(hasTrumps, me, next, mate, last, need, left)
  if (ours !== NOT_SURE) return YES | ours
  const theirs = othersTake(hasTrumps, me, next, mate, last, left - need + 1, left)
  if (theirs !== NOT_SURE) return theirs

  const all = me | next | mate | last
  // All hands are equally long, so the last length says nothing new and makes room for the leader, and for the
  // number of tricks asked for: what settles one number seldom settles others.
  const key = ((lengths << 4) >> 4) | ((<u64>(seat | ((need & 3) << 2))) << 60)
  const slot = slotOf(key)
  const entry = recall(slot, all, need)
  if (entry !== 0) return matteredIn(entry, all) | (leastOf(entry) >= need ? YES : 0)

  const answer = tryLeads(me, next, mate, last, lengths, seat, need, left, goodLeadOf(slot))
  const isYes = (answer & YES) !== 0
  if (isYes) rememberLead(slot, key, goodLead)
  remember(slot, key, all, answer & ~YES, isYes ? need : 0, isYes ? left : need - 1)
  return answer
}

function lastTrick(first: i32, second: i32, third: i32, fourth: i32): u64 {
  let best = first
  let isOurs = true
  let isContested = false
  if (beats(second, best)) {
    isContested = suitOf(second) === suitOf(best)
    best = second
    isOurs = false
  } else if (suitOf(second) === suitOf(best)) isContested = true
  if (beats(third, best)) {
    isContested = suitOf(third) === suitOf(best)
    best = third
    isOurs = true
  } else if (suitOf(third) === suitOf(best)) isContested = true
  if (beats(fourth, best)) {
    isContested = suitOf(fourth) === suitOf(best)
    best = fourth
    isOurs = false
  } else if (suitOf(fourth) === suitOf(best)) isContested = true
  return (isOurs ? YES : 0) | (isContested ? bit(best) : 0)
}

function beats(card: i32, best: i32): bool {
  return suitOf(card) === suitOf(best) ? card > best : hasTrumps && suitOf(card) === TRUMPS
}

// Cards to try, a list for each card of the play: worth, card, and the lowest of those that touch it.
const LISTS = memory.data(52 * 64, 16)

function listOf(left: i32, hand: i32): usize {
  return LISTS + ((<usize>(((left - 1) << 2) + hand)) << 6)
}

/** What is left of a suit below the run of cards that begins with `rank` and ends at the next divider. */
function belowRun(mine: u32, rank: i32, dividers: u32): u32 {
  return mine & upTo(dividers & (((<u32>1) << rank) - 1))
}

/** Adds a card to try, with the lowest of those that touch it. */
function put(list: usize, count: i32, worth: i32, suit: i32, rank: i32, lowest: i32): void {
  store<i32>(list + ((<usize>count) << 2), ((worth + 8192) << 16) | (((suit << 4) | rank) << 8) | (suit << 4) | lowest)
}

/** Takes the worthiest card off a list. */
function take(list: usize, count: i32): i32 {
  let best = load<i32>(list)
  let place = list
  const end = list + ((<usize>count) << 2)
  for (let at = list + 4; at < end; at += 4) {
    const one = load<i32>(at)
    if (one > best) {
      best = one
      place = at
    }
  }
  store<i32>(place, load<i32>(end - 4))
  return best
}

/** The lead with which `tryLeads` last succeeded. */
let goodLead = 0

function tryLeads(
  me: u64,
  next: u64,
  mate: u64,
  last: u64,
  lengths: u64,
  seat: i32,
  need: i32,
  left: i32,
  favourite: i32,
): u64 {
  const list = listOf(left, 0)
  let count = 0
  for (let suit = 0; suit < 4; suit++) {
    let mine = ranks(me, suit)
    if (mine === 0) continue
    const others = ranks(next | mate | last, suit)
    const base = leadBase(hasTrumps, suit)
    const worth = worthOfSuit(base, me, next, mate, last, suit)
    const theirBest = max(reach(hasTrumps, next, suit), reach(hasTrumps, last, suit))
    const hisBest = reach(hasTrumps, mate, suit)
    while (mine !== 0) {
      const rank = top(mine)
      const rest = belowRun(mine, rank, others)
      const lowest = <i32>ctz(mine ^ rest)
      const own = worthOfLead(base, rank, theirBest, hisBest, left - need) + worthOfFavourite(favourite, suit, rank)
      put(list, count++, worth + own, suit, rank, lowest)
      mine = rest
    }
  }
  let mattered: u64 = 0
  let settled: u32 = 0
  while (count > 0) {
    const choice = take(list, count--)
    const card = (choice >> 8) & 63
    if (isSettled(settled, card)) continue
    tried++
    const after = without(lengths, seat, card)
    const answer = follow(
      1,
      next,
      mate,
      last,
      me ^ bit(card),
      after,
      (seat + 1) & 3,
      card,
      0,
      suitOf(card),
      false,
      need,
      left,
    )
    if ((answer & YES) !== 0) {
      goodLead = card
      return answer
    }
    mattered |= answer | touching(answer, card, choice & 63)
    settled = settle(settled, answer, card)
  }
  return mattered
}

/** Touching cards that were not tried count as the one tried: when its rank mattered, so do theirs. */
function touching(mattered: u64, card: i32, lowest: i32): u64 {
  if (card === lowest) return 0
  return (mattered & inSuit(((<u32>2) << rankOf(card)) - 1, suitOf(card))) !== 0 ? bit(lowest) : 0
}

/**
 * When a card failed without its rank mattering, every other card below the lowest that did matter fails alike.
 * `settled` holds for each suit the rank below which that is so, 8 bits each.
 */
function settle(settled: u32, mattered: u64, card: i32): u32 {
  const cards = ranks(mattered, suitOf(card))
  const limit: u32 = cards === 0 ? 16 : ctz(cards)
  const shift = suitOf(card) << 3
  if (<u32>rankOf(card) >= limit || limit <= ((settled >> shift) & 255)) return settled
  return (settled & ~((<u32>255) << shift)) | (limit << shift)
}

function isSettled(settled: u32, card: i32): bool {
  return <u32>rankOf(card) < ((settled >> (suitOf(card) << 3)) & 255)
}

/**
 * Second, third or fourth hand (1 to 3). `best` is the card that wins so far, `winner` the hand that played it,
 * `isContested` whether it beats another card of its suit.
 */
export function follow(
  hand: i32,
  me: u64,
  b: u64,
  c: u64,
  d: u64,
  lengths: u64,
  seat: i32,
  best: i32,
  winner: i32,
  led: i32,
  isContested: bool,
  need: i32,
  left: i32,
): u64 {
  const list = listOf(left, hand)
  const wanted: u64 = (hand & 1) === 0 ? YES : 0
  let theirBest = -1
  let ourBest = -1
  if (((winner ^ hand) & 1) === 0) ourBest = strength(hasTrumps, best, led)
  else theirBest = strength(hasTrumps, best, led)
  if (hand < 3) theirBest = max(theirBest, reach(hasTrumps, b, led))
  if (hand === 1) ourBest = max(ourBest, reach(hasTrumps, c, led))

  let count = 0
  const mustFollow = ranks(me, led) !== 0
  const end = mustFollow ? led : 3
  for (let suit = mustFollow ? led : 0; suit <= end; suit++) {
    let mine = ranks(me, suit)
    if (mine === 0) continue
    const held = mine
    const others = ranks(b | c | d, suit)
    // A card of this trick still divides mine while it wins.
    const dividers = suitOf(best) === suit ? others | ((<u32>1) << rankOf(best)) : others
    while (mine !== 0) {
      const rank = top(mine)
      const rest = belowRun(mine, rank, dividers)
      const lowest = <i32>ctz(mine ^ rest)
      const isRuff = !mustFollow && hasTrumps && suit === TRUMPS
      const worth =
        mustFollow || isRuff
          ? worthOfPlay(hand, rank, isRuff, strength(hasTrumps, (suit << 4) | rank, led), ourBest, theirBest)
          : worthOfDiscard(hand, rank, held, others)
      put(list, count++, worth, suit, rank, lowest)
      mine = rest
    }
  }

  let mattered: u64 = 0
  let settled: u32 = 0
  while (count > 0) {
    const choice = take(list, count--)
    const card = (choice >> 8) & 63
    if (isSettled(settled, card)) continue
    tried++
    const wins = beats(card, best)
    const nowBest = wins ? card : best
    const nowWinner = wins ? hand : winner
    const nowContested = suitOf(card) === suitOf(best) || (isContested && !wins)
    const rest = me ^ bit(card)
    const after = without(lengths, seat, card)
    const turn = (seat + 1) & 3
    const answer =
      hand < 3
        ? follow(hand + 1, b, c, d, rest, after, turn, nowBest, nowWinner, led, nowContested, need, left)
        : nextTrick(b, c, d, rest, after, turn, nowWinner, need, left) | (nowContested ? bit(nowBest) : 0)
    if ((answer & YES) === wanted) return answer
    mattered |= answer | touching(answer, card, choice & 63)
    settled = settle(settled, answer, card)
  }
  return mattered
}

/** The winner of a trick leads to the next; the hands come in the order of the trick that ended. */
export function nextTrick(
  first: u64,
  second: u64,
  third: u64,
  fourth: u64,
  lengths: u64,
  seat: i32,
  winner: i32,
  need: i32,
  left: i32,
): u64 {
  const leader = (seat + winner) & 3
  if (winner === 0) return lead(first, second, third, fourth, lengths, leader, need - 1)
  if (winner === 2) return lead(third, fourth, first, second, lengths, leader, need - 1)
  if (winner === 1) return lead(second, third, fourth, first, lengths, leader, left - need) ^ YES
  return lead(fourth, first, second, third, lengths, leader, left - need) ^ YES
}
