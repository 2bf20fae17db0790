import { log } from '../../base/log'
import type { End, Scope } from '../../base/scope'
import { layoutPass, layoutStats, type PassName } from '../../runtime/layout/layout'
import type { Cardholder } from '../holder/cardholder'
import type { Cards } from '../tricks/cards'
import { handLeftEdge, sideInnerEdge } from './hands'
import { type MeasuredTable, measure } from './measure'
import { type Measures, SIDES } from './measures'
import { type Plan, planLayout } from './plan'
import { type WrittenTable, write } from './write'

/** Told before and after every pass, for those who place things of their own on the table. */
export interface LayoutHook {
  reason: string
  pass: PassName
  readonly rects: string
}

declare module '../../table/watcher' {
  interface TableEvents {
    'layout:before': LayoutHook
    'layout:after': LayoutHook
  }
}

const MOST_CHAINED = 5
const SETTLE_AFTER = 450
/** The font's digits differ by parts of a pixel, so a running clock changes its plate's width every second. */
const CLOCK_WOBBLE = 2
const RESERVE_SETTLES_IN = 350

type View = MeasuredTable &
  WrittenTable &
  Pick<Cards, 'clock' | 'spots' | 'corners' | 'reveal' | 'counters' | 'layoutStep' | 'layoutRects' | 'layoutRequest'>

/** Runs the passes that lay a card table out: what changes its structure, then measure, plan, write. */
export class Layout {
  /** What the latest pass found and did. */
  measures: Measures | undefined
  plan: Plan | undefined
  private inPass = false
  private isPlacing = false
  private isAdjustDue = false
  private pendingReason: string | undefined
  private chainCount = 0
  private endSettle: End | undefined
  private endReserveWait: End | undefined

  constructor(
    private readonly view: View,
    private readonly scope: Scope,
  ) {}

  start(): void {
    const { game, panel } = this.view
    layoutPass.attach(this.view)
    // A direct pass from inside the observer would resize what it observes.
    const onBoxResize = () => this.request('box')
    const sizes = new WeakMap<Element, DOMRectReadOnly>()
    const boxes = new ResizeObserver(entries => {
      for (const { target, contentRect: size } of entries) {
        const known = sizes.get(target)
        if (known && known.height === size.height && Math.abs(known.width - size.width) < CLOCK_WOBBLE) continue
        sizes.set(target, size)
        game.idle(onBoxResize)
      }
    })
    for (const box of panel.querySelectorAll('.play_box')) boxes.observe(box)
    this.scope.add(() => boxes.disconnect())
  }

  onafterlayout(): void {
    this.request('seats')
  }

  watchResize(): void {
    if (!document.documentElement.classList.contains('keyboardup')) this.request('resize')
  }

  watch_cardholderidle(): void {
    this.request('idle')
  }

  request(reason: string): void {
    if (this.scope.ended) return
    if (layoutPass.enabled(this.view.game)) layoutPass.schedule(this.view, reason)
    else if (this.inPass) this.pendingReason ??= reason
    else this.oldPass(reason)
  }

  /** One pass of the scheduler, which falls back to direct passes when it throws. */
  step(reason: string): void {
    if (this.scope.ended) return
    if (!this.hook('layout:before', reason, 'new')) throw new Error('layout:before failed')
    this.runPass()
    if (!this.hook('layout:after', reason, 'new')) throw new Error('layout:after failed')
  }

  /** Only the geometry, before the next frame: a hand or the size of the cards has changed. */
  adjustSoon(): void {
    if (this.isAdjustDue) return
    this.isAdjustDue = true
    queueMicrotask(() => {
      this.isAdjustDue = false
      this.adjust()
    })
  }

  adjust(): void {
    if (this.isPlacing || this.scope.ended) return
    const { view, plan: last } = this
    const measures = measure(view, view.spots.modelTops)
    if (!measures) return
    this.isPlacing = true
    try {
      const plan = planLayout(measures, last)
      this.measures = measures
      this.plan = plan
      layoutStats.note('trick', 'pass', view.game)
      write(view, measures, plan, last)
      view.spots.placeSpots()
      view.plates.fitToMeasures()
      this.followPlan(plan, last)
      this.recheckHolderSizes()
    } finally {
      this.isPlacing = false
    }
  }

