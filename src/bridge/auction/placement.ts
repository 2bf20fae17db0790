import { clamp } from '../../base/numbers'
import { middleX, middleY, type Rect, type Size } from '../../cards/layout/rects'

/** The top left corner of the unscaled element, and a scale about its centre. */
export interface Transform {
  x: number
  y: number
  scale: number
}

export type Side = 'left' | 'right' | 'topright'

/** Where the auction may go; all rectangles are in the viewport. */
export interface Room {
  panel: Rect
  /** The free middle between the hands. */
  inner?: Size | undefined
  /** Where the cards of the top hand end. */
  topHandBottom?: number | undefined
  /** The hidden auction shrinks into it. */
  contract?: Rect | undefined
  /** During the play. */
  side?: Side | undefined
  /** The name plate of the seat on that side. */
  plate?: Rect | undefined
  /** The auction stays above it. */
  anchor?: Rect | undefined
}

const LEAST_SCALE = 0.3
const SIDE_SHARE = 0.3
/** Beside a plate it may reach this far towards the trick, and shrink this much. */
const PLATE_SHARE = 0.35
const PLATE_SCALE = 0.7
const AIR = 4
const GAP = 5

export function targetOf(size: Size, { panel, inner, topHandBottom, contract, side, plate, anchor }: Room): Transform {
  const { width, height } = size
  const centredAt = (x: number, y: number, scale: number) => ({ x: x - width / 2, y: y - height / 2, scale })
  const fitting = (box: Size) => Math.min(box.width / width, box.height / height)
  if (contract) return centredAt(middleX(contract), middleY(contract), fitting(contract))
  if (side) {
    const atEdge = Math.min(1, (SIDE_SHARE * panel.width) / width)
    const isPlateInWay =
      plate && side !== 'topright' && Math.abs(middleY(plate) - middleY(panel)) < (plate.height + height * atEdge) / 2
    const taken = isPlateInWay ? AIR + (side === 'left' ? plate.right - panel.left : panel.right - plate.left) : 0
    const beside = Math.min(atEdge, (PLATE_SHARE * panel.width - taken) / width)
    const above = plate ? Math.min(atEdge, (plate.top - GAP - panel.top - AIR) / height) : 0
    const isAbove = isPlateInWay && beside < PLATE_SCALE * atEdge && above > beside
    const scale = Math.max(LEAST_SCALE, isAbove ? above : beside)
    const reach = (isAbove ? 0 : taken) + (width * scale) / 2
    const x = side === 'left' ? panel.left + reach : panel.right - reach
    if (side === 'topright') return centredAt(x, panel.top + (height * scale) / 2, scale)
    return centredAt(x, isAbove ? plate.top - GAP - (height * scale) / 2 : middleY(panel), scale)
  }
  if (anchor && middleY(panel) + height / 2 >= anchor.top) {
    const ceiling = Math.max(panel.top, topHandBottom ?? panel.top) + AIR
    const scale = clamp((anchor.top - GAP - ceiling) / height, LEAST_SCALE, 1)
    return centredAt(middleX(anchor), anchor.top - GAP - (height * scale) / 2, scale)
  }
  const scale = inner && inner.width > 0 && inner.height > 0 ? Math.min(1, 0.8 * fitting(inner)) : 1
  return centredAt(middleX(panel), middleY(panel), scale)
}

/** The side without an open hand; the one of `kept` as long as it stays free. */
export function freeSide(open: Partial<Record<'left' | 'right' | 'top', number>>, kept?: Side): Side | undefined {
  const sides = (['left', 'right'] as const).filter(side => open[side] === undefined)
  return sides.find(side => side === kept) ?? sides[0] ?? (open.top === undefined ? 'topright' : undefined)
}

export const isAlmostSame = (a: Transform, b: Transform): boolean =>
  (['x', 'y', 'scale'] as const).every(name => Math.abs(a[name] - b[name]) <= 0.05 * Math.abs(a[name]))
