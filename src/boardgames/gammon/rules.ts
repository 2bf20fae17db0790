import { type Course, distance, isHome, target } from './geometry'
import { type Colour, other, POINT_COUNT, type Stack } from './position'

/** What the rules look at, in the midst of a turn. */
export interface TurnState {
  /** Backgammon and its kin, where the sides run against each other; else narde. */
  readonly sbg: boolean
  readonly crazy: boolean
  readonly cells: readonly Stack[]
  /** The colour to move. */
  readonly wn: Colour
  readonly dice: readonly number[]
  readonly fromhead: number
  readonly restrict: readonly number[]
}

export const owner = (stack: Stack | undefined): Colour | undefined => stack?.at(-1)

/** Whether a checker may go from one cell to another with this die, the rest of the turn aside. */
export function canStep(turn: TurnState, course: Course, from: number, to: number, die: number): boolean {
  const { cells, wn, sbg } = turn
  const source = cells[from]!
  if (owner(source) !== wn) return false
  if (turn.restrict.includes(from) && source.length < 2) return false
  if (!sbg && (isHeadClosed(turn, course, from, to, die) || isStuckAfterThrees(turn, course, from))) return false
  if (from !== course.bar && cells[course.bar]!.length > 0) return false
  const goal = cells[to]!
  if (owner(goal) === other(wn) && (goal.length > 1 || !sbg)) return false
  if (to === course.off) return canBearOff(turn, course, from, die)
  return !isHome(course, from) || (!turn.crazy && isHome(course, to))
}

/** One checker a turn leaves the head; a second one may follow on a first roll of 3-3, 4-4 or 6-6. */
function isHeadClosed({ cells, dice, fromhead, wn }: TurnState, course: Course, from: number, to: number, die: number) {
  if (fromhead === 0 || from !== course.head) return false
  const [first = 0, second] = dice
  if (cells[from]!.length !== 14 || fromhead !== 1 || first !== second || ![3, 4, 6].includes(first)) return true
  const isRivals = (cell: number) => owner(cells[cell]) === other(wn)
  return isRivals(to) || (first !== 6 && isRivals(target(course, to, die)))
}

/** After a 3-3 that took two checkers off the head, a lone one does not run on from where they landed. */
function isStuckAfterThrees({ cells, crazy, dice, fromhead }: TurnState, course: Course, from: number): boolean {
  if (crazy || fromhead !== 2 || dice[0] !== 3 || course.head === undefined) return false
  return cells[from]!.length === 1 && distance(course, course.head, from) === 3
}

function canBearOff({ cells, crazy, wn }: TurnState, course: Course, from: number, die: number): boolean {
  const pips = distance(course, from, course.off)
  if (!isHome(course, from) || (crazy && die !== pips)) return false
  for (let cell = 0; cell < POINT_COUNT; cell++) {
    if (cell === from || !cells[cell]!.includes(wn)) continue
    if (!isHome(course, cell) || (die > pips && distance(course, cell, course.off) > pips)) return false
  }
  return true
}

const BLOCK = 6
/** How much of the rival's way is looked at, from its end. */
const WATCHED = 20

/** Narde forbids six held points in a row that no rival checker has passed. `rival` is the course of the side shut in. */
export function makesBlock({ cells, wn, sbg }: TurnState, rival: Course, from: number, to: number): boolean {
  if (sbg || cells[rival.off]!.length > 0) return false
  let run = 0
  for (let pips = 1; pips <= WATCHED; pips++) {
    const cell = (rival.offPoint + 24 - pips) % 24
    const stack = cells[cell]!
    if (owner(stack) === other(wn)) return false
    const isHeld = cell === to || (owner(stack) === wn && (stack.length > 1 || cell !== from))
    run = isHeld ? run + 1 : 0
    if (run === BLOCK) return true
  }
  return false
}
