/*
 * Compares a laid chain with the one recorded before it, looks for bones that cover a turn arrow,
 * and passes what it finds to the log or the bugReport slot. chainStats keeps the latest size,
 * centre, field and bone count in `last`. The delayed arrow check takes its numbers from that
 * record, so the chain has to be recorded first. A new arrow check replaces the one still pending.
 */
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { overlap, type Size } from '../../cards/layout/rects'
import { layoutStats } from '../../runtime/layout/layout'
import { countBones } from './bones'
import type Domino from './domino'
import type { Fit, FitQuery } from './fitter'
import type { ChainPlaces } from './geometry'

const ARROW_CHECK_MS = 700
const SETTLE_MS = 400
const SETTLE_TRIES = 6
const HARMLESS_PX = 4

const sizeText = ({ width, height }: Size) => `${Math.round(width)}x${Math.round(height)}`

/** Watches for a chain that misbehaves, and reports it. It changes nothing. */
export class Checks {
  /** How often a laid chain has moved as a whole, and how it did last. */
  readonly dominoChainInfo = { moves: 0, last: '' }
  private last = { size: 0, x: 0, y: 0, field: '', root: '', bones: 0, panel: '' }
  /**
   * Starts afresh when the bones become fewer or the panel changes its size, because growth and
   * jumps mean something only within one deal on one panel.
   */
  private deal = { sizes: [] as number[], jumps: 0, isReported: false }
  /**
   * The bone count at the last arrow report, which keeps the same count from being reported twice
   * in a row. No chain has -1 bones, so the first report passes.
   */
  private reportedAt = -1
  private cancel: End | undefined

  constructor(private readonly table: Domino) {}

  get centre(): string {
    return `${this.last.x},${this.last.y}`
  }

  chainStats(query: FitQuery, { size: exact, centre }: ChainPlaces, isReleased: boolean): void {
    const { last } = this
    const [size, x, y] = [Math.round(exact * 10) / 10, Math.round(centre.x), Math.round(centre.y)]
    const [field, panel] = [sizeText(query.field), sizeText(query.panel)]
    const [root, bones] = [query.tails[0]?.[0] ?? '', countBones(query.tails)]
    this.last = { size, x, y, field, root, bones, panel }
    if (bones < last.bones || panel !== last.panel) this.deal = { sizes: [], jumps: 0, isReported: false }
    const { deal, dominoChainInfo: info } = this
    // After 28, a size of 28.1 counts as growth, since it exceeds 28.05. With no size recorded yet
    // the value is compared with itself, so the first size is not growth.
    const hasGrown = size > (deal.sizes.at(-1) ?? size) + 0.05
    if (deal.sizes.at(-1) !== size) deal.sizes.push(size)
    if (bones < 2 || (size === last.size && x === last.x && y === last.y)) return
    info.moves++
    info.last = `bone ${last.size} -> ${size}, field ${last.field} -> ${field}, center ${last.x},${last.y} -> ${x},${y}`
    log(`domino chain: ${info.last}`)
    const isSame = !isReleased && size === last.size && root === last.root && field === last.field
    // At size 40 the centre may shift by 10px vertically or 12px sideways before it counts as a
    // jump. One jump per deal is tolerated; the second is reported.
    if (isSame && (Math.abs(y - last.y) > Math.max(4, size / 4) || Math.abs(x - last.x) > 12)) deal.jumps++
    if (deal.isReported || !this.table.game.newLayout || !(hasGrown || deal.jumps > 1)) return
    deal.isReported = true
    const what = hasGrown ? 'bone grew' : `center moved ${deal.jumps} times`
    slot('bugReport')?.(
      `domino chain: ${what} in one deal (bone ${deal.sizes.join(' -> ')}, bones ${bones}, field ${field})`,
    )
  }

  /** An overlap counts when it is seen twice on a table at rest. */
  checkArrows(fit: Fit, wait = ARROW_CHECK_MS, tries = SETTLE_TRIES, isSecondLook = false): void {
    const { scope, clock, panel } = this.table
    this.cancel?.()
    this.cancel = scope.after(clock, wait, () => {
      if (!panel.isConnected || document.hidden) return
      // Both looks draw on the same six tries, so a busy layout adds at most 6 x 400 ms to the two
      // waits of 700 ms. After that the look goes ahead anyway.
      if (layoutStats.busy && tries > 0) return this.checkArrows(fit, SETTLE_MS, tries - 1, isSecondLook)
      const found = this.worstOverlap()
      const { bones, size, field } = this.last
      if (!found || bones === this.reportedAt) return
      if (!isSecondLook) return this.checkArrows(fit, ARROW_CHECK_MS, tries, true)
      const text = `domino check: chain over ${found.side} arrow ${Math.round(found.depth)}px`
      if (fit.bad) return log(`${text} — no room at the smallest bone, not reported`)
      this.reportedAt = bones
      slot('bugReport')?.(`${text} (bones ${bones}, bone ${size}px, field ${field})`)
    })
  }

  private worstOverlap(): { side: string; depth: number } | undefined {
    const { game, field, tails } = this.table
    const shown = game.turn.turnOf.map(seat => game.view.getPositionOf(seat))
    // The pairs are sorted deepest first, so the first one over the limit is also the worst.
    return field.arrows
      .filter(([side]) => shown.includes(side))
      .flatMap(([side, arrow]) => tails.rects.map(bone => ({ side, depth: overlap(bone, arrow) })))
      .sort((one, another) => another.depth - one.depth)
      .find(({ depth }) => depth > HARMLESS_PX)
  }
}
