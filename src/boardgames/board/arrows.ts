/*
 * Draws arrows over the board with the mouse and keeps them as lines in an SVG layer, which is
 * also the sole record of finished arrows. Mouse moves begin and stretch the one arrow in
 * progress; releasing the button or the Meta key on another cell fixes it at that cell's centre.
 * Apart from this, clicks on figures by somebody who is no player are counted, and the third
 * within half a minute brings a notice. `start` puts the arrowhead into the layer and binds the
 * listeners to the game's scope, so they go when the game does.
 */
import { slot } from '../../base/slots'
import { isShortcut } from '../../runtime/kit/shortcuts'
import { svgElement } from '../../runtime/kit/svg'
import { toast } from '../../runtime/kit/windows'
import type Board from './board'
import { type Cell, cellOf } from './cells'
import { screenPlace } from './grid'

/** Places are shares of the board as White sees it; the layer turns with the board. */
type Share = { x: number; y: number }

/**
 * The arrow in progress. `last` is kept because releasing a key, unlike releasing a button, tells
 * no cell.
 */
interface Drawing {
  start: Cell
  last: Cell
  /** Begun with the Meta key instead of the button. */
  meta: boolean
  line: SVGElement
}

const CLICKS_MS = 30_000
const CLICKS = 3

let lastLayer = 0

/** What those who only look do on the board: arrows that nobody else sees, and clicks that move nothing. */
export class Arrows {
  readonly layer = svgElement('svg', { class: 'boardarrows', 'aria-hidden': 'true' })
  /**
   * Numbered per instance, since `url(#…)` looks an id up in the whole document and two boards may
   * share a page.
   */
  private readonly head = `triangle${++lastLayer}`
  private drawing: Drawing | undefined
  private clicks: number[] = []

  constructor(private readonly board: Pick<Board, 'game' | 'surface' | 'editor'>) {}

  start(): void {
    const { scope } = this.board.game
    const { mainboard } = this.board.surface
    const marker = svgElement(
      'marker',
      { id: this.head, orient: 'auto', markerWidth: '3', markerHeight: '4', refX: '1.6', refY: '2' },
      this.layer,
    )
    svgElement('path', { d: 'M0 0v4l3-2z' }, marker)
    scope.listen<MouseEvent>(mainboard, 'mousemove', event => this.follow(event))
    scope.listen<MouseEvent>(
      mainboard,
      'mouseup',
      ({ button, target }) => button === 0 && this.arrowDone(cellOf(target)),
    )
    // Without a cell the arrow is dropped, so none stays half drawn when the mouse leaves the
    // board.
    scope.listen<MouseEvent>(mainboard, 'mouseleave', () => this.arrowDone(undefined))
    scope.listen(mainboard, 'contextmenu', event => this.remove(this.lines, event))
    scope.listen(mainboard, 'click', ({ target }) => this.noteClick(cellOf(target)))
    scope.listen<KeyboardEvent>(
      document,
      'keyup',
      ({ key }) => key === 'Meta' && this.drawing?.meta && this.arrowDone(this.drawing.last),
    )
    scope.listen<KeyboardEvent>(document, 'keydown', event => {
      const { game } = this.board
      if (event.key !== 'Backspace' || !game.isActive || !isShortcut(event, game.holder)) return
      // Lines stand in the order they were drawn, so the last is the newest; with Meta all of them
      // go.
      this.remove(event.metaKey ? this.lines : this.lines.slice(-1), event)
    })
  }

  private get lines(): Element[] {
    return [...this.layer.querySelectorAll('line')]
  }

  private follow(event: MouseEvent): void {
    const { game, surface, editor } = this.board
    const { metaKey: meta, buttons } = event
    // Meta draws for anybody; the button alone would clash with a player's dragging or an open
    // editor. `buttons` is 1 for the left button by itself: with the right one also down it is 3,
    // and drawing stops.
    const isDrawing = meta || (buttons === 1 && !game.seats.isRealPlayer && !editor.isOpen)
    if (this.drawing && (!isDrawing || this.drawing.meta !== meta)) {
      this.arrowDone(undefined)
      return
    }
    const cell = cellOf(event.target)
    if (!isDrawing || !cell) return
    event.preventDefault()
    this.drawing ??= {
      start: cell,
      last: cell,
      meta,
      line: svgElement('line', { 'marker-end': `url(#${this.head})` }, this.layer),
    }
    this.drawing.last = cell
    const box = surface.mainboard.getBoundingClientRect()
    // On a turned board the distance counts from the other edge: 100 of 400 pixels gives 0.25, or
    // 0.75 when turned.
    const share = (at: number, size: number) => (surface.inverse ? 1 - at / size : at / size)
    this.stretch(this.drawing, {
      x: share(event.clientX - box.x, box.width),
      y: share(event.clientY - box.y, box.height),
    })
  }

  /** The arrow stays only when it ends on another cell. */
  private arrowDone(cell: Cell | undefined): void {
    const { drawing } = this
    this.drawing = undefined
    if (drawing && cell && cell !== drawing.start) this.stretch(drawing, this.centreOf(cell))
    else drawing?.line.remove()
  }

  private stretch({ start, line }: Drawing, end: Share): void {
    const { x, y } = this.centreOf(start)
    for (const [name, share] of Object.entries({ x1: x, y1: y, x2: end.x, y2: end.y }))
      line.setAttribute(name, `${share * 100}%`)
  }

  private centreOf({ cellNumber }: Cell): Share {
    const { width, mirror } = this.board.surface
    // `inverse` is false even on a turned board, because the layer itself turns; passing the real
    // value would turn the arrow twice. In a row of 8, column 1 has its centre at 1.5 / 8 =
    // 0.1875.
    const { x, y } = screenPlace(cellNumber, width, { inverse: false, mirror })
    return { x: (x + 0.5) / width, y: (y + 0.5) / width }
  }

  private remove(lines: readonly Element[], event: Event): void {
    // With nothing to remove, the browser keeps its own menu and its own use of the key.
    if (lines.length > 0) event.preventDefault()
    for (const line of lines) line.remove()
    // The line in progress may be among those removed; the next move must begin a new one instead
    // of stretching it.
    this.drawing = undefined
  }

  private noteClick(cell: Cell | undefined): void {
    const { seats, clock } = this.board.game
    if (seats.isPlayer || !cell?.figure) return
    const now = clock.now()
    // Clicks at 0, 10 and 35 seconds leave two, as the first is too old; one more at 39 makes
    // three, 10 being 29 seconds back. The list is not emptied after the notice.
    this.clicks = [...this.clicks.filter(at => now - at < CLICKS_MS), now].slice(-CLICKS)
    if (this.clicks.length < CLICKS) return
    toast('{Youarenotplaying}')
    slot('shake')?.(cell.figure)
  }
}
