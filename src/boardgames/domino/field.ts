/*
 * Measures the rectangle that the hands leave free, places the holder of the tails there, and
 * marks the chain dirty when that rectangle or the obstacles in it change. Resizes, hands and
 * turns come in through requestField. With the connector on, it asks for a layout pass, which
 * leads back to fitField; otherwise fitField runs at once. After the first fit the chain stays
 * hidden until the field has been quiet for a while or the layout has settled. The rects are kept
 * in the coordinates of the panel or the field, so each measure has to be converted before it is
 * compared.
 */
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { stored } from '../../base/storage'
import type { SeatPosition } from '../../cards/deck/host'
import { shownRect } from '../../cards/layout/measure'
import { hasSize, moved, type Rect, rectAt, type Size, union } from '../../cards/layout/rects'
import { layoutPass } from '../../runtime/layout/layout'
import { countBones } from './bones'
import type Domino from './domino'
import { BASE_SIZE, grown, isSimilar } from './geometry'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "0": the domino field does not follow the layout pass. */
    dominoconnector: string
  }
}

const SEATS_WAIT_MS = 500
/**
 * Without the connector, the field is measured again this long after each change until a measure
 * brings nothing new.
 */
const REFIT_MS = 1000
const SHOW_AFTER_MS = 250
const SHOW_AT_LATEST_MS = 1500
/** How much of a turn arrow the chain leaves free. */
const ARROW_TIP = 22

type Timer = 'retry' | 'show' | 'fallback'

/** The room that the hands leave to the chain, and what stands in it. */
export class Field {
  /** In the panel; none before the first fit. */
  rect: Rect | undefined
  inset = ''
  isShown = true
  /** Requests made during a step of the layout need no further pass. */
  isInStep = false
  private readonly wantsConnector = stored.get('dominoconnector') !== '0'
  private readonly timers = new Map<Timer, End>()
  private fittedPanel: Size | undefined
  /**
   * The obstacles of the last fit as text, so that a change is found by a plain comparison.
   */
  private obstacles = ''
  private isFitting = false
  private hasReported = false

  constructor(private readonly table: Domino) {}

  /** The field is fitted as a part of the table's layout pass. */
  get isConnector(): boolean {
    const { game } = this.table
    return this.wantsConnector && game.newLayout && layoutPass.enabled(game)
  }

  /** The chain is not laid on a table that is still settling. */
  get isWaiting(): boolean {
    return this.isConnector && !this.isShown
  }

  /** The turn arrows, in the field. */
  get arrows(): [SeatPosition, Rect][] {
    const arrows = Object.entries(this.table.layout.plan?.arrows ?? {})
    return arrows.map(([side, { rect }]) => [side as SeatPosition, this.fromPanel(rect)])
  }

  start(): void {
    const { scope, game, panel, backs } = this.table
    // mayGrow has to be set before the request, because without the connector the fit runs
    // immediately.
    const onResize = () => {
      backs.mayGrow = true
      this.requestField('resize')
    }
    const observer = new ResizeObserver(() => game.idle(onResize))
    observer.observe(panel)
    scope.add(() => observer.disconnect())
    scope.listen(game.areas.playArea, 'cardholder', () => this.requestField('hand'))
  }

  'watch_layout:after'(): void {
    this.fitField()
  }

  'watch_layout:settled'(): void {
    if (!this.isConnector) this.fitField()
    else if (this.rect) this.show()
  }

  /** What was held while nobody had the turn may move now. */
  route_arrows(seats: readonly number[]): void {
    if (seats.length > 0) this.requestField('turn')
  }

  requestField(reason: string): void {
    // With the connector the chain is drawn inside the layout pass, so this only asks for one.
    if (!this.isConnector) this.fitField()
    else if (!this.isInStep) this.table.layoutRequest(`domino${reason}`)
  }

