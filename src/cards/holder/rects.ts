import { type Rect, rectAt } from '../layout/rects'

/** A rectangle as style sheets write it. */
export type Box = Omit<Rect, 'right' | 'bottom'>

export const withEdges = ({ left, top, width, height }: Box): Rect => rectAt(left, top, width, height)

export const isSameRect = (a: Box, b: Box, tolerance = 0): boolean =>
  (['left', 'top', 'width', 'height'] as const).every(key => Math.abs(a[key] - b[key]) <= tolerance)

/** The rectangle laid onto a target: against the edge of the table at which the target stands, else centred. */
export function movedOnto({ width, height }: Box, target: Box, position: string | undefined): Box {
  const share = (start: string, end: string) => (position === start ? 0 : position === end ? 1 : 0.5)
  return {
    left: target.left + (target.width - width) * share('left', 'right'),
    top: target.top + (target.height - height) * share('top', 'bottom'),
    width,
    height,
  }
}
