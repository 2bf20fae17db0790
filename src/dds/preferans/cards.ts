// A set of cards is one 32-bit word: 8 bits a suit, the seven lowest and the ace highest.

export const RANKS = '789TJQKA'
/** The suit of each byte, from the lowest. */
export const BYTESUIT = 'HDCS'
export const TRUMP_BYTE = 3
/** The byte that a search reads as trumps, whatever suit they are. */
export const TRUMP_SUIT = 0xff000000 | 0

/** What a strain changes in a search: the trumps, none in no trump and misère, and who wants the tricks. */
export interface Rules {
  readonly trumps: number
  readonly misere: boolean
}

export const cardAt = (byte: number, rank: number): number => 1 << (byte * 8 + rank)
export const byteOf = (card: number): number => (31 - Math.clz32(card)) >> 3
export const rankOf = (card: number): string => RANKS.charAt((31 - Math.clz32(card)) & 7)

/** All cards of the card's suit. */
export const suitOf = (card: number): number => {
  if (card & 0xffff) return card & 0xff ? 0xff : 0xff00
  return card & 0xff0000 ? 0xff0000 : TRUMP_SUIT
}

export const highest = (cards: number): number => 1 << (31 - Math.clz32(cards))
export const lowest = (cards: number): number => cards & -cards
/** All that stands above a card, the higher suits included. */
export const above = (card: number): number => ~((card << 1) - 1)

export const countCards = (cards: number): number => {
  const pairs = cards - ((cards >>> 1) & 0x55555555)
  const fours = (pairs & 0x33333333) + ((pairs >>> 2) & 0x33333333)
  return Math.imul((fours + (fours >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24
}

/** Follow suit, else trump, else any card. */
export const legalCards = (hand: number, led: number, trumps: number): number =>
  hand & suitOf(led) || hand & trumps || hand

/** Exchanges a suit's byte with the trumps' byte; done twice, it is undone. */
export function exchangeTrumps(cards: number, byte: number): number {
  const shift = byte * 8
  const difference = ((cards >>> 24) ^ (cards >>> shift)) & 0xff
  return cards ^ (difference << 24) ^ (difference << shift)
}

/** By a suit's cards in play (times 256) and one hand's: the highest card of each touching run. */
const RUN_TOPS = new Uint8Array(65_536)
/** By the same index: a number of base 3 with a 1 for each card of the hand, the lowest card in play first. */
const PLACES = new Uint16Array(65_536)
/** By a suit's cards in play: where the numbers of suits with so many cards begin. */
const FIRST_OF_LENGTH = new Uint16Array(256)

for (let inPlay = 0; inPlay < 256; inPlay++) {
  FIRST_OF_LENGTH[inPlay] = (3 ** countCards(inPlay) - 1) / 2
  for (let hand = inPlay; hand; hand = (hand - 1) & inPlay) {
    let runTops = 0
    let places = 0
    let isInRun = false
    for (let card = 128; card; card >>= 1) {
      if (!(card & inPlay)) continue
      const isHeld = (card & hand) !== 0
      if (isHeld && !isInRun) runTops |= card
      places = places * 3 + (isHeld ? 1 : 0)
      isInRun = isHeld
    }
    RUN_TOPS[(inPlay << 8) | hand] = runTops
    PLACES[(inPlay << 8) | hand] = places
  }
}

/**
 * The highest of each run of cards that are worth the same. Cards that are out of play separate nothing;
 * a card of another hand does, also when it lies on the table.
 */
export const withoutEquals = (cards: number, inPlay: number): number =>
  RUN_TOPS[((inPlay & 0xff) << 8) | (cards & 0xff)]! |
  (RUN_TOPS[(inPlay & 0xff00) | ((cards >>> 8) & 0xff)]! << 8) |
  (RUN_TOPS[((inPlay >>> 8) & 0xff00) | ((cards >>> 16) & 0xff)]! << 16) |
  (RUN_TOPS[((inPlay >>> 16) & 0xff00) | (cards >>> 24)]! << 24)

/** A number below 2^14 for who holds which of a suit's cards in play, where ranks count only by their order. */
export const suitPattern = (byte: number, inPlay: number, second: number, third: number): number => {
  const shift = byte * 8
  const suit = (inPlay >>> shift) & 0xff
  const index = suit << 8
  return (
    FIRST_OF_LENGTH[suit]! +
    PLACES[index | ((second >>> shift) & 0xff)]! +
    PLACES[index | ((third >>> shift) & 0xff)]! * 2
  )
}