  fitField(): void {
    const { game, chain, scope } = this.table
    // Drawing the chain can lead back here; the flag stops a second fit inside the first.
    if (scope.ended || (this.isFitting && this.isConnector)) return
    // Until seat 0 has a position there is no telling where the hands are, so the fit is tried
    // again in 500 ms.
    if (!game.view.getPositionOf(0)) {
      this.setTimer('retry', SEATS_WAIT_MS, () => this.requestField('wait'))
      return
    }
    // checkInset has to come first, since it is what marks the chain dirty after a change.
    if (!this.checkInset() || !chain.isDirty) return
    if (this.isConnector) this.renderGuarded()
    else chain.renderSoon()
  }

  fromScreen(rect: Rect): Rect {
    const { left, top } = this.table.panel.getBoundingClientRect()
    return this.fromPanel(moved(rect, -left, -top))
  }

  /** What the chain must keep clear of, in the field. */
  obstacleRects(size = BASE_SIZE): Rect[] {
    const { layout, holders } = this.table
    const { width = 0, height = 0 } = this.rect ?? {}
    // At size 40 the margin is 6 and the reach 28; at size 20 the margin stays at its minimum of
    // 4.
    const margin = Math.max(4, 0.15 * size)
    const reach = ARROW_TIP + margin
    // Each band runs along a whole edge of the field, from the edge to 28px past the outer side of
    // the arrow at size 40. The rest of the arrow may be covered.
    const bands = this.arrows.map(([side, { left, top, right, bottom }]) => {
      if (side === 'top') return rectAt(0, 0, width, top + reach)
      if (side === 'left') return rectAt(0, 0, left + reach, height)
      if (side === 'right') return rectAt(right - reach, 0, width - right + reach, height)
      return rectAt(0, bottom - reach, width, height - bottom + reach)
    })
    const { seats = {}, corners = [], panel = { width, height } } = layout.measures ?? {}
    const boxes = [...Object.values(seats).flatMap(({ plate }) => plate ?? []), ...corners.map(({ rect }) => rect)]
    const boneyard = !this.isPackYielding(panel) && shownRect(holders.pack.backs.badge)
    // Plates and corners are measured in the panel, but the boneyard on the screen, hence the two
    // conversions.
    const things = [...boxes.map(box => this.fromPanel(box)), ...(boneyard ? [this.fromScreen(boneyard)] : [])]
    // An arrow far outside the field gives a band of negative size: a top of -40 with a reach of
    // 28 makes a height of -12. The bands contain the margin already, so just the other things are
    // grown.
    return [...bands.filter(hasSize), ...things.map(box => grown(box, margin))]
  }

  /** On an upright table of two it is the boneyard that makes way, once. With more players it has no other place. */
  isPackYielding({ width, height }: Size): boolean {
    const { game, hooks } = this.table
    return height > width && game.seats.maxPlayers === 2 && !hooks.dominoPackAway
  }

  hide(): void {
    if (!this.table.game.newLayout) return
    this.isShown = false
    this.table.tails.tailHolder.classList.add('settling')
    this.setTimer('fallback', SHOW_AT_LATEST_MS, () => this.show())
  }

  restartShowTimer(): void {
    // Each change puts the showing off by another 250 ms: changes at 0, 200 and 400 show the chain
    // at 650. The fallback is not put off, so it limits the wait to 1500 ms.
    if (!this.isShown) this.setTimer('show', SHOW_AFTER_MS, () => this.show())
  }

  private show(): void {
    const { tails, chain } = this.table
    for (const name of ['show', 'fallback'] as const) this.timers.get(name)?.()
    if (this.isShown) return
    // Set before the fit below, because isWaiting holds the chain back as long as this is false.
    this.isShown = true
    tails.tailHolder.classList.remove('settling')
    log('domino chain: shown — field settled')
    if (chain.isDirty && this.isConnector) this.fitField()
  }

