import { markup } from '../../base/markup'
import { icon } from '../../runtime/icons'
import { construct, html } from '../../runtime/kit/elements'

const frameOf = (cell: Element | null | undefined): number | undefined => {
  const frameno = (cell as HTMLElement | null | undefined)?.dataset.frameno
  return frameno === undefined ? undefined : Number(frameno)
}

/** The moves of a replay: a row for each round, a column for each seat. A move may be several frames long. */
export class MoveLog {
  readonly holder = construct('.protocol.movelog')
  readonly icon = html(markup`<button class="protocol_icon" title="{Replay_moves}">${icon('history')}</button>`)!
  /** Cells with a move, in their order; each carries the frame at which its move ends. */
  private readonly moves: HTMLElement[] = []
  private marked: HTMLElement | undefined
  private logColumn = 0
  private moveNumber = 0

  constructor(onChoice: (frame: number) => void) {
    this.holder.onclick = ({ target }) => {
      const frame = frameOf((target as Element).closest('[data-frameno]'))
      if (frame !== undefined) onChoice(frame)
    }
  }

  /** Seats that have no move before this one get empty cells. */
  add(frame: number, column: number, seats: number, content: string | Node): void {
    for (;;) {
      if (this.logColumn === 0) construct('.moveno', this.holder).append(String(++this.moveNumber))
      const isOwn = this.logColumn === column || !(column >= 0 && column < seats)
      const cell = construct('.logmove', this.holder)
      this.logColumn = (this.logColumn + 1) % seats
      if (!isOwn) continue
      Object.assign(cell.dataset, { frameno: frame, column })
      cell.append(content)
      this.moves.push(cell)
      return
    }
  }

  /** Marks the move that the frame belongs to. */
  mark(frame: number): void {
    if (this.marked) delete this.marked.dataset.marked
    this.marked = this.moves.find(cell => frameOf(cell)! >= frame)
    if (this.marked) this.marked.dataset.marked = frameOf(this.marked) === frame ? 'complete' : 'partial'
  }

  /** Only the log scrolls, never the page around it. */
  readonly scrollToMark = (): void => {
    const { holder, marked } = this
    if (marked)
      holder.scrollTo({ top: marked.offsetTop - (holder.clientHeight - marked.offsetHeight) / 2, behavior: 'smooth' })
  }

  /** Where the first move after this frame ends. */
  after(frame: number): number | undefined {
    return frameOf(this.moves.find(cell => frameOf(cell)! > frame))
  }

  /** Where the last move before this frame ends; the start when there is none. */
  before(frame: number): number {
    return frameOf(this.moves.findLast(cell => frameOf(cell)! < frame)) ?? 0
  }

  /** The same seat's move a round earlier (-1) or later (1). */
  inColumn(step: -1 | 1): number | undefined {
    const column = this.moves.filter(cell => cell.dataset.column === this.marked?.dataset.column)
    return this.marked && frameOf(column[column.indexOf(this.marked) + step])
  }
}
