export type Position = 'bottom' | 'left' | 'top' | 'right'

/** By seat count, going up from the seat that the table is seen from. */
export const POSITIONS: Readonly<Record<number, readonly Position[]>> = {
  1: ['bottom'],
  2: ['bottom', 'top'],
  3: ['bottom', 'left', 'right'],
  4: ['bottom', 'left', 'top', 'right'],
}

export const ARROWS: Readonly<Record<Position, string>> = { bottom: '↓', left: '←', top: '↑', right: '→' }

export const getPosRelative = (pov: number, seat: number, count: number): Position | undefined =>
  POSITIONS[count]?.[(seat - pov + count) % count]

export const isCentral = (position: Position): boolean => position === 'top' || position === 'bottom'

/** A letter for each seat. */
export const sideNamesOf = (count: number): string => ['S', 'NS', 'SWE', 'NESW'][count - 1] ?? '0123456789'
