/** 0 is white, 1 is black. */
export type Colour = 0 | 1

/** The checkers of one cell, bottom first: the top one owns it. */
export type Stack = Colour[]

/** Points 0 to 23, the bars 24 (white) and 25 (black), the off trays 26 and 27. */
export const CELL_COUNT = 28
export const POINT_COUNT = 24

/** The first position of each board type. */
export const START_POSITIONS: Readonly<Record<string, string>> = {
  short: 'f...D.F....cC....f.d...F....',
  short_hyper: '.........bbbBBB.............',
  short_nack: 'e...D.E...ccCC...e.d...E....',
  long: 'P...........p...............',
}

/**
 * Reads one token a cell: "." is empty, "C" two white checkers, "c" two black ones ("A" is none), "?C" a black checker
 * pinned under a white one. After a leading "2" the letters count from one: "A" is a single checker.
 */
export function parsePos(text: string): Stack[] {
  const isShifted = text.startsWith('2')
  const tokens = (isShifted ? text.slice(1) : text).match(/\??[^?]/g) ?? []
  return Array.from({ length: CELL_COUNT }, (_, cell) => readStack(tokens[cell] ?? '.', isShifted ? 1 : 0))
}

function readStack(token: string, shift: number): Stack {
  const letter = token.slice(-1)
  if (!/[a-z]/i.test(letter)) return []
  const colour = letter >= 'a' ? 1 : 0
  const count = letter.charCodeAt(0) - (colour ? 'a' : 'A').charCodeAt(0) + shift
  const stack = Array<Colour>(Math.max(0, count)).fill(colour)
  if (token.length > 1 && count > 0) stack[0] = other(colour)
  return stack
}

export const other = (colour: Colour): Colour => (colour ? 0 : 1)

/** The plain text of a position, as `parsePos` reads it. */
export const writePos = (cells: readonly (readonly Colour[])[]): string => cells.map(writeStack).join('')

function writeStack(stack: readonly Colour[]): string {
  const top = stack.at(-1)
  if (top === undefined) return '.'
  return (stack[0] === top ? '' : '?') + String.fromCharCode((top ? 'a' : 'A').charCodeAt(0) + stack.length)
}

export const startPosition = (bgtype: string): string =>
  START_POSITIONS[Object.hasOwn(START_POSITIONS, bgtype) ? bgtype : bgtype.includes('short') ? 'short' : 'long']!

export const letterOf = (colour: Colour): 'w' | 'b' => (colour ? 'b' : 'w')
export const barOf = (colour: Colour): number => POINT_COUNT + colour
export const isTray = (cell: number): boolean => cell >= POINT_COUNT + 2
