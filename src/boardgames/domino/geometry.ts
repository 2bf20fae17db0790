import { type Rect, rectAt, type Size } from '../../cards/layout/rects'

/** The short side of a bone as it is drawn, before scaling. */
export const BASE_SIZE = 48

export type Direction = 'r' | 'd' | 'l' | 'u'
export const CLOCKWISE = { r: 'd', d: 'l', l: 'u', u: 'r' } as const

/** The top left corner of the next bone, and the way in which it lies. */
export interface Cursor {
  x: number
  y: number
  direction: Direction
}

/** Where a bone lies; with an index beyond the tail's bones, where the next one would. */
export interface Placed {
  tail: number
  index: number
  box: Rect
  orientation: Direction
}

export interface ChainPlaces {
  size: number
  placed: readonly Placed[]
  centre: { x: number; y: number }
}

export const isLevel = (direction: Direction): boolean => direction === 'r' || direction === 'l'

export const boxAlong = ({ x, y, direction }: Cursor, size: number): Rect =>
  isLevel(direction) ? rectAt(x, y, 2 * size, size) : rectAt(x, y, size, 2 * size)

/** A double lies across a level tail. */
export const boxAcross = ({ x, y, direction }: Cursor, size: number): Rect =>
  rectAt(direction === 'l' ? x + size : x, y - size / 2, size, 2 * size)

export const grown = ({ left, top, width, height }: Rect, by: number): Rect =>
  rectAt(left - by, top - by, width + 2 * by, height + 2 * by)

/** A bar that comes or goes does not make it another panel. */
export const isSimilar = (one: Size | undefined, another: Size): boolean =>
  one?.width === another.width && Math.abs(one.height - another.height) <= 100
