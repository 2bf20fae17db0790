import { construct } from '../../runtime/kit/elements'
import { barOf, CELL_COUNT, type Colour, isTray, letterOf, POINT_COUNT, parsePos, writePos } from './position'
import { type Place, placeOf } from './slots'

export interface Checker extends HTMLElement {
  colour: Colour
}

export interface Cell extends Place {
  readonly no: number
  readonly holder: HTMLElement
  /** Bottom first. */
  readonly pips: Checker[]
  /** Counts a tall stack; in a tray, the pips still to go. */
  readonly label: HTMLElement
}

/** The checkers of a point that lie side by side; further ones lie on the last. */
const ROW = 5

/** The points, bars and trays with their checkers. The sheet turns columns and rows into lengths. */
export class Surface {
  readonly board = construct('.bgboard')
  readonly cells: readonly Cell[] = Array.from({ length: CELL_COUNT }, (_, no) => this.makeCell(no))
  isshort = true
  bottom: Colour = 0
  private readonly freePips = new Set<Checker>()

  constructor() {
    this.face(this.isshort, this.bottom)
  }

  get position(): string {
    return writePos(this.cells.map(({ pips }) => pips.map(({ colour }) => colour)))
  }

  cellAt(target: EventTarget | null): Cell | undefined {
    return this.cells.find(({ holder }) => target instanceof Node && holder.contains(target))
  }

  face(isshort: boolean, bottom: Colour): void {
    Object.assign(this, { isshort, bottom })
    this.board.dataset.bottomcolor = bottom ? 'black' : 'white'
    this.board.dataset.trays = isshort ? (bottom ? 'left' : 'right') : 'left right'
    for (const cell of this.cells) this.setCellPos(cell)
  }

  /** All cells let go before any is filled, so that a checker glides from where it left to where one is missing. */
  setPosition(text: string): void {
    const stacks = parsePos(text)
    const cells = this.cells.slice(0, text.replace(/^2|\?/g, '').length).reverse()
    for (const { no, pips } of cells) {
      const wrong = pips.findIndex(({ colour }, index) => colour !== stacks[no]![index])
      if (wrong >= 0) for (const checker of pips.splice(wrong)) this.freePips.add(checker)
    }
    for (const cell of cells) {
      for (const colour of stacks[cell.no]!.slice(cell.pips.length)) this.put(this.createPip(colour), cell)
      this.checkCellShowCount(cell)
    }
    for (const checker of this.freePips) checker.hidden = true
  }

  /** Moves the top checker; `hits` sends the one that stands there to its bar first. */
  step(from: number, to: number, hits = false): void {
    const [source, dest] = [this.cells[from], this.cells[to]]
    if (!source?.pips.length || !dest) return
    const victim = dest.pips.at(-1)
    if (hits && victim) this.step(to, barOf(victim.colour))
    this.put(source.pips.pop()!, dest)
    this.checkCellShowCount(source)
    this.checkCellShowCount(dest)
  }

  /** Whether the top checker of one cell would find a lone rival on the other. */
  wouldHit(from: number, to: number): boolean {
    const [lone, second] = this.cells[to]?.pips ?? []
    return this.isshort && !!lone && !second && lone.colour !== this.cells[from]?.pips.at(-1)?.colour
  }

  private makeCell(no: number): Cell {
    const kind = isTray(no) ? 'out' : no < POINT_COUNT ? 'point' : 'bar'
    const holder = construct(`.bgcell.${kind}[data-no=${no}]`, this.board)
    if (isTray(no)) holder.dataset.color = no % 2 ? 'black' : 'white'
    const label = construct(isTray(no) ? 'span.bgpips' : 'span.quantity', holder)
    return { no, holder, label, pips: [], columnpos: 0, up: false }
  }

  private setCellPos(cell: Cell): void {
    const { columnpos, up, notation = '', holder } = Object.assign(cell, placeOf(cell.no, this.isshort, this.bottom))
    Object.assign(holder.dataset, { column: columnpos, vside: up ? 'up' : 'bottom', notation })
    holder.style.setProperty('--column', String(columnpos))
    for (const checker of cell.pips.splice(0)) this.put(checker, cell)
  }

  private createPip(colour: Colour): Checker {
    const free = [...this.freePips].find(checker => checker.colour === colour)
    if (free && this.freePips.delete(free)) return free
    return Object.assign(construct(`.bgpip[data-color=${letterOf(colour)}]`, this.board), { colour })
  }

  private put(checker: Checker, { no, pips, columnpos, up }: Cell): void {
    const order = pips.push(checker) - 1
    checker.hidden = false
    checker.classList.toggle('out', isTray(no))
    checker.classList.toggle('killed', no >= POINT_COUNT && !isTray(no))
    Object.assign(checker.dataset, { cell: no, column: columnpos })
    checker.style.setProperty('--column', String(columnpos))
    checker.style.setProperty('--row', String(isTray(no) ? order : Math.min(order, ROW - 1)))
    checker.style.setProperty('--up', String(Number(up)))
  }

  private checkCellShowCount({ no, pips, label, holder }: Cell): void {
    if (isTray(no)) return
    holder.dataset.quantity = label.textContent = pips.length > ROW ? String(pips.length - ROW + 1) : ''
    label.dataset.color = letterOf(pips.at(-1)?.colour ?? 0)
  }
}
