import type { CardCode } from '../../cards/deal/cards'

/** A seat's hand, or the cards that are in no hand. */
export type Area = number | 'spare'

export interface CardShift {
  card: CardCode
  from: Area
  to: Area
}

/** A click on an area makes the marked cards of one other area and its own change places; else nothing moves. */
export function swapMarked(marked: ReadonlyMap<CardCode, Area>, clicked: Area): CardShift[] {
  const [other, ...more] = new Set([...marked.values()].filter(area => area !== clicked))
  if (other === undefined || more.length > 0) return []
  return [...marked].map(([card, from]) => ({ card, from, to: from === clicked ? other : clicked }))
}
