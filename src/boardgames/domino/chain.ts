/*
 * Turns the state of the table into places for the bones and moves them there. A render gathers
 * the measures into one query, which goes to the classic layout or to the fitter; the places found
 * are then applied, and the hands, arrows and boneyard adapt to the chain. A render of the newer
 * layout may end without drawing, when the field is hidden or the backs change size first; the
 * chain then stays dirty for a later render. Each bone remembers its transform, so that an
 * unchanged one is left alone.
 */
import { log } from '../../base/log'
import { clamp } from '../../base/numbers'
import { shownRect } from '../../cards/layout/measure'
import { middleX, middleY, moved, overlap, type Rect } from '../../cards/layout/rects'
import { animate } from '../../runtime/animation/animate'
import { layoutStats } from '../../runtime/layout/layout'
import { countBones, dominocardstr } from './bones'
import { Checks } from './checks'
import { layClassic } from './classic'
import type Domino from './domino'
import { type FitQuery, Fitter } from './fitter'
import { BASE_SIZE, type ChainPlaces, grown, type Placed } from './geometry'
import type { Item } from './tails'

const FLIGHT_MS = 200
const SHIFT_MS = 250
const REFIT_MS = 120

/**
 * The rounding gives equal places equal text, which put relies on to recognise a bone that has not
 * moved.
 */
const transformAt = (x: number, y: number, scale: number) =>
  `translate( ${x.toFixed(2)}px,${y.toFixed(2)}px )${scale === 1 ? '' : ` scale(${scale.toFixed(4)})`}`

/**
 * When the range is inverted, because the hand is smaller than the bone, the middle is taken: from
 * 10 to 4 gives 7.
 */
const within = (value: number, from: number, to: number) => (from > to ? (from + to) / 2 : clamp(value, from, to))

/** Brings the bones to the places that a layout finds for them. */
export class Chain {
  /**
   * The drawn chain is out of date. Applying places clears it, and so does a frozen layout that
   * still holds.
   */
  isDirty = false
  /** The bones are smaller than they might be. */
  isShrunk = false
  /**
   * Once set it stays until the chain has fewer bones; otherwise arrows that have made way would
   * come back and be touched again.
   */
  isOverArrow = false
  /** Bones in the chain when it was last laid. */
  laid = 0
  readonly checks: Checks
  private readonly fitter = new Fitter()
  /** A first chain that must shrink waits once for the table to settle. */
  private mayWait = true
  /**
   * Any render clears this, so several requests before the idle moment lead to one render, and a
   * direct render makes a waiting one needless.
   */
  private isDue = false
  /** The transform of each bone at the last layout: one that a new tails text has rebuilt glides from there. */
  private places = new Map<string, string | undefined>()

  constructor(private readonly table: Domino) {
    this.checks = new Checks(table)
  }

  renderSoon(): void {
    this.isDirty = this.isDue = true
    this.table.game.idle(this.renderIfDue)
  }

  renderChain(): void {
    const { game, field, tails, backs, holders, panel } = this.table
    const { rect } = field
    const cardHeight = holders.cards.unifiedHeight
    // The order matters: if the measures are not usable yet, the request is used up but the chain
    // stays marked as dirty.
    this.isDue = false
    this.isDirty = true
    if (!rect || rect.width <= 0 || rect.height <= 0 || !cardHeight || field.isWaiting) return
    const query: FitQuery = {
      field: rect,
      panel: { width: panel.clientWidth, height: panel.clientHeight },
      cardHeight,
      tails: tails.bones,
      hasTargets: game.isPlayer || game.roles.canOperate,
      hasTurn: game.turn.turnOf.length > 0,
      // A function and not a list, since the obstacles depend on the bone size being tried.
      obstacles: size => field.obstacleRects(size),
    }
    if (game.newLayout) this.layoutChain(query)
    else {
      const places = layClassic(rect, query.tails, cardHeight, query.hasTargets)
      this.checks.chainStats(query, places, false)
      this.apply(places)
      backs.chooseBackScale()
    }
  }

  /**
   * An arrow function keeps its object when it is handed over as a callback.
   */
  private readonly renderIfDue = () => this.isDue && this.renderChain()

  private layoutChain(query: FitQuery): void {
    const { field, backs, hooks, scope, clock, tails } = this.table
    // Bones that a new tails text has rebuilt have no rect yet, so they force a layout even when
    // the fitter is frozen.
    const isAllPlaced = tails.items.flat().every(({ rect }) => rect)
    if (!backs.isPending && isAllPlaced && this.fitter.isFrozen(query)) {
      this.isDirty = false
      return
    }
    const fit = this.fitter.fit(query)
    const { isPending } = backs
    // Only the first layout to get this far can wait, because the next line clears the permission
    // whatever the outcome.
    const waits = this.mayWait && fit.isShrunk && layoutStats.busy && field.isConnector
    backs.isPending = this.mayWait = false
    this.isShrunk = fit.isShrunk
    // A fit is drawn only if nothing else comes first: a wait for the table, a refit of the field
    // after the backs have changed, or backs that shrink in place of the bones. In those cases it
    // is dropped without being remembered, so it does not bind later fits.
    if (waits) field.hide()
    else if (isPending) scope.after(clock, REFIT_MS, () => field.fitField())
    else if (!(fit.isShrunk && backs.makeRoom())) {
      this.fitter.remember(query, fit)
      hooks.dominoBoneW = fit.size
      this.checks.chainStats(query, fit, fit.isReleased)
      this.apply(fit)
      // Must follow apply, as it tests the bones at their new places, and precede chooseBackScale,
      // which reads isOverArrow.
      this.checkNeighbours(query, fit.size)
      backs.chooseBackScale()
      this.checks.checkArrows(fit)
    }
  }

