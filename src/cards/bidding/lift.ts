import type { Rect } from '../layout/rects'

const AIR = 4

/**
 * How far the box rises to free the user's hand, without reaching the table's top or a hand above it. Where a keyboard
 * leaves too little room it sinks onto the hand.
 */
export function liftOf(box: Rect, hand: Rect, areaTop: number, otherHands: readonly Rect[]): number {
  if (box.height === 0 || hand.height === 0) return 0
  const above = otherHands.filter(({ height, bottom }) => height > 0 && bottom <= box.top)
  const ceiling = Math.max(areaTop, ...above.map(({ bottom }) => bottom))
  const lift = Math.min(Math.ceil(box.bottom + AIR - hand.top), Math.floor(box.top - ceiling - AIR))
  return Math.max(Math.min(0, Math.floor(box.top - areaTop)), lift)
}
