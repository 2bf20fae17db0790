import { type Colour, isTray, POINT_COUNT } from './position'

/** Slots 0 to 12 are the top row, 13 to 25 the bottom row; by cell, with white at the bottom. */
const SHORT = [13, 14, 15, 16, 17, 18, 20, 21, 22, 23, 24, 25, 12, 11, 10, 9, 8, 7, 5, 4, 3, 2, 1, 0, 6, 19]
const LONG = [12, 11, 10, 9, 8, 7, 5, 4, 3, 2, 1, 0, 13, 14, 15, 16, 17, 18, 20, 21, 22, 23, 24, 25, 6, 19]
const COLUMNS = 13

export interface Place {
  /** 6 is the bar; the trays stand in -1 and 13. */
  columnpos: number
  up: boolean
  /** The point's number as the bottom player counts. */
  notation?: number
}

export function placeOf(cell: number, isShort: boolean, bottom: Colour): Place {
  if (isTray(cell)) {
    const isBottoms = cell % 2 === bottom
    return { columnpos: (isShort ? bottom === 0 : isBottoms) ? COLUMNS : -1, up: !isBottoms }
  }
  const white = (isShort ? SHORT : LONG)[cell]!
  const slot = bottom ? 25 - white : white
  const place = { columnpos: slot % COLUMNS, up: slot < COLUMNS }
  if (cell >= POINT_COUNT) return place
  const number = isShort ? (bottom ? cell - 11 : 12 - cell) : bottom ? 12 - cell : 24 - cell
  return { ...place, notation: (number + POINT_COUNT) % POINT_COUNT || POINT_COUNT }
}
