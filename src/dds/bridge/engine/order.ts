import { above, rankOf, ranks, size, suitOf, TRUMPS, top } from './cards'

// Which card to try first. The weights were found by `tune.mjs`: random deals, fewest positions.

export const WEIGHTS = memory.data<i16>([
  58, 1, 118, -3, 70, -1, 0, 6, 5, -1, 67, -1, 2, -6, 2, -2, -5, 19, -2, 0, 0, 0, -19, -1, 56, -1, 209, -5, 28, -1, -83,
  3, 60, 38, 72, 0, -1, 3, 4, -2, -1, 2, 53, 1, 2, 1, 0, 0, 74, 3, 178, -7, -73, -21, -2, 28, 1, 16, -41, -2, 48, 2,
  -35, -1, 0, 0, 0, -7, -13, -5, 30, -58, 200, -3, 225, -2, 436, -22, -3, 126, 373, 57, -1, -3, 133, -3, 270, -6, 145,
  -5, -17, -2, 232, 55, -48, -4, 94, -5, 243, -8, 295, -1, -1, 24, 117, -58, -1, -2, -7, 8, -2, -1, 2, -6, 0, -2, -3, 4,
  0, -1, 5, 0, -1, 0,
])
const LEAD_WITHOUT_TRUMPS = 0
const LEAD_OF_TRUMPS = 24
const LEAD_OF_SIDE_SUIT = 48
const FOLLOW = 72 // 12 for each of second, third and fourth hand
const DISCARD = 108 // 8 for the side on lead, 8 for the other

function weight(index: i32): i32 {
  return load<i16>(WEIGHTS + ((<usize>index) << 1))
}

const RUFF: i32 = 16

/** How strong a card is in a trick; -1 when it cannot win. */
export function strength(hasTrumps: bool, card: i32, led: i32): i32 {
  if (hasTrumps && suitOf(card) === TRUMPS) return rankOf(card) + RUFF
  return suitOf(card) === led ? rankOf(card) : -1
}

/** The best that a hand can do in a trick. */
export function reach(hasTrumps: bool, hand: u64, led: i32): i32 {
  const follow = ranks(hand, led)
  if (follow !== 0) return top(follow) + (hasTrumps && led === TRUMPS ? RUFF : 0)
  const trumps = ranks(hand, TRUMPS)
  return hasTrumps && trumps !== 0 ? top(trumps) + RUFF : -1
}

export function leadBase(hasTrumps: bool, suit: i32): i32 {
  return !hasTrumps ? LEAD_WITHOUT_TRUMPS : suit === TRUMPS ? LEAD_OF_TRUMPS : LEAD_OF_SIDE_SUIT
}

/** What speaks for leading a suit, whichever card of it. */
export function worthOfSuit(base: i32, me: u64, next: u64, mate: u64, last: u64, suit: i32): i32 {
  const mine = ranks(me, suit)
  const nexts = ranks(next, suit)
  const his = ranks(mate, suit)
  const lasts = ranks(last, suit)
  let worth = weight(base + 6) * size(mine) + weight(base + 7) * size(his)
  worth += weight(base + 8) * size(nexts) + weight(base + 9) * size(lasts)

  const all = mine | nexts | his | lasts
  const best = (<u32>1) << top(all)
  worth += weight(base + 11 + holder(best, mine, nexts, his))
  if (all !== best) worth += weight(base + 15 + holder((<u32>1) << top(all ^ best), mine, nexts, his))

  if (base !== LEAD_OF_SIDE_SUIT) return worth
  if (his === 0 && ranks(mate, TRUMPS) !== 0) worth += weight(base + 19)
  if (nexts === 0 && ranks(next, TRUMPS) !== 0) worth += weight(base + 20)
  if (lasts === 0 && ranks(last, TRUMPS) !== 0) worth += weight(base + 21)
  if (size(mine) === 1 && ranks(me, TRUMPS) !== 0) worth += weight(base + 22)
  return worth
}

function holder(card: u32, mine: u32, nexts: u32, his: u32): i32 {
  return (card & mine) !== 0 ? 0 : (card & nexts) !== 0 ? 1 : (card & his) !== 0 ? 2 : 3
}

/** What speaks for a card of the suit led; `spare` tricks may still be lost. */
export function worthOfLead(base: i32, rank: i32, theirBest: i32, hisBest: i32, spare: i32): i32 {
  const urgent = spare === 0 ? weight(base + 10) : 0
  if (rank + (base === LEAD_OF_TRUMPS ? RUFF : 0) > theirBest) return weight(base) + weight(base + 1) * rank + urgent
  if (hisBest > theirBest) return weight(base + 2) + weight(base + 3) * rank + urgent
  return weight(base + 4) + weight(base + 5) * rank
}

/** What speaks for the lead that last succeeded in a like position, and for its suit. */
export function worthOfFavourite(favourite: i32, suit: i32, rank: i32): i32 {
  if (favourite < 0 || suitOf(favourite) !== suit) return 0
  return rankOf(favourite) === rank ? 1000 : 400
}

/** What speaks for a card of the suit led, or for a ruff. */
export function worthOfPlay(hand: i32, rank: i32, isRuff: bool, own: i32, ourBest: i32, theirBest: i32): i32 {
  const base = FOLLOW - 12 + hand * 12
  if (isRuff) {
    if (ourBest > theirBest) return weight(base + 7) + weight(base + 10) * rank
    return own > theirBest ? weight(base + 8) + weight(base + 11) * rank : weight(base + 9) - rank
  }
  if (ourBest > theirBest) {
    return own > theirBest ? weight(base) + weight(base + 1) * rank : weight(base + 2) + weight(base + 3) * rank
  }
  return own > theirBest ? weight(base + 4) + weight(base + 5) * rank : weight(base + 6) * rank
}

/** What speaks for throwing a card away; `others` are the ranks that the other hands hold of its suit. */
export function worthOfDiscard(hand: i32, rank: i32, mine: u32, others: u32): i32 {
  const base = DISCARD + (hand & 1) * 8
  const worth = weight(base) * rank + weight(base + 1) * size(mine)
  if (others === 0) return worth + weight(base + 5)
  if (rank > top(others)) return worth + weight(base + 2)
  if (size(mine) === 2 && size(above(others, (<u32>1) << rank)) === 1) return worth + weight(base + 3)
  return top(mine) > top(others) ? worth + weight(base + 4) : worth
}