  /** False on a table without a size. */
  private checkInset(): boolean {
    const { game, panel, tails, chain } = this.table
    const size = { width: panel.clientWidth, height: panel.clientHeight }
    if (!size.width || !size.height) return false
    // With nobody on turn and more than two bones down, the field keeps its place although the
    // hands change, so the chain does not move. The next turn asks for a new fit through
    // route_arrows.
    const isBetweenTurns = game.turn.turnOf.length === 0 && countBones(tails.bones) > 2
    if (!(game.newLayout && isBetweenTurns && isSimilar(this.fittedPanel, size))) {
      this.fittedPanel = size
      this.setRect(this.freeRect(size), size)
    }
    const boxes = game.newLayout ? this.obstacleRects() : []
    // Whole pixels, so that a shift of a fraction does not have the chain laid again.
    const obstacles = boxes.map(({ left, top, width, height }) => [left, top, width, height].map(Math.round)).join(' ')
    // Only ever sets the mark: a chain that was dirty before stays so.
    chain.isDirty ||= obstacles !== this.obstacles
    this.obstacles = obstacles
    return true
  }

  private freeRect({ width, height }: Size): Rect {
    const { panel, holders, layout, game } = this.table
    const origin = panel.getBoundingClientRect()
    const handAt = (position: SeatPosition) => {
      const rect = shownRect(holders.at(position)?.holder)
      // The classic spiral knows no obstacles, so its field keeps off the plates as well.
      const plate = game.newLayout ? undefined : layout.measures?.seats[position]?.plate
      return union([rect && moved(rect, -origin.left, -origin.top), plate].filter(box => box !== undefined))
    }
    // A missing hand gives -1 + 1 = 0 and on the far side width + 1 - 1 = width, which is the edge
    // of the panel. A left hand ending at 80 moves the field to 81, one pixel clear of it.
    const left = Math.round(Math.max(0, (handAt('left')?.right ?? -1) + 1))
    const top = Math.round(Math.max(0, (handAt('top')?.bottom ?? -1) + 1))
    const right = Math.round(Math.min(width, (handAt('right')?.left ?? width + 1) - 1))
    const bottom = Math.round(Math.min(height, (handAt('bottom')?.top ?? height + 1) - 1))
    return rectAt(left, top, right - left, bottom - top)
  }

  private setRect(rect: Rect, { width, height }: Size): void {
    const { tails, chain } = this.table
    // In the order of CSS: top, right, bottom, left. In a panel of 800x600, a field from 81,61 to
    // 699,520 gives 61px 101px 80px 81px.
    const inset = [rect.top, width - rect.right, height - rect.bottom, rect.left].map(px => `${px}px`).join(' ')
    // The same inset in a resized panel is still another field, so width and height are compared
    // too.
    if (inset === this.inset && rect.width === this.rect?.width && rect.height === this.rect.height) return
    log(`domino field: inset ${this.inset || '-'} -> ${inset}`)
    // Has to be asked before rect is set, as just the first field hides the chain.
    if (!this.rect) this.hide()
    this.restartShowTimer()
    this.rect = rect
    this.inset = tails.tailHolder.style.inset = inset
    chain.isDirty = true
    if (!this.isConnector) this.setTimer('retry', REFIT_MS, () => this.fitField())
  }

  /** A throw would switch the whole table's layout pass off. */
  private renderGuarded(): void {
    this.isFitting = true
    try {
      this.table.chain.renderChain()
    } catch (failure) {
      const text = `domino connector: render failed — ${messageOf(failure)}`
      log(text)
      // Every failure is logged, but one report per table is enough, since the same failure can
      // return with each pass.
      if (!this.hasReported) slot('bugReport')?.(text)
      this.hasReported = true
    } finally {
      this.isFitting = false
    }
  }

  private fromPanel(rect: Rect): Rect {
    return moved(rect, -(this.rect?.left ?? 0), -(this.rect?.top ?? 0))
  }

  private setTimer(name: Timer, ms: number, task: () => void): void {
    const { scope, clock } = this.table
    // Ends the pending timer of the same name first, so there is at most one of each kind.
    this.timers.get(name)?.()
    this.timers.set(name, scope.after(clock, ms, task))
  }
}
