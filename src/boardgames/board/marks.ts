import type { Game } from '../../table/game'
import type { Routes } from '../../table/routes'
import { cellFromToken } from './grid'
import type { BOARD_RECORDS } from './records'
import type { Surface } from './surface'

interface MarksView {
  readonly game: Pick<Game, 'phase'>
  readonly surface: Surface
}

/** The cells of the last move, the ghosts of what it took, and the king in check. */
export class Marks implements Routes<typeof BOARD_RECORDS> {
  /** Cell to the code of the figure that was taken there, or to an empty text. */
  private readonly markerSet = new Map<number, string>()
  private pathEnd: number | undefined
  /** "w", "b", a cell's number, or empty. */
  private check = ''

  constructor(private readonly board: MarksView) {}

  /** As the record has them: "9,18:bs,27". */
  get markers(): string {
    return [...this.markerSet].map(([cell, code]) => (code ? `${cell}:${code}` : cell)).join(',')
  }

  /** The record counts in every phase: which one it is may be told later. */
  route_markers(items: readonly string[]): void {
    this.markerSet.clear()
    this.pathEnd = undefined
    for (const [token = '', code] of items.map(item => item.split(':'))) {
      this.put(cellFromToken(token, this.board.surface.width), code)
    }
    this.setMarkers()
  }

  route_check(check: string): void {
    this.check = check
    this.setMarkers()
  }

  ongameend(): void {
    this.route_markers([])
  }

  /** A step that goes on where the last one ended adds to its marks; any other replaces them. */
  markStep(from: number, to: number): void {
    if (from !== this.pathEnd) this.markerSet.clear()
    this.pathEnd = to
    this.addMarker(from)
    this.addMarker(to)
  }

  /** What the founder sets up is no move; the last move may be told after the end of the game. */
  addMarker(cell: number, code?: string): void {
    if (this.board.game.phase.gameState !== 'notstarted') this.put(cell, code)
  }

  setMarkers(): void {
    const { cells, figs } = this.board.surface
    const isColor = this.check === 'w' || this.check === 'b'
    const checked = isColor ? figs.findIndex(fig => fig?.str === `${this.check}k`) : Number(this.check || -1)
    for (const [number, { classList, dataset }] of cells.entries()) {
      const ghost = this.markerSet.get(number)
      classList.toggle('marked', ghost !== undefined)
      classList.toggle('check', number === checked)
      if (ghost) dataset.ghost = ghost
      else if (dataset.ghost) delete dataset.ghost
    }
  }

  private put(cell: number, code = ''): void {
    this.markerSet.set(cell, /^[wb][a-z]$/.test(code) ? code : '')
  }
}
