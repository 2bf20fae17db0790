import { above, highest, inSuit, ranks, size, TRUMPS, top } from './cards'

// Tricks that can be counted without playing. Both counts answer with the cards that they rest on, or NOT_SURE.

export const NOT_SURE: u64 = ~(<u64>0)

/** Whether the side on lead can take `need` of the `left` tricks, most of them at once. */
export function leadersTake(hasTrumps: bool, me: u64, next: u64, mate: u64, last: u64, need: i32, left: i32): u64 {
  let count = 0
  let mattered: u64 = 0
  let nextRuffs = false
  let lastRuffs = false
  // Whoever holds nothing but trumps must ruff his partner's winners.
  let discards = 13
  let myDiscards = 13
  if (hasTrumps) {
    const mine = ranks(me, TRUMPS)
    const his = ranks(mate, TRUMPS)
    const theirs = ranks(next | last, TRUMPS)
    const rounds = max(size(ranks(next, TRUMPS)), size(ranks(last, TRUMPS)))
    const own = size(above(mine, theirs | his))
    if (own >= rounds) {
      // All their trumps fall under my own.
      count = max(size(mine), size(his))
      if (rounds > 0) mattered = inSuit(highest(mine, min(need, rounds)), TRUMPS)
    } else {
      nextRuffs = ranks(next, TRUMPS) !== 0
      lastRuffs = ranks(last, TRUMPS) !== 0
      const winners = above(mine | his, theirs)
      const longest = max(size(mine), size(his))
      count = min(size(winners), longest)
      // Each of their trumps can beat one of ours.
      const byLength = longest - size(theirs)
      if (byLength >= count && byLength > 0) count = byLength
      else if (count > 0) mattered = inSuit(highest(winners, min(need, count)), TRUMPS)
      else if (need === 1 && (mine | his) !== 0) {
        const guarded = (<u32>1) << top(mine | his)
        const isSure =
          (guarded & his) !== 0
            ? isBehind(guarded, his, ranks(next, TRUMPS), theirs)
            : size(mine) < left && isBehind(guarded, mine, ranks(last, TRUMPS), theirs)
        if (isSure) return inSuit(guarded, TRUMPS)
      }
    }
    if (count >= need) return mattered
    if (size(his) > own) discards = left - size(his)
    else if (his !== 0) mattered |= inSuit(highest(mine, size(his)), TRUMPS)
    myDiscards = left - size(mine)
  }

  // What my partner can go on with, once a suit leads over to him.
  let across = 0
  let acrossMattered: u64 = 0
  let isLinked = false
  for (let suit = 0; suit < 4; suit++) {
    if (hasTrumps && suit === TRUMPS) break
    const mine = ranks(me, suit)
    const his = ranks(mate, suit)
    if ((mine | his) === 0) continue
    const theirs = ranks(next | last, suit)
    const nextLength = size(ranks(next, suit))
    const lastLength = size(ranks(last, suit))
    const rounds = max(nextLength, lastLength)
    const unruffed = min(nextRuffs ? nextLength : 13, lastRuffs ? lastLength : 13)
    if (unruffed === 0 || discards === 0) continue
    const myLength = size(mine)
    const hisLength = size(his)

    let cashed = size(above(mine, theirs))
    if (cashed > 0) {
      // He must not have to overtake.
      const own = size(above(mine, theirs | his))
      if (own < hisLength) cashed = own
      let byRank = cashed
      if (cashed >= rounds && cashed >= hisLength) {
        byRank = max(rounds, hisLength)
        cashed = myLength
      }
      cashed = min(min(cashed, unruffed), discards)
      discards -= cashed
      myDiscards -= cashed
      byRank = min(min(byRank, cashed), need - count)
      if (byRank > 0) mattered |= inSuit(highest(mine, byRank), suit)
      count += cashed
      if (count >= need) return mattered
    }

    // He follows to my winners with his lowest, and I to his: I must not have to overtake either.
    const myRest = myLength - cashed
    let more = size(above(his, theirs))
    if (myRest > 0) {
      const own = size(above(his, theirs | (mine & ~above(mine, theirs))))
      if (own < myRest) more = own
    }
    more = min(more, hisLength - cashed)
    if (more <= 0) continue
    let byRank = more
    if (cashed + more >= rounds && more >= myRest) {
      more = hisLength - cashed
      // His cards need not beat theirs any more, but mine, as long as I follow.
      byRank = min(byRank, max(rounds - cashed, myRest))
    }
    more = min(more, unruffed - cashed)
    if (more <= 0) continue
    if (myRest > 0) isLinked = true
    across += more
    if (byRank > 0) acrossMattered |= inSuit(highest(his, byRank), suit)
  }
  return isLinked && count + min(across, min(discards, myDiscards)) >= need ? mattered | acrossMattered : NOT_SURE
}

