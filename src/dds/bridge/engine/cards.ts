// Cards as bits: four suits of 16 bits, the two in the lowest bit of each and the ace in the thirteenth.
// Trumps, where there are any, are the last suit. A card's number is its bit.

export const TRUMPS: i32 = 3

export function suitOf(card: i32): i32 {
  return card >> 4
}

export function rankOf(card: i32): i32 {
  return card & 15
}

export function bit(card: i32): u64 {
  return (<u64>1) << (<u64>card)
}

/** The ranks that some cards hold of a suit. */
export function ranks(cards: u64, suit: i32): u32 {
  return <u32>(cards >> ((<u64>suit) << 4)) & 0x1fff
}

export function inSuit(ranks: u32, suit: i32): u64 {
  return (<u64>ranks) << ((<u64>suit) << 4)
}

export function size(ranks: u32): i32 {
  return <i32>popcnt(ranks)
}

/** The highest rank; -1 of none. */
export function top(ranks: u32): i32 {
  return 31 - <i32>clz(ranks)
}

/** Everything up to the highest of some ranks. */
export function upTo(ranks: u32): u32 {
  return <u32>(((<u64>1) << (32 - clz(ranks))) - 1)
}

/** Those of some ranks that beat all the others. */
export function above(ranks: u32, others: u32): u32 {
  return ranks & ~upTo(others)
}

/** The rank that `count - 1` others of them beat. */
export function highest(ranks: u32, count: i32): u32 {
  while (--count > 0) ranks ^= (<u32>1) << top(ranks)
  return (<u32>1) << top(ranks)
}