  /** Changes whenever anything on the table has moved. */
  rects(): string {
    const { trickBox, trickLast } = this.view.holders
    const { measures } = this
    const holders = this.holders.map(holder => `${boxOf(holder.holder)}:${Math.round(holder.left)}:${holder.count}`)
    const edges = SIDES.map(side => Math.round((measures && sideInnerEdge(measures, side)) ?? -1))
    const edge = Math.round(measures ? handLeftEdge(measures) : 0)
    return [...holders, boxOf(trickBox), boxOf(trickLast), `edge:${edge}`, `side:${edges}`].join('|')
  }

  /** Like `rects`, but blind to what changes with every card that is played. */
  signature(): string {
    const { panel, holders } = this.view
    const hands = holders.cardHolder.map(({ holder, orientation }) => {
      const { left, top, height } = holder.getBoundingClientRect()
      return height === 0 ? '0' : orientation === 'side' ? `l${Math.round(left)}` : `t${Math.round(top)}`
    })
    const { unifiedWidth, unifiedHeight } = holders.cards
    return [`${Math.round(unifiedWidth)}x${Math.round(unifiedHeight)}`, boxOf(panel), ...hands].join('|')
  }

  private get holders(): Cardholder[] {
    const { cardHolder, lastMove, cardMove } = this.view.holders
    return [...cardHolder, ...lastMove, ...cardMove]
  }

  private oldPass(reason: string): void {
    this.inPass = true
    try {
      layoutPass.setPass('old')
      this.hook('layout:before', reason, 'old')
      this.runPass()
      this.armSettle()
      this.hook('layout:after', reason, 'old')
    } finally {
      this.inPass = false
    }
    const next = this.pendingReason
    this.pendingReason = undefined
    if (next === undefined || ++this.chainCount > MOST_CHAINED) this.chainCount = 0
    else requestAnimationFrame(() => this.request(next))
  }

  private runPass(): void {
    const { view } = this
    if (!view.panel.isConnected) return
    view.sidePanel.checkSidePanel()
    view.counters.checkSeatCounters()
    view.plates.check()
    view.corners.placeCompass()
    view.spots.placeHands()
    this.adjust()
    view.game.ext.auction_center?.checkPosition?.()
    view.game.input.dragInfo?.remeasure()
    view.reveal.armQuietReveal()
    for (const holder of view.table.allCardHolders) holder.checkInvariants()
  }

  /** A direct pass has no scheduler that looks again. */
  private armSettle(): void {
    this.endSettle?.()
    this.endSettle = this.scope.after(this.view.clock, SETTLE_AFTER, () => {
      this.adjust()
      this.hook('layout:after', 'settle', 'old')
    })
  }

  private hook(name: 'layout:before' | 'layout:after', reason: string, pass: PassName): boolean {
    const cards = this.view
    return layoutPass.hook(cards.game, name, {
      reason,
      pass,
      cards,
      get rects() {
        return cards.layoutRects()
      },
    })
  }

  /** What a plan changes beyond the styles that it has written. */
  private followPlan(plan: Plan, last: Plan | undefined): void {
    const { table, holders, clock, corners } = this.view
    if (plan.reserves.bottom !== last?.reserves.bottom || plan.reserves.top !== last.reserves.top) {
      this.endReserveWait?.()
      this.endReserveWait = this.scope.after(clock, RESERVE_SETTLES_IN, () => this.request('reserve'))
    }
    if (plan.cornerRoom !== last?.cornerRoom) corners.placeCompass()
    const { height } = plan.sideReserve
    const assumed = holders.cards.pinnedAssumed
    if (table.maxPlayers === 3 && height > (last?.sideReserve.height ?? 0) && height > assumed) {
      log(`side reserve ${height}px > assumed ${assumed}px — resize cards`)
      holders.cards.onresize(undefined, true)
    }
  }

  /** A holder does not notice by itself that it has only moved. */
  private recheckHolderSizes(): void {
    for (const holder of this.view.table.allCardHolders) if (holder.isOpened()) holder.sizeControl('moved')
  }
}

function boxOf(element: Element): string {
  const { left, top, width, height } = element.getBoundingClientRect()
  return [left, top, width, height].map(Math.round).join()
}
