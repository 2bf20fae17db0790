import { highest, inSuit, ranks, size, top } from './cards'

// Who holds the cards left in a suit, highest first, two bits a card from the top of 32.
// A pattern is the same for the cards that mattered, closed by a single 1: the rest may lie anywhere.

const OWNERS = memory.data(4 * 8192 * 4)

/** Works out the owners for every set of cards that can be left of a deal. */
export function writeOwners(second: u64, third: u64, fourth: u64): void {
  for (let suit = 0; suit < 4; suit++) {
    const table = OWNERS + ((<usize>suit) << 15)
    for (let left: u32 = 1; left < 8192; left++) {
      const card = (<u32>1) << top(left)
      const owner: u32 =
        ranks(second, suit) & card ? 1 : ranks(third, suit) & card ? 2 : ranks(fourth, suit) & card ? 3 : 0
      store<u32>(table + ((<usize>left) << 2), (owner << 30) | (load<u32>(table + ((<usize>(left ^ card)) << 2)) >> 2))
    }
  }
}

export function owners(left: u64, suit: i32): u32 {
  return load<u32>(OWNERS + ((<usize>suit) << 15) + ((<usize>ranks(left, suit)) << 2))
}

/** The pattern of a suit that names every card from the lowest one that mattered up. */
export function patternOf(left: u64, mattered: u64, suit: i32): u32 {
  const cards = ranks(mattered, suit)
  if (cards === 0) return 0x80000000
  const lowest = cards & (0 - cards)
  const end = <u32>0x80000000 >> (2 * size(ranks(left, suit) & ~(lowest - 1)))
  return (owners(left, suit) & ~((end << 1) - 1)) | end
}

/** The lowest card that a pattern names among those left. */
export function lowestNamed(pattern: u32, left: u64, suit: i32): u64 {
  const count = (31 - <i32>ctz(pattern)) >> 1
  return count === 0 ? 0 : inSuit(highest(ranks(left, suit), count), suit)
}
