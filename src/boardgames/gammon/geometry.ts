import { sum } from '../../base/numbers'
import type { Colour } from './position'

/** How one colour runs around the board. */
export interface Course {
  /** Along the cell numbers, or against them. */
  readonly direction: 1 | -1
  /** The first of the six home cells. */
  readonly home: number
  /** Where all checkers stand at first; only where both sides run the same way. */
  readonly head?: number
  readonly bar: number
  readonly off: number
  /** The points from which the ways in from the bar and out to the tray are counted. */
  readonly barPoint: number
  readonly offPoint: number
}

const SHORT: readonly [Course, Course] = [
  { direction: 1, home: 6, bar: 24, off: 26, barPoint: 11, offPoint: 12 },
  { direction: -1, home: 12, bar: 25, off: 27, barPoint: 12, offPoint: 11 },
]
const LONG: readonly [Course, Course] = [
  { direction: 1, home: 18, head: 0, bar: 24, off: 26, barPoint: 11, offPoint: 24 },
  { direction: 1, home: 6, head: 12, bar: 25, off: 27, barPoint: 12, offPoint: 12 },
]

export const courseOf = (isShort: boolean, colour: Colour): Course => (isShort ? SHORT : LONG)[colour]

export const isHome = ({ home }: Course, cell: number): boolean => cell >= home && cell < home + 6

/** Pips from one cell to another. */
export function distance(course: Course, from: number, to: number): number {
  const { direction, bar, off, barPoint, offPoint } = course
  if (from === bar && to === off) return 25
  const start = from === bar ? barPoint : from
  const end = to === off ? offPoint : to
  const pips = (direction * (end - start) + 48) % 24
  return pips === 0 && to === off ? 24 : pips
}

/** How many pips a colour still has to go. */
export function pipsOf(isShort: boolean, cells: readonly (readonly Colour[])[], colour: Colour): number {
  const course = courseOf(isShort, colour)
  const ways = cells.map((stack, cell) =>
    cell === course.off ? 0 : stack.filter(own => own === colour).length * distance(course, cell, course.off),
  )
  return sum(ways)
}

/** Where a die takes a checker: never beyond the off tray. */
export function target(course: Course, from: number, die: number): number {
  const { direction, bar, off, barPoint } = course
  if (from === off || distance(course, from, off) <= die) return off
  return ((from === bar ? barPoint : from) + 24 + die * direction) % 24
}
