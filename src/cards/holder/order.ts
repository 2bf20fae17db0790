import { type CardValue, PIPS, SUIT_INDEX } from '../deck/code'

type Valued = Pick<CardValue, 'suit' | 'range'>
export type Comparator = (a: Valued, b: Valued) => number

/** For each suit index its place in the display. */
export type SuitOrder = readonly number[]

export const PIP_ORDER: SuitOrder = [...PIPS].map((_, place) => place)

/** Colours alternate except at bridge, where suits stand by rank. A trump goes to the front. */
export function makeSuitSort(trump: string | undefined, isBridge: boolean): SuitOrder {
  const cycle = isBridge ? 'shdc' : 'hcds'
  const turn = trump ? Math.max(0, cycle.indexOf(trump)) : 0
  return [...SUIT_INDEX].map(suit => (cycle.indexOf(suit) - turn + 4) % 4)
}

export const cmprange: Comparator = (a, b) => b.range - a.range

export const cmpsuit =
  (order: SuitOrder): Comparator =>
  (a, b) =>
    (order[a.suit] ?? 0) - (order[b.suit] ?? 0) || cmprange(a, b)

/** The rank that is held most often comes first. */
export function cmppoker(cards: readonly Valued[]): Comparator {
  const held = ({ range }: Valued) => cards.filter(card => card.range === range).length
  return (a, b) => held(b) - held(a) || cmprange(a, b)
}

const CYCLES: Readonly<Record<string, readonly string[]>> = {
  'range!sort': ['suit', 'range'],
  'range!poker!sort': ['suit', 'range', 'poker'],
}

/** The sort type after a request: a cycle goes one step on, any other word is the new type. */
export function nextSortType(current: string, mode: string): string {
  const cycle = CYCLES[mode]
  return cycle ? (cycle[cycle.indexOf(current) + 1] ?? 'suit') : mode
}

export interface HandShape {
  n: number
  countSuits: number
  maxInSuit: number
}

export function shapeOf(cards: readonly Valued[]): HandShape {
  const lengths = new Map<number, number>()
  for (const { suit } of cards) lengths.set(suit, (lengths.get(suit) ?? 0) + 1)
  return { n: cards.length, countSuits: lengths.size, maxInSuit: Math.max(0, ...lengths.values()) }
}
