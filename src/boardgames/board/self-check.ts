/*
 * Checks by measuring, a second after the animations have ended, that the figures lie on their
 * cells. A position or a move resets the retry counts and leads to one timer; the check starts
 * that timer again while something stands in its way. Each finding is logged, but only the first
 * of an instance becomes a bug report.
 */
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { animate } from '../../runtime/animation/animate'
import type { Routes } from '../../table/routes'
import type Board from './board'
import type { Fig } from './fig'
import type { BOARD_RECORDS } from './records'

const AFTER_MS = 1000
/** How often the check waits for each thing that stands in its way. */
const PATIENCE = { busy: 29, size: 14, animation: 10 }

interface Measured {
  fig: Fig
  own: DOMRect
  cell: DOMRect
}

/**
 * The corners may differ by half a cell at most: with cells 50 wide, 25 px off still passes and 26
 * does not. A figure without width is not drawn at all, so it counts as misplaced too.
 */
const isMisplaced = ({ own, cell }: Measured) =>
  !own.width || Math.abs(own.x - cell.x) > cell.width / 2 || Math.abs(own.y - cell.y) > cell.height / 2

const isMoving = ({ fig: { holder } }: Measured) => holder.getAnimations().length > 0 || holder.matches('.dragged')

function describe({ fig, own, cell }: Measured): string {
  const { dataset, style } = fig.holder
  const box = ({ x, y, width }: DOMRect) => `${[x, y, width].map(Math.round).join(',')}w`
  const animations = fig.holder.getAnimations().map(animation => {
    const name = (animation as CSSAnimation).animationName || animation.id || 'waapi'
    const duration = animation.effect?.getTiming().duration ?? '?'
    return `${name}/${animation.playState}/${Math.round(Number(animation.currentTime ?? -1))}of${duration}`
  })
  return `${fig.cellNumber}=${fig.str} fig=${box(own)} cell=${box(cell)} anims=${animations.join('+') || 0} dan=${dataset.dan ?? '-'} style=${style.transform || '-'} z=${style.zIndex || '-'}`
}

/** Looks whether every figure is seen on its cell once the board is at rest, and reports the first time one is not. */
export class SelfCheck implements Routes<typeof BOARD_RECORDS> {
  lastFlip: { at: number; reason: string } | undefined
  private positionAt: number | undefined
  private retries = { busy: 0, size: 0, animation: 0 }
  private cancel: End | undefined
  private isReported = false

  constructor(private readonly board: Pick<Board, 'game' | 'surface' | 'panel'>) {}

  route_position(): void {
    this.positionAt = this.board.game.clock.now()
    this.route_figmove()
  }

  /**
   * A new move gives the check its full patience back, even if an earlier one had used it up.
   */
  route_figmove(): void {
    this.retries = { busy: 0, size: 0, animation: 0 }
    void animate.idle(this.board.game).then(() => this.arm())
  }

  private arm(): void {
    const { scope, clock } = this.board.game
    // The pending timer is dropped first, so a burst of moves ends in a single check.
    this.cancel?.()
    this.cancel = scope.after(clock, AFTER_MS, () => this.checkPlacement())
  }

  /** False when the check has waited for this often enough. */
  private waitFor(reason: keyof typeof PATIENCE): boolean {
    // Counts before it compares: with a patience of 10, the tenth call still arms the timer and
    // the eleventh returns false.
    const isPatient = ++this.retries[reason] <= PATIENCE[reason]
    if (isPatient) this.arm()
    return isPatient
  }

  private checkPlacement(): void {
    const { game, surface, panel } = this.board
    // Nothing is armed here, so the check rests until the next position or move.
    if (document.hidden || !panel.isConnected) return
    // A drag is waited out without being counted, however long it takes.
    if (game.input.dragInfo?.active) {
      this.arm()
      return
    }
    // Once the patience is spent, the check goes on although animations are still running.
    if (animate.busy(game) && this.waitFor('busy')) return
    const board = surface.mainboard.getBoundingClientRect()
    const all = surface.figs.flatMap((fig, cell) =>
      fig ? [{ fig, own: fig.holder.getBoundingClientRect(), cell: surface.cells[cell]!.getBoundingClientRect() }] : [],
    )
    if (
      Math.min(board.width, board.height) < 100 ||
      all.some(({ cell }) => cell.width < 8 || cell.width > board.width / 2)
    ) {
      // The result is ignored on purpose: a board that never gets a usable size ends the check
      // without a report.
      this.waitFor('size')
      return
    }
    const misplaced = all.filter(isMisplaced)
    // Figures still moving earn a delay only while patience lasts; after that they are reported as
    // they are.
    if (misplaced.length === 0 || (misplaced.some(isMoving) && this.waitFor('animation'))) return
    const [count, context, figures] = [
      `${misplaced.length}/${all.length}`,
      this.context(board),
      misplaced.map(describe),
    ]
    log(`animate: board MISPLACED figs ${count} ${context}: ${figures.join('; ')}`)
    if (this.isReported) return
    this.isReported = true
    slot('bugReport')?.(
      `animate: board ${count} figs misplaced after setposition (game#${game.instanceId}, ${context}). ${figures.slice(0, 5).join('; ')}`,
    )
  }

  private context({ x, y, width, height }: DOMRect): string {
    const { game, surface } = this.board
    const age = (at: number | undefined) => (at === undefined ? 'never' : `${game.clock.now() - at}ms`)
    const flip = this.lastFlip ? `${this.lastFlip.reason}:${surface.inverse}@${age(this.lastFlip.at)}` : 'never'
    const facing = `inverse=${surface.inverse} ws=${game.seats.whiteSide} pov=${game.view.getpov} flip=${flip}`
    return `board=${width}x${height}@${x},${y} retries=${this.retries.animation} ${facing} setpos@${age(this.positionAt)}`
  }
}
