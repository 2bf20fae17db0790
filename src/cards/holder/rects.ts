import { rectAt } from '../layout/rects'

export interface Rect {
  left: number
  top: number
  width: number
  height: number
}

export interface Edges extends Rect {
  right: number
  bottom: number
}

export const withEdges = ({ left, top, width, height }: Rect): Edges => rectAt(left, top, width, height)

export const isSameRect = (a: Rect, b: Rect, tolerance = 0): boolean =>
  (['left', 'top', 'width', 'height'] as const).every(key => Math.abs(a[key] - b[key]) <= tolerance)

/** The rectangle laid onto a target: against the edge of the table at which the target stands, else centred. */
export function movedOnto({ width, height }: Rect, target: Rect, position: string | undefined): Rect {
  const share = (start: string, end: string) => (position === start ? 0 : position === end ? 1 : 0.5)
  return {
    left: target.left + (target.width - width) * share('left', 'right'),
    top: target.top + (target.height - height) * share('top', 'bottom'),
    width,
    height,
  }
}