  private apply({ placed, size }: ChainPlaces): void {
    const { tails, field } = this.table
    for (const place of placed) {
      const bone = tails.items[place.tail]?.[place.index]
      // A place without a bone at its index is where the next one may go, so the tail's target is
      // put there.
      this.put(bone ?? tails.target(place.tail), place, size / BASE_SIZE)
      bone?.holder.classList.add('shown')
    }
    // The pips are sorted for the key, so a bone is found again even if it now reads 65 where it
    // was 56.
    this.places = new Map(tails.items.flat().map(({ value, applied }) => [dominocardstr(value), applied]))
    this.isDirty = false
    field.restartShowTimer()
    this.showTargets()
  }

  private showTargets(): void {
    this.table.tails.showTargets()
    // A drag in progress has measured the targets before they moved.
    this.table.game.input.dragInfo?.remeasure()
  }

  /**
   * Bones from a hand fly in, shown bones glide, and whatever is placed for the first time or in a
   * hidden field jumps. A bone still in flight is sent on as another flight.
   */
  private put(item: Item, { box, orientation }: Placed, scale: number): void {
    const { field, game } = this.table
    const { holder, flyIn } = item
    const applied = item.applied ?? this.recall(item)
    const transform = transformAt(box.left, box.top, scale)
    // Clearing flyIn makes sure that a bone leaves the hand only once.
    Object.assign(item, { rect: box, applied: transform, flyIn: undefined })
    holder.dataset.orientation = orientation
    if (flyIn) this.setStartPosition(holder, box, flyIn, scale)
    else if (transform === applied) return
    if (flyIn || item.flying > 0) {
      // A count and not a flag: a second flight may be ordered before the first has landed, and
      // the bone is at rest only when all have.
      item.flying++
      void animate.to(holder, { transform, opacity: 1, duration: FLIGHT_MS, far: true, chain: game }).then(() => {
        item.flying--
        this.showTargets()
      })
    } else if (applied && item.value && field.isShown)
      void animate.to(holder, { transform, duration: SHIFT_MS, far: true })
    else animate.set(holder, { transform, opacity: 1 })
  }

  private recall({ holder, value, flyIn }: Item): string | undefined {
    const transform = !flyIn && this.table.field.isShown ? this.places.get(dominocardstr(value)) : undefined
    // Puts the rebuilt element where the old one stood, so that the following animation has a
    // start to glide from.
    if (transform) animate.set(holder, { transform, opacity: 1 })
    return transform
  }

  /** A bone leaves a closed hand at the point nearest to its goal, from under the plate, whose layer is higher. */
  private setStartPosition(holder: HTMLElement, goal: Rect, start: NonNullable<Item['flyIn']>, scale: number): void {
    const layer = this.table.tails.tailHolder.getBoundingClientRect()
    // The start is given in screen coordinates, while transforms count from the corner of the tail
    // layer.
    const from = moved(start.from, -layer.left, -layer.top)
    const [halfX, halfY] = [goal.width / 2, goal.height / 2]
    // For a closed hand from 100 to 400, a bone 60 wide and a goal at 600, the middle is held
    // between 130 and 370 and so starts at 370. From an open hand the bone starts in the middle of
    // its own rect.
    const x = start.isClosed ? within(middleX(goal), from.left + halfX, from.right - halfX) : middleX(from)
    const y = start.isClosed ? within(middleY(goal), from.top + halfY, from.bottom - halfY) : middleY(from)
    animate.set(holder, { transform: transformAt(x - halfX, y - halfY, scale), opacity: start.isClosed ? 0 : 1 })
  }

  /** The turn arrows and the boneyard make way for a chain that comes near. */
  private checkNeighbours({ panel: size, tails: bones }: FitQuery, boneSize: number): void {
    const { hooks, tails, field, moves, holders, game } = this.table
    const count = countBones(bones)
    // Fewer bones than before mean that the chain has been taken back or begun anew, so the arrows
    // and the boneyard get their places back.
    if (count < this.laid) {
      this.isOverArrow = hooks.dominoPackAway = false
      moves.checkPackPosition()
    }
    this.laid = count
    const { rects } = tails
    const touches = (box: Rect) => rects.some(bone => overlap(bone, box) > 0)
    // Arrows already drawn at a changed scale are not tested again; the earlier answer stands.
    if (!hooks.arrowScale) this.isOverArrow ||= field.arrows.some(([, arrow]) => touches(arrow))
    const pack = field.isPackYielding(size) && holders.pack
    const boneyard = pack && (shownRect(pack.backs.badge) ?? shownRect(pack.holder))
    // The margin grows with the bones: at a size of 40, the boneyard's rect is grown by 30 before
    // it is tested.
    if (!boneyard || !touches(grown(field.fromScreen(boneyard), 0.75 * boneSize))) return
    log(`domino pack: chain came close — moved to the corner (bones ${count})`)
    // Set before the pack is placed, and kept until the chain has fewer bones.
    hooks.dominoPackAway = true
    moves.checkPackPosition()
    game.watcher.call('layout:request', 'dominopack')
  }
}
