import { sum } from '../../base/numbers'

/** Cells are numbered row by row from White's left corner: a1 is 0, b1 is 1. */

/** "s8": squares; "o": reversi; "r": renju; "g": go. */
export interface BoardKind {
  type: string
  width: number
}

export interface Facing {
  /** Turned by 180 degrees. */
  inverse: boolean
  /** Columns run from right to left. */
  mirror: boolean
}

const WIDEST = 25

export function readKind(code: string): BoardKind | undefined {
  const [, type, width] = /^([a-z]+)(\d+)$/i.exec(code) ?? []
  return type && Number(width) > 0 && Number(width) <= WIDEST ? { type, width: Number(width) } : undefined
}

/** The board that a game record names, or that follows from its game. */
export function kindOfGame(board: string, id: string, chainid: string): BoardKind | undefined {
  if (board) return readKind(board)
  if (!/chess|draughts|ugolki/i.test(`${id} ${chainid}`)) return undefined
  return { type: 's', width: chainid.includes('10') ? 10 : 8 }
}

export const columnOf = (cell: number, width: number): number => cell % width
export const rowOf = (cell: number, width: number): number => Math.floor(cell / width)
export const isDark = (cell: number, width: number): boolean => (columnOf(cell, width) + rowOf(cell, width)) % 2 === 0

/** Where the cell stands on the screen, in cells from the top left corner. */
export function screenPlace(cell: number, width: number, { inverse, mirror }: Facing): { x: number; y: number } {
  const [column, row] = [columnOf(cell, width), rowOf(cell, width)]
  return { x: inverse === mirror ? column : width - 1 - column, y: inverse ? row : width - 1 - row }
}

/** What players call the cell; empty where they have no name for it. */
export function notationOf(cell: number, width: number, isDraughts: boolean, mirror: boolean): string {
  const [column, row] = [columnOf(cell, width), rowOf(cell, width)]
  if ((width !== 8 && width !== 10) || ((isDraughts || width === 10) && !isDark(cell, width))) return ''
  if (width === 10) return String(5 * (9 - row) + (column >> 1) + 1)
  return isDraughts && mirror ? String(4 * row + (column >> 1) + 1) : `${'abcdefgh'[column]}${row + 1}`
}

export function getCellFromNotation(text: string, width: number): number {
  const file = text.toLowerCase().charCodeAt(0) - 97
  if (width === 8) return (Number(text[1]) - 1) * 8 + file
  if (width !== 10) return Number(text)
  if (/^[a-z]/i.test(text)) return (text.endsWith('0') ? 9 : Number(text[1]) - 1) * 10 + file
  const index = (Number(text) - 1) * 2
  const row = 9 - Math.floor(index / 10)
  return row * 10 + (index % 10) + (row % 2)
}

/** In records a number is a cell's own number, never its notation. */
export const cellFromToken = (token: string, width: number): number =>
  /^\d+$/.test(token) ? Number(token) : getCellFromNotation(token, width)

/** The cells strictly between two; undefined when those stand on no diagonal. */
export function cellsBetween(from: number, to: number, width: number): number[] | undefined {
  const rows = Math.abs(rowOf(to, width) - rowOf(from, width))
  if (rows !== Math.abs(columnOf(to, width) - columnOf(from, width))) return undefined
  return Array.from({ length: Math.max(0, rows - 1) }, (_, step) => from + ((to - from) / rows) * (step + 1))
}

/** A figure as positions write it, upper case for White; only boards of squares have men, the others stones. */
export const symbolOn = (type: string, symbol: string): string =>
  type === 's' ? symbol : symbol.replace('s', 'o').replace('S', 'O')

/** "wq" for "Q": the name of the figure's picture. */
export const figcodeOf = (symbol: string): string =>
  (symbol === symbol.toLowerCase() ? 'b' : 'w') + symbol.toLowerCase()

/** The points that a go or renju board marks. */
export function isStarPoint(cell: number, { type, width }: BoardKind): boolean {
  const edge = width > 9 ? 3 : 2
  const middle = (width - 1) / 2
  const lines = [edge, width - 1 - edge, ...(width > 15 ? [middle] : [])]
  const place = [columnOf(cell, width), rowOf(cell, width)]
  return 'gr'.includes(type) && (place.every(at => lines.includes(at)) || place.every(at => at === middle))
}

/** How much of a game lies ahead of each side: men go only forward, figures leave the board, and stones fill it. */
function aheadOf(position: string): number[] {
  const isOfStones = /^[oO.]*$/.test(position)
  const worthOf = (figure: string, cell: number, side: number) => {
    if (isOfStones) return -1
    if (!/[ps]/i.test(figure)) return 1
    return side === 0 ? position.length - cell : cell + 1
  }
  return [/[A-Z]/, /[a-z]/].map((own, side) =>
    sum([...position].map((figure, cell) => (own.test(figure) ? worthOf(figure, cell, side) : 0))),
  )
}

/** Whoever moves or takes has less ahead afterwards; only in another game neither side has. */
export function isOtherGame(before: string, now: string): boolean {
  const [former, later] = [aheadOf(before), aheadOf(now)]
  return later.every((ahead, side) => ahead >= former[side]!) && later.some((ahead, side) => ahead > former[side]!)
}
