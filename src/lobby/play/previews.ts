/*
 * Turns the values of a settings form into a board picture: a string with one character per
 * square, row by row, capitals for one side, small letters for the other, dots for empty squares.
 * Fixed positions ignore the values, while ugolki builds its own from them. showPreview writes the
 * result to the dataset of the element that previewMarkup makes, so that markup must already stand
 * in the holder.
 */
import { type Markup, markup } from '../../base/markup'
import type { LiveValues } from '../../forms/schema'

/** The board that a settings form's values would give. */
export type Preview = (values: LiveValues) => { board: string; position: string; arrows?: 'straight' | 'diagonal' }

export const DRAUGHTS_8 = `S.S.S.S..S.S.S.SS.S.S.S.${'.'.repeat(16)}.s.s.s.ss.s.s.s..s.s.s.s`
export const DRAUGHTS_10 = `${'S.S.S.S.S..S.S.S.S.S'.repeat(2)}${'.'.repeat(20)}${'s.s.s.s.s..s.s.s.s.s'.repeat(2)}`
export const CHESS = `RNBQKBNRPPPPPPPP${'.'.repeat(32)}pppppppprnbqkbnr`

export const boardPreview =
  (board: string, position: string): Preview =>
  () => ({ board, position })

/** The men in each row of a camp, by board and arrangement. */
const CAMPS: Readonly<Record<string, readonly number[]>> = {
  '8 3x3': [3, 3, 3],
  '8 3x4': [4, 4, 4],
  '8 triangle': [4, 3, 2, 1],
  '10 3x4': [4, 4, 4],
  '10 4x4': [4, 4, 4, 4],
  '10 triangle': [5, 4, 3, 2, 1],
}

export const ugolkiPreview: Preview = ({ board, moves, standing, standing10 }) => {
  const width = board === '10' ? 10 : 8
  const rows = CAMPS[`${width} ${width === 10 ? standing10 : standing}`] ?? []
  // The 8 triangle gives SSSS...., SSS....., SS......, S......., exactly 32 squares; shorter camps
  // are filled up with dots, and an unknown arrangement leaves the half empty.
  const half = rows
    .map(men => 'S'.repeat(men).padEnd(width, '.'))
    .join('')
    .padEnd((width * width) / 2, '.')
  // Reversing the whole string turns the camp by half a circle, into the opposite corner.
  const position = half + [...half.toLowerCase()].reverse().join('')
  return { board: `s${width}`, position, arrows: moves === 'diag' ? 'diagonal' : 'straight' }
}

export const previewMarkup = (): Markup =>
  markup`<ozu-boardview class="tablepreview"><div class="ways" data-cell="center" data-cellspan="2"><svg viewBox="0 0 20 20" aria-hidden="true"><path d="M5 15h11m-3-3 3 3-3 3M5 15V4M2 7l3-3 3 3"/><path class="diagonal" d="M5 15 15 5m-4 0h4v4"/></svg></div></ozu-boardview>`

export function showPreview(holder: HTMLElement | undefined, preview: Preview, values: LiveValues): void {
  const view = holder?.querySelector('ozu-boardview')
  const { board, position, arrows = 'none' } = preview(values)
  if (view) Object.assign(view.dataset, { board, position, arrows, pov: values.mycolor === 'black' ? '1' : '0' })
}