/** Whether the side not on lead gets `need` of the `left` tricks whatever is led. */
export function othersTake(hasTrumps: bool, me: u64, next: u64, mate: u64, last: u64, need: i32, left: i32): u64 {
  const ours = ranks(me | mate, TRUMPS)
  if (!hasTrumps || ours === 0) return othersTakeOnLead(me, next, mate, last, need, left)
  const theirs = ranks(next | last, TRUMPS)
  if (theirs === 0) return NOT_SURE
  const length = max(size(ranks(next, TRUMPS)), size(ranks(last, TRUMPS)))
  if (length - size(ranks(me, TRUMPS)) - size(ranks(mate, TRUMPS)) >= need) return 0
  const winners = min(size(above(theirs, ours)), length)
  if (winners >= need) return inSuit(highest(theirs, need), TRUMPS)
  let card = unbeaten(ranks(next, TRUMPS), ours, need)
  if (card === 0) card = unbeaten(ranks(last, TRUMPS), ours, need)
  if (card !== 0) return inSuit(card, TRUMPS)
  if (winners !== 0 || need !== 1) return NOT_SURE
  const guarded = (<u32>1) << top(theirs)
  const isSure =
    (guarded & ranks(next, TRUMPS)) !== 0
      ? isBehind(guarded, ranks(next, TRUMPS), ranks(me, TRUMPS), ours)
      : isBehind(guarded, ranks(last, TRUMPS), ranks(mate, TRUMPS), ours)
  return isSure ? inSuit(guarded, TRUMPS) : NOT_SURE
}

/** Whether the only card that beats a guarded one lies with the player before its holder. */
function isBehind(card: u32, holder: u32, before: u32, others: u32): bool {
  const beaters = above(others, card)
  return size(holder) >= 2 && size(beaters) === 1 && (beaters & before) !== 0
}

/**
 * Nobody can ruff their winners: once we run out of the suits that we command, one of them comes in and cashes.
 * Until then each of them must be able to keep the best card of every suit that he guards.
 */
function othersTakeOnLead(me: u64, next: u64, mate: u64, last: u64, need: i32, left: i32): u64 {
  let spare = left
  for (let suit = 0; suit < 4; suit++) {
    if (ranks(me | mate, suit) > ranks(next | last, suit)) spare -= lengthOf(me, mate, suit)
  }
  if (spare < need) return NOT_SURE
  let nextGuards = 0
  let lastGuards = 0
  let nextCashes = 0
  let lastCashes = 0
  let mattered: u64 = 0
  for (let suit = 0; suit < 4; suit++) {
    const ours = ranks(me | mate, suit)
    const nexts = ranks(next, suit)
    const lasts = ranks(last, suit)
    if (ours > (nexts | lasts)) continue
    const byNext = size(above(nexts, ours | lasts))
    const byLast = size(above(lasts, ours | nexts))
    nextCashes += byNext
    lastCashes += byLast
    if (ours === 0) continue
    if (nexts > lasts) nextGuards++
    else lastGuards++
    mattered |= inSuit(highest(nexts | lasts, min(need, max(byNext, byLast))), suit)
  }
  if (max(nextGuards, lastGuards) > spare) return NOT_SURE
  const cashes = min(nextCashes === 0 ? 13 : nextCashes, lastCashes === 0 ? 13 : lastCashes)
  return min(cashes, spare) >= need ? mattered : NOT_SURE
}

/** How many rounds of a suit we can lead. */
function lengthOf(me: u64, mate: u64, suit: i32): i32 {
  return max(size(ranks(me, suit)), size(ranks(mate, suit)))
}

/** The holder's card that brings his sure tricks to `need` when each of his cards falls to one of the others' higher ones; 0 without. */
function unbeaten(holder: u32, others: u32, need: i32): u32 {
  if (size(holder) < need) return 0
  let free = 0
  let cards = holder | others
  while (cards !== 0) {
    const card = (<u32>1) << top(cards)
    cards ^= card
    if ((others & card) !== 0) free++
    else if (free > 0) free--
    else if (--need === 0) return card
  }
  return 0
}
