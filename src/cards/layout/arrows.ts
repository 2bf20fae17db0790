/*
 * Finds the square in which each seat's arrow is drawn, from measures already taken. placeArrows
 * walks the seats, and placeArrow settles one of them: a first place from the played card, the
 * hand and the plate, then a step aside for the bid. The last result is passed in only for its
 * modes.
 */
import { clamp } from '../../base/numbers'
import { type ByPosition, isSide, type Measures, POSITIONS, type Position } from './measures'
import type { Rect } from './rects'
import { around, middleX, middleY, overlap, rectAt } from './rects'
import { OUTWARDS, type TrickBox, trickCell } from './trick'

/** "cell": before the hand of a seat that has not played; "gap": between its card and its hand; "edge": on its card. */
export type ArrowMode = 'cell' | 'gap' | 'edge'

export interface Arrow {
  mode: ArrowMode
  rect: Rect
}

const FACING = { bottom: 'top', left: 'right', top: 'bottom', right: 'left' } as const

export function placeArrows(measures: Measures, trick: TrickBox, last: ByPosition<Arrow> = {}): ByPosition<Arrow> {
  const arrows: ByPosition<Arrow> = {}
  for (const position of POSITIONS) {
    if (measures.seats[position]) arrows[position] = placeArrow(measures, trick, position, last[position]?.mode)
  }
  return arrows
}

function placeArrow(measures: Measures, trick: TrickBox, position: Position, lastMode: ArrowMode | undefined): Arrow {
  const { panel, card, newLayout } = measures
  const { plate, bid, playedZ } = measures.seats[position] ?? {}
  const full = Math.max(16, Math.round(clamp(card.height * 0.6, 18, 64) * measures.arrowScale))
  const cell = trickCell(trick, measures, position)
  const { box, cards } = measures.hands[position] ?? {}
  const hand = cards ?? (box?.height ? box : undefined)
  const near = (hand ?? plate)?.[FACING[position]]

  // Distances are counted along the line from the middle of the table to the seat.
  const outwards = OUTWARDS[position].x + OUTWARDS[position].y
  const outer = cell[position]
  const gap = ((near ?? rectAt(0, 0, panel.width, panel.height)[position]) - outer) * outwards
  // An arrow already in the gap stays until the gap falls under three quarters of its size. With a
  // card 100 high and a scale of 1, full is 60, so it enters at 60 and leaves below 45.
  let mode: ArrowMode = gap >= full * (lastMode === 'gap' ? 0.75 : 1) ? 'gap' : 'edge'
  let along = outer + outwards * (mode === 'gap' ? gap / 2 : -0.35 * full)
  if (playedZ === undefined) {
    mode = 'cell'
    along = (near ?? outer) - outwards * (full / 2 + Math.max(8, Math.round(full / 4)))
  }
  let x = isSide(position) ? along : middleX(cell)
  let y = isSide(position) ? middleY(cell) : along
  // In portrait, a side seat without a hand gets its arrow under its plate, flush with the plate's
  // outer edge.
  if (newLayout && panel.height > panel.width && isSide(position) && !hand && plate) {
    mode = 'cell'
    x = plate[position] - (outwards * full) / 2
    y = plate.bottom + full / 2 + 4
  }

  const size = mode === 'edge' ? Math.round(full * 0.6) : full
  if (bid && overlap(bid, around(x, y, size)) > 0) {
    // Inwards past the bid: a size of 60 leaves 12 pixels between them.
    const beyond = bid[FACING[position]] - outwards * (size / 2 + Math.max(6, Math.round(size * 0.2)))
    if (isSide(position)) x = beyond
    else y = beyond
  }
  return { mode, rect: rectAt(Math.round(x - size / 2), Math.round(y - size / 2), size, size) }
}
