import { type CardCode, readHand, SUITS } from '../cards/deal/cards'

/** "5", "=5", "5+", "2-4" or "-3". */
export type Range = string | number

type Side = 'n' | 'e' | 's' | 'w'
type SuitLetter = 's' | 'h' | 'd' | 'c'

/** What deals must be like, as the conditions dialog writes it down. Seats and suits are lower-case letters. */
export type Distribution = {
  /** The known cards of a hand: "akq.jt9..2". Thirteen of them are not tested. */
  readonly [side in Side]?: string
} & { readonly [hcp in `${Side}.hcp`]?: Range } & { readonly [length in `${Side}.${SuitLetter}`]?: Range } & {
  /** "bal" asks for a balanced hand, "unbal" for any other. */
  readonly [shape in `${Side}.distribution`]?: string
} & { readonly [keyCards in `${Side}.${SuitLetter}_aces`]?: Range } & {
  /** Aces, and the king and queen of `slamtrump`, that North and South hold together. */
  readonly aces?: Range
  /** When set, North or South controls every suit. */
  readonly controls?: unknown
  readonly slamtrump?: string
  /** "5sN,4nS": level, strain and declarer; X or XX after them is how the results show a contract first. */
  readonly contract?: string
  /** The anchor hand: when it leads, every lead is scored. */
  readonly known?: number
  /** "ns", "ew" or "all". */
  readonly vul?: string
  readonly dealer?: string
}

export const SIDES = ['n', 'e', 's', 'w'] as const
const POINTS = new Map(Object.entries({ a: 4, k: 3, q: 2, j: 1 }))

/** The lower and the upper bound. A lower bound of 0 and whatever is no number bind nothing. */
export function getMinMax(range: Range | undefined): [number, number] {
  const text = String(range ?? '').trim()
  const [, lower = '', sign = '', upper = ''] = /^=?([^-+]*)([-+]?)(.*)$/s.exec(text) ?? []
  const least = readBound(lower)
  const most = sign ? readBound(upper) : least
  return [least || Number.NEGATIVE_INFINITY, most ?? Number.POSITIVE_INFINITY]
}

const readBound = (text: string): number | undefined =>
  text.trim() === '' || Number.isNaN(Number(text)) ? undefined : Number(text)

const isWithin = (value: number, range: Range | undefined): boolean => {
  if (range === undefined || range === '') return true
  const [least, most] = getMinMax(range)
  return value >= least && value <= most
}

/** Whether a hand is what its seat asks for. `keySuit` is the trump suit of a slam whose key cards count. */
export function checkHand(seat: number, cards: readonly CardCode[], rules: Distribution, keySuit = ''): boolean {
  const side = SIDES[seat]!
  const points = () => cards.reduce((sum, card) => sum + (POINTS.get(card.charAt(1)) ?? 0), 0)
  if (rules[`${side}.hcp`] !== undefined && !isWithin(points(), rules[`${side}.hcp`])) return false
  for (const suit of SUITS as Iterable<SuitLetter>) {
    const range = rules[`${side}.${suit}`]
    if (range !== undefined && !isWithin(countSuit(cards, suit), range)) return false
  }
  const shape = rules[`${side}.distribution`]
  if ((shape === 'bal' || shape === 'unbal') && checkBalanced(cards) !== (shape === 'bal')) return false
  return !keySuit || isWithin(countKeyCards(cards, keySuit), rules[`${side}.${keySuit as SuitLetter}_aces`])
}

const countSuit = (cards: readonly CardCode[], suit: string): number =>
  cards.reduce((count, card) => (card.charAt(0) === suit ? count + 1 : count), 0)

/** Four aces, and the king and queen of the trump suit. */
const countKeyCards = (cards: readonly CardCode[], trump: string): number =>
  cards.filter(card => card.charAt(1) === 'a' || card === `${trump}k` || card === `${trump}q`).length

/** 4-3-3-3, 4-4-3-2, and 5-3-3-2 with a five-card minor. */
export function checkBalanced(cards: readonly CardCode[]): boolean {
  const [spades = 0, hearts = 0, diamonds = 0, clubs = 0] = [...SUITS].map(suit => countSuit(cards, suit))
  const lengths = [spades, hearts, diamonds, clubs]
  const isEven = Math.min(...lengths) >= 2 && lengths.filter(length => length === 2).length <= 1
  return isEven && Math.max(spades, hearts) <= 4 && Math.max(diamonds, clubs) <= 5
}

/** Whether North and South together hold what a slam needs. */
export function checkSlamOptions(hands: readonly (readonly CardCode[])[] | undefined, rules: Distribution): boolean {
  const [north, , south] = hands ?? []
  if (!north || !south) return true
  if (!isWithin(countKeyCards([...north, ...south], rules.slamtrump ?? ''), rules.aces)) return false
  return !rules.controls || [...SUITS].every(suit => controls(north, suit) || controls(south, suit))
}

const controls = (cards: readonly CardCode[], suit: string): boolean =>
  countSuit(cards, suit) <= 1 || cards.includes(`${suit}a`) || cards.includes(`${suit}k`)

/** The cards of "akq.jt9..2" as codes: "sa", "sk" … */
export const pbn2cards = (hand: string | undefined): CardCode[] => readHand(hand ?? '').cards

/** The cards as a hand text, the ranks of a suit in the order given. */
export function getPBN(cards: readonly CardCode[]): string {
  const ranksOf = (suit: string) =>
    cards.reduce((ranks, card) => (card.charAt(0) === suit ? ranks + card.charAt(1) : ranks), '')
  return [...SUITS].map(ranksOf).join('.')
}
