/*
 * Defines the element that draws a still board from its data attributes. The setters only write
 * those attributes; the browser then calls back, and that callback rebuilds the cells if the kind
 * or the side has changed, redraws the figures and places the children lying over the board. A
 * click on a cell leaves the element as a bubbling event with the cell's number.
 */
import { log } from '../../base/log'
import { transformOf } from '../../runtime/animation/placement'
import { construct } from '../../runtime/kit/elements'
import { track } from '../../runtime/settings'
import { BoardLayers, type Cell, cellOf, figurePlace, loadBoardStyles, placeOnBoard } from './cells'
import { type BoardKind, figcodeOf, readKind, screenPlace, symbolOn } from './grid'

/**
 * Lets createElement and querySelector return the right type for this tag name.
 */
declare global {
  interface HTMLElementTagNameMap {
    'ozu-boardview': BoardView
  }
}

/**
 * A still board: `<ozu-boardview data-board="s8" data-position="RNBQ…" data-pov="b">`. Children with `data-cell` (a
 * number or "center") and `data-cellspan` are laid over it.
 */
export class BoardView extends HTMLElement {
  /**
   * Changes to the children's own attributes are not observed: whoever alters data-cell or
   * data-cellspan must call refresh.
   */
  static readonly observedAttributes = ['data-board', 'data-position', 'data-inverse', 'data-pov']
  private readonly layers = new BoardLayers()
  private kind: BoardKind = { type: '', width: 0 }
  private inverse = false
  private cells: readonly Cell[] = []

  constructor() {
    super()
    this.addEventListener('click', ({ target }) => {
      const cell = cellOf(target)?.cellNumber
      if (cell !== undefined) this.dispatchEvent(new CustomEvent('cellclick', { bubbles: true, detail: { cell } }))
    })
  }

  get board(): string {
    return this.dataset.board || 's8'
  }

  set board(code: string | undefined) {
    this.dataset.board = code ?? ''
  }

  get position(): string {
    return this.dataset.position ?? ''
  }

  set position(position: string) {
    this.dataset.position = position
  }

  /**
   * It is 0 until a usable board code has been read.
   */
  get width(): number {
    return this.kind.width
  }

  connectedCallback(): void {
    void loadBoardStyles()
    track(this, 'figset')
    this.attributeChangedCallback()
    // Children that the same script appends after inserting the element are there by the time this
    // runs.
    queueMicrotask(() => this.refresh())
  }

  /**
   * Runs once for each observed attribute that is set, so it must bear being repeated. An unusable
   * board code leaves the last drawing as it was.
   */
  attributeChangedCallback(): void {
    const kind = readKind(this.board)
    if (!kind) {
      log(`boardview: unusable data-board '${this.board}'`)
      return
    }
    const { picture, mainboard } = this.layers
    const inverse = this.isTurned()
    if (mainboard.parentElement !== this) this.prepend(picture, mainboard)
    if (kind.type !== this.kind.type || kind.width !== this.kind.width || inverse !== this.inverse) {
      // Must come before the cells are placed, because placeOf reads the width and the side from
      // these fields.
      Object.assign(this, { kind, inverse })
      mainboard.replaceChildren()
      this.cells = this.layers.build(kind)
      for (const cell of this.cells) placeOnBoard(cell, this.placeOf(cell.cellNumber), kind.width)
    }
    // A dot, a space and a position that is too short all give an empty cell.
    for (const cell of this.cells) this.drawFigure(cell, this.position[cell.cellNumber]?.replace(/[. ]/, ''))
    this.refresh()
  }

  /** Places the children that lie over the board. */
  refresh(): void {
    const { width } = this
    for (const child of width ? this.querySelectorAll<HTMLElement>(':scope > [data-cell]') : []) {
      const { cell = '', cellspan } = child.dataset
      const span = Number(cellspan) || 1
      // A span of 2 on a board 8 wide starts at (8 - 2) / 2 = 3 and so covers columns 3 and 4.
      const middle = (width - span) / 2
      if (cell === 'center') placeOnBoard(child, { x: middle, y: middle }, width)
      else if (/^\d+$/.test(cell) && this.cells[Number(cell)]) {
        // The span ends in the row of the named cell: row 7 with a span of 2 starts at 7 - 2 + 1 =
        // 6.
        const { x, y } = this.placeOf(Number(cell))
        placeOnBoard(child, { x, y: y - span + 1 }, width)
      } else {
        log(`boardview: unusable data-cell '${cell}'`)
        continue
      }
      const size = `${(span * 100) / width}%`
      Object.assign(child.style, { position: 'absolute', width: size, height: size, zIndex: child.style.zIndex || 20 })
    }
  }

  private isTurned(): boolean {
    const { inverse, pov = '' } = this.dataset
    // The mere presence of data-inverse turns the board, whatever its value, and it outranks
    // data-pov.
    if (inverse !== undefined) return true
    if (!/^([wb]|\d*)$/i.test(pov)) log(`boardview: unusable data-pov '${pov}'`)
    // Either "b" or an odd number turns the board: "3" does, "2" and an empty value do not.
    return /^(b|\d*[13579])$/i.test(pov)
  }

  private placeOf(cell: number) {
    return screenPlace(cell, this.width, { inverse: this.inverse, mirror: false })
  }

  private drawFigure(cell: Cell, symbol: string | undefined): void {
    cell.classList.toggle('hasfig', !!symbol)
    if (!symbol) {
      cell.figure?.remove()
      cell.figure = undefined
      return
    }
    // A figure already on the cell keeps its element and only changes its place and its code.
    cell.figure ??= construct('.fig', this.layers.mainboard)
    cell.figure.style.transform = transformOf(figurePlace(this.placeOf(cell.cellNumber)))
    cell.figure.dataset.figcode = figcodeOf(symbolOn(this.kind.type, symbol))
  }
}

customElements.define('ozu-boardview', BoardView)
