import { bit, suitOf, TRUMPS } from './cards'
import { forgetAll } from './known'
import { writeOwners } from './owners'
import { follow, lead, lengthsOf, nextTrick, setTrumps, YES } from './search'

export { WEIGHTS as weights } from './order'
export { tried } from './search'

const HANDS = memory.data(32)
const DEALT = memory.data(32)
let hasTrumps = false

/** Takes up a position: the hands by seat, trumps in the last suit. */
export function deal(first: u64, second: u64, third: u64, fourth: u64, isTrumpGame: bool): void {
  putHands(HANDS, first, second, third, fourth)
  // Later in the same deal all that was found out still holds.
  if (isTrumpGame === hasTrumps && isDealt(0, first) && isDealt(8, second) && isDealt(16, third) && isDealt(24, fourth))
    return
  putHands(DEALT, first, second, third, fourth)
  hasTrumps = isTrumpGame
  setTrumps(isTrumpGame)
  writeOwners(second, third, fourth)
  forgetAll()
}

function putHands(at: usize, first: u64, second: u64, third: u64, fourth: u64): void {
  store<u64>(at, first)
  store<u64>(at, second, 8)
  store<u64>(at, third, 16)
  store<u64>(at, fourth, 24)
}

function isDealt(offset: usize, hand: u64): bool {
  return (hand & ~load<u64>(DEALT + offset)) === 0
}

/**
 * Whether the side that leads to the first trick takes `need` tricks when it begins with these cards:
 * up to four, eight bits each, the card led lowest.
 */
export function takes(leader: i32, cards: u32, count: i32, need: i32): bool {
  let a = hand(leader)
  let b = hand(leader + 1)
  let c = hand(leader + 2)
  let d = hand(leader + 3)
  const left = <i32>popcnt(a)
  let best = -1
  let winner = 0
  let isContested = false
  for (let i = 0; i < count; i++) {
    const card = <i32>((cards >> (i << 3)) & 63)
    const isSameSuit = best >= 0 && suitOf(card) === suitOf(best)
    const wins = best < 0 || (isSameSuit ? card > best : hasTrumps && suitOf(card) === TRUMPS)
    isContested = isSameSuit || (isContested && !wins)
    if (wins) {
      best = card
      winner = i
    }
    const rest = a ^ bit(card)
    a = b
    b = c
    c = d
    d = rest
  }
  const seat = (leader + count) & 3
  const lengths = lengthsBySeat(a, b, c, d, seat)
  const led = suitOf(<i32>(cards & 63))
  let answer: u64
  if (count === 0) answer = lead(a, b, c, d, lengths, seat, need)
  else if (count < 4) answer = follow(count, a, b, c, d, lengths, seat, best, winner, led, isContested, need, left)
  else answer = nextTrick(a, b, c, d, lengths, seat, winner, need, left)
  return (answer & YES) !== 0
}

function hand(seat: i32): u64 {
  return load<u64>(HANDS + ((<usize>(seat & 3)) << 3))
}

function lengthsBySeat(a: u64, b: u64, c: u64, d: u64, seat: i32): u64 {
  if (seat === 0) return lengthsOf(a, b, c, d)
  if (seat === 1) return lengthsOf(d, a, b, c)
  if (seat === 2) return lengthsOf(c, d, a, b)
  return lengthsOf(b, c, d, a)
}
