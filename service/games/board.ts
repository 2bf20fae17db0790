/** What the referees of board games share. A position is one letter a cell, from a1 on; upper case is White. */

export type Color = 'w' | 'b'

export const otherColor = (color: Color): Color => (color === 'w' ? 'b' : 'w')

export const colorOf = (figure: string | undefined): Color | undefined =>
  !figure || figure === '.' ? undefined : figure === figure.toUpperCase() ? 'w' : 'b'

export const withFigure = (position: string, cell: number, figure: string): string =>
  position.slice(0, cell) + figure + position.slice(cell + 1)

export const seatOfColor = (color: Color, whiteSeat: number): number => (color === 'w' ? whiteSeat : 1 - whiteSeat)

/** The cell so many columns and rows away; undefined beyond the edge. */
export function shifted(cell: number, columns: number, rows: number, width: number): number | undefined {
  const column = (cell % width) + columns
  const row = Math.floor(cell / width) + rows
  return column >= 0 && column < width && row >= 0 && row < width ? row * width + column : undefined
}

/** Moves as the board wants them offered: `12[20,28],11[19]`. */
export function moveList(moves: readonly { from: number; to: number }[]): string {
  const targets = new Map<number, Set<number>>()
  for (const { from, to } of moves) targets.set(from, (targets.get(from) ?? new Set<number>()).add(to))
  return [...targets].map(([from, cells]) => `${from}[${[...cells].join(',')}]`).join(',')
}

/** The position after a change in the editor: "18-ws" sets a figure, "18-" takes it away, "18-27" moves it. */
export function arranged(position: string, change: string, figures: string): string | undefined {
  const [, first, target, color, letter] = /^(\d+)-(?:(\d+)|([wb])([a-z]))?$/.exec(change) ?? []
  const cell = Number(first)
  if (!(cell < position.length) || Number(target) >= position.length || (letter && !figures.includes(letter)))
    return undefined
  if (target) return withFigure(withFigure(position, cell, '.'), Number(target), position[cell]!)
  return withFigure(position, cell, letter ? (color === 'w' ? letter.toUpperCase() : letter) : '.')
}
