import { slot } from '../../base/slots'
import { animate } from '../../runtime/animation/animate'
import { BoardLayers, type Cell, figurePlace, placeOnBoard } from './cells'
import { Fig } from './fig'
import { type BoardKind, type Facing, screenPlace, symbolOn } from './grid'

const MOVE_MS = 180

/** The cells and the figures on them. It knows where each figure stands at once; the animation follows. */
export class Surface extends BoardLayers implements Facing {
  type = ''
  /** 0 until the game has named its board. */
  width = 0
  inverse = false
  mirror = false
  cells: readonly Cell[] = []
  /** By cell. */
  figs: (Fig | undefined)[] = []
  /** Moves are neither shown nor heard: a record is being read in. */
  isSilent = false
  private readonly pool: Fig[] = []

  /** `chain`: the key under which its animations follow each other. */
  constructor(private readonly chain: unknown) {
    super()
  }

  /** One letter a cell, "." where it is empty. */
  get boardPosition(): string {
    return this.cells.map((_, cell) => this.figs[cell]?.symbol ?? '.').join('')
  }

  /** False when the board is of that kind already. */
  setType(kind: BoardKind): boolean {
    if (kind.type === this.type && kind.width === this.width) return false
    this.cells.forEach((_, cell) => this.releasecell(cell))
    Object.assign(this, kind)
    this.cells = this.build(kind)
    this.placeAll()
    return true
  }

  /** False when it faces that way already. */
  face({ inverse, mirror }: Facing): boolean {
    if (inverse === this.inverse && mirror === this.mirror) return false
    Object.assign(this, { inverse, mirror })
    this.placeAll()
    return true
  }

  /** Shows a whole position at once. One that stands already is left to finish its moves. */
  setPosition(position: string): void {
    if (position === this.boardPosition) return
    animate.flush(this.chain)
    this.cells.forEach((_, cell) => this.setfigat(cell, position[cell]))
  }

  /** Puts a figure on the cell, changes the one there, or with "." takes it off. */
  setfigat(cell: number, code = '.'): Fig | undefined {
    if (!this.cells[cell]) {
      const overflow = `board: position overflow ${cell}>=${this.cells.length} `
      return void slot('bugReport')?.(cell >= this.cells.length ? overflow : `setfigat ${cell}: ${code}`)
    }
    if (code === '.' || !code) return void this.releasecell(cell)
    const symbol = symbolOn(this.type, code)
    const standing = this.figs[cell]
    const fig = standing ?? this.figCreate(symbol)
    fig.setSrc(symbol)
    if (!standing) {
      fig.holder.classList.remove('eated', 'display_none')
      this.bind(fig, cell)
      this.place(fig)
    }
    return fig
  }

  releasecell(cell: number, isEaten = false): void {
    if (!Number.isInteger(cell)) slot('bugReport')?.(`releasecell ${cell}`)
    const fig = this.unbind(cell)
    if (!fig) return
    fig.holder.classList.add(isEaten && !this.isSilent ? 'eated' : 'display_none')
    this.pool.push(fig)
  }

  /** Whoever stands on the target is taken. */
  movefig(from: number, to: number): void {
    if (from === to || !this.figs[from]) return
    if (!this.cells[to]) {
      slot('bugReport')?.('NAN fig')
      return
    }
    const fig = this.unbind(from)!
    this.releasecell(to, true)
    this.bind(fig, to)
    if (this.isSilent) this.place(fig)
    else void animate.to(fig.holder, { ...this.placeOf(to), chain: this.chain, duration: MOVE_MS })
  }

  placeOf(cell: number): { x: string; y: string } {
    return figurePlace(screenPlace(cell, this.width, this))
  }

  /** A free figure that looks right already, else any, else a new one. */
  private figCreate(symbol: string): Fig {
    const alike = this.pool.findIndex(fig => fig.symbol === symbol)
    return this.pool.splice(alike, 1)[0] ?? new Fig(this.mainboard)
  }

  private bind(fig: Fig, number: number): void {
    const cell = this.cells[number]!
    this.figs[number] = fig
    fig.cellNumber = number
    fig.holder.myParent = cell
    cell.figure = fig.holder
    cell.classList.add('hasfig')
  }

  private unbind(number: number): Fig | undefined {
    const [fig, cell] = [this.figs[number], this.cells[number]]
    if (!fig || !cell) return undefined
    this.figs[number] = cell.figure = undefined
    fig.cellNumber = -1
    cell.classList.remove('hasfig')
    return fig
  }

  private place(fig: Fig): void {
    animate.set(fig.holder, this.placeOf(fig.cellNumber))
  }

  private placeAll(): void {
    animate.flush(this.chain)
    for (const cell of this.cells) placeOnBoard(cell, screenPlace(cell.cellNumber, this.width, this), this.width)
    for (const fig of this.figs) if (fig) this.place(fig)
  }
}
