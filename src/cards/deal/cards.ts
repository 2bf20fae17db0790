/** Suits in the order of every dotted hand, ranks from high to low, seats clockwise. */
export const SUITS = 'shdc'
export const RANKS = 'akqjt98765432'
export const SEATS = 'NESW'

/** A card is its suit letter and its rank letter: "sa", "ht", "c2". */
export type CardCode = string

export const PACK: readonly CardCode[] = [...SUITS].flatMap(suit => [...RANKS].map(rank => suit + rank))

/** The seat 0 to 3 of a letter in either case or of a digit. */
export function readSeat(seat: string | number | undefined): number | undefined {
  const text = String(seat ?? '')
  const index = text.length === 1 ? 'NESWnesw0123'.indexOf(text) : -1
  return index < 0 ? undefined : index % 4
}

/** The same, and North for what names no seat. */
export const makeplno = (seat: string | number | undefined): number => readSeat(seat) ?? 0

export const seatLetter = (seat: number): string => SEATS.charAt(seat & 3)

/** The ranks from high to low. */
export function sortSuit(ranks: string): string {
  return [...ranks].sort((a, b) => RANKS.indexOf(a) - RANKS.indexOf(b)).join('')
}

/** As solvers write it: "sa" becomes "AS". */
export const rankFirst = (card: CardCode): string => `${card.charAt(1)}${card.charAt(0)}`.toUpperCase()

/** Whether card `b` beats card `a`, played before it. */
export function beats(b: CardCode, a: CardCode, trump: string | undefined): boolean {
  if (b.charAt(0) !== a.charAt(0)) return b.charAt(0) === trump
  return RANKS.indexOf(b.charAt(1)) < RANKS.indexOf(a.charAt(1))
}

/** The codes in a text such as "sah2": whatever is no card is passed over. */
export function cardCodes(run: string): CardCode[] {
  return run.toLowerCase().match(/[shdc][akqjt98765432]/g) ?? []
}

/**
 * Reads a hand as dotted suits ("akq.jt9..2") or as runs ("sakqhjt9c2"). A dot goes on to the next suit, a suit letter
 * to that suit; the ten may be written "10", and "-" stands for an empty suit. `unread` holds what is no card.
 */
export function readHand(text: string, order = SUITS, firstSuit = 0): { cards: CardCode[]; unread: string } {
  const cards: CardCode[] = []
  let unread = ''
  let suit = firstSuit
  for (const character of text.toLowerCase().replace(/10|1|0/g, 't')) {
    if (character === '.') suit++
    else if (order.includes(character)) suit = order.indexOf(character)
    else if (RANKS.includes(character) && order[suit]) cards.push(`${order[suit]}${character}`)
    else if (!'-_, '.includes(character)) unread += character
  }
  return { cards, unread }
}

/** The cards of a hand text, dotted or in runs, as codes one after another: "ak..2" gives "saskd2". */
export const cardWideFormat = (hand: string): string => readHand(hand).cards.join('')

/** Who is vulnerable on a board by its number: 0 nobody, 1 North-South, 2 East-West, 3 all, in a cycle of 16 boards. */
export function boardVulnerability(boardno: number): number {
  const board = boardno - 1
  return board >= 0 ? ((board % 4) + (Math.floor(board / 4) % 4)) % 4 : 0
}

/** What the numbers of `boardVulnerability` mean: as a word, and as the seats that are vulnerable. */
export const VULNERABLE_NAMES: readonly string[] = ['None', 'NS', 'EW', 'All']
export const VULNERABLE_SEATS: readonly string[] = ['', '02', '13', '0123']
