/*
 * Turns the walk the user is making into one possible move per cell, then highlights that move
 * under the pointer and hands its node to callers on a click. `prepareMove` must run after every
 * change of the walk, since the nodes in `legalMoves` belong to the walk's current node. It ends
 * by hovering again, so the highlight follows the new moves.
 */
import { log } from '../../base/log'
import type Gammon from './gammon'
import { courseOf } from './geometry'
import { bringTo, destOf, movesFrom, type Plan, pathTo, plan, startsOf, stepFrom } from './paths'
import { isTray } from './position'
import type { Cell } from './surface'
import type { MoveNode } from './tree'
import type { Walk } from './walk'

interface LegalMove {
  /** The click takes a checker from the cell; otherwise it brings some there. */
  isSource: boolean
  node: MoveNode
  /**
   * Filled by the first `clickMove` that needs it; it goes out of date with the entry, which
   * `prepareMove` drops.
   */
  plan?: Plan | undefined
}

/** What a click on each cell would do, and showing it under the pointer. */
export class Marks {
  readonly legalMoves = new Map<Cell, LegalMove>()
  /**
   * Kept even when the cell has no move, so that `prepareMove` can light it up once it gets one.
   */
  private hovered: Cell | undefined
  private marked: [element: Element, name: string][] = []

  constructor(private readonly table: Gammon) {}

  prepareMove(): void {
    const { surface, play } = this.table
    const walk = play.myWalk
    this.legalMoves.clear()
    for (const cell of surface.cells) {
      const move = walk && this.findMove(cell, walk)
      if (move) this.legalMoves.set(cell, move)
      cell.holder.classList.toggle('legal', !!move)
      cell.holder.classList.toggle('source', !!move?.isSource)
    }
    this.hover(this.hovered)
  }

  /** What a click on the cell plays. */
  clickMove(cell: Cell): MoveNode | undefined {
    const move = this.legalMoves.get(cell)
    if (!move || move.isSource || !this.table.isTestLook) return move?.node
    move.plan ??= this.plan(cell, isTray(cell.no) ? 'max' : 'click')
    return move.plan?.node ?? move.node
  }

  /** What a right click plays: the other die, or as many checkers as can come. */
  otherMove(cell: Cell): MoveNode | undefined {
    const walk = this.table.play.myWalk
    // A right click on a source tries the second die and falls back to the first step listed,
    // where `findMove` tries the first die and falls back to the last.
    if (!walk || !this.legalMoves.get(cell)?.isSource) return this.plan(cell, 'max')?.node
    return stepFrom(walk.current, cell.no, walk.diceSorted[1], 0)
  }

  hover(cell: Cell | undefined): void {
    const { play, surface, isTestLook } = this.table
    this.hovered = cell
    // `splice(0)` empties the list while handing over its old entries, so each class is taken off
    // once.
    for (const [element, name] of this.marked.splice(0)) element.classList.remove(name)
    const walk = play.myWalk
    const move = cell && this.legalMoves.get(cell)
    if (!cell || !move || !walk) return
    const holderOf = (no: number) => surface.cells[no]?.holder
    const starts = startsOf(pathTo(this.clickMove(cell) ?? move.node, walk.current))
    if (!isTestLook) {
      this.mark(holderOf(destOf(move.node)), 'marked')
      for (const no of starts) {
        // A cell stands in `starts` once for each checker that leaves it. With starts 5 and 5, the
        // first pass marks the top pip and the second finds the next one below.
        const unmarked = surface.cells[no]?.pips.findLast(pip => !pip.classList.contains('marked'))
        this.mark(unmarked, 'marked')
      }
    } else if (move.isSource) {
      this.mark(cell.holder, 'bgsrc')
      for (const node of movesFrom(walk.current, cell.no)) this.mark(holderOf(destOf(node)), 'bgdst')
    } else {
      this.mark(cell.holder, 'bgdst')
      for (const no of starts) this.mark(holderOf(no), 'bgfrom')
    }
  }

  /** The pointer may have moved while the page was away. */
  resume(): void {
    const { play, surface } = this.table
    if (!play.myMoveNow || !matchMedia('(hover: hover)').matches) return
    const cell = surface.cells.find(({ holder }) => holder.matches(':hover'))
    if (cell) log('Found cell under mouse')
    this.hover(cell)
  }

  private findMove({ no, pips }: Cell, { current, colour, diceSorted }: Walk): LegalMove | undefined {
    const isSource = !isTray(no) && pips.at(-1)?.colour === colour
    // At most four checkers go to a tray by one click, two to a point in the short game and one
    // otherwise; `bringTo` settles for fewer.
    const most = isTray(no) ? 4 : this.table.isshort ? 2 : 1
    const node = isSource ? stepFrom(current, no, diceSorted[0], -1) : bringTo(no, current, most)
    return node && { isSource, node }
  }

  private plan(cell: Cell, mode: 'max' | 'click'): Plan | undefined {
    const { play, isshort } = this.table
    const walk = play.myWalk
    return walk && plan(walk.current, cell.no, mode, courseOf(isshort, walk.colour), isshort)
  }

  private mark(element: Element | undefined, name: string): void {
    if (!element) return
    element.classList.add(name)
    this.marked.push([element, name])
  }
}
