/**
 * Rectangle arithmetic in whatever coordinates the caller uses, with y growing downwards. New
 * rectangles come from `rectAt`, which derives the right and bottom edges so that they agree with
 * the size. Nothing here changes its input, so rectangles can be shared between measures and
 * plans.
 */
export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  left: number
  top: number
  right: number
  bottom: number
}

export const rectAt = (left: number, top: number, width: number, height: number): Rect => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
})

export const around = (x: number, y: number, width: number, height = width): Rect =>
  rectAt(x - width / 2, y - height / 2, width, height)

export const moved = (rect: Rect, x: number, y: number): Rect =>
  rectAt(rect.left + x, rect.top + y, rect.width, rect.height)

export const middleX = (rect: Rect): number => rect.left + rect.width / 2
export const middleY = (rect: Rect): number => rect.top + rect.height / 2
export const hasSize = (rect: Rect): boolean => rect.width > 0 && rect.height > 0

/**
 * Negative when there is a gap: an `a` that ends at 100 and a `b` that starts at 110 give -10.
 */
export const overlapX = (a: Rect, b: Rect): number => Math.min(a.right, b.right) - Math.max(a.left, b.left)
export const overlapY = (a: Rect, b: Rect): number => Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)

/** The least way that one of the two must move to be clear of the other; 0 or less when it is. */
export const overlap = (a: Rect, b: Rect): number => Math.min(overlapX(a, b), overlapY(a, b))

export function union(rects: readonly Rect[]): Rect | undefined {
  // Without this the minimum and maximum of nothing would give infinite edges.
  if (rects.length === 0) return undefined
  const left = Math.min(...rects.map(rect => rect.left))
  const top = Math.min(...rects.map(rect => rect.top))
  const right = Math.max(...rects.map(rect => rect.right))
  return rectAt(left, top, right - left, Math.max(...rects.map(rect => rect.bottom)) - top)
}

/** What a clip path "inset(0px 30px 0px 0px round 5px)" leaves of the rectangle. */
export function clipped(rect: Rect, clipPath: string): Rect {
  // The radii after `round` are cut off before the split, or they would be read as further insets.
  const insets = /^inset\((.+?)(?:round.*)?\)$/.exec(clipPath)?.[1]?.trim().split(/\s+/).map(Number.parseFloat)
  // Other clip paths, such as `none`, leave the rectangle as it is.
  if (!insets || insets.some(Number.isNaN)) return rect
  // Missing values follow the CSS shorthand: `inset(5px 10px)` means 5 for top and bottom, 10 for
  // right and left.
  const [top = 0, right = top, bottom = top, left = right] = insets
  return rectAt(rect.left + left, rect.top + top, rect.width - left - right, rect.height - top - bottom)
}
