import type { Clock } from '../../base/clock'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { toast } from '../../runtime/kit/toast'
import { type Draggable, elementOf } from './marks'

/** The module of effects fills these when it has loaded; until then hints show nothing. */
declare module '../../base/slots' {
  interface Slots {
    bounce(element: HTMLElement, delay?: number): void
    shake(element: HTMLElement): void
    arrowHint(
      from: HTMLElement,
      to: HTMLElement,
      options: { delay?: number; sticky?: boolean; onclick?: () => void },
    ): { remove(): void } | undefined
  }
}

export interface HintTable {
  readonly clock: Clock
  /** False while the user's seat has a clock that does not count down. */
  isMyTimeRunning(): boolean
}

/** One press beside the mark is forgiven for so long. */
const FIRST_MISS_MS = 10_000
const TOAST_AFTER_MS = 30_000

/** Shows what can move, to a user who presses elsewhere or waits long. */
export class Hints {
  startTime = 0
  missCount = 0
  nextHintAt = 0
  private intervalMs = 0
  private hintTimer: End | undefined

  constructor(
    private readonly table: HintTable,
    private readonly drags: ReadonlySet<Draggable>,
  ) {}

  /** A move begins; `isArmed` false: the first periodic hint waits for a miss. */
  begin(bounceInterval = 0, isArmed = true): void {
    this.missCount = 0
    this.startTime = this.table.clock.now()
    this.intervalMs = bounceInterval * 1000
    this.nextHintAt = this.intervalMs && isArmed ? this.startTime + this.intervalMs / 2 : 0
  }

  startTimer(): void {
    this.stopTimer()
    this.hintTimer = this.table.clock.every(1000, () => this.tick())
  }

  stopTimer(): void {
    this.hintTimer?.()
  }

  checkBounce(force = false): void {
    if (this.drags.size === 0) return
    const now = this.table.clock.now()
    if (++this.missCount === 1 && !force && now - this.startTime < FIRST_MISS_MS) return
    const order = (element: Draggable) => Number(element.dataset.order) || 0
    const elements = [...this.drags].sort((a, b) => order(a) - order(b))
    const step = Math.min(200 / elements.length, 50)
    elements.forEach((element, index) => slot('bounce')?.(element, index * step))
    if (elements.length === 1) pointAtTargets(elements[0]!)
    this.nextHintAt = this.intervalMs && now + this.intervalMs
  }

  private tick(): void {
    const now = this.table.clock.now()
    if (!this.nextHintAt || now < this.nextHintAt || this.drags.size === 0 || !this.table.isMyTimeRunning()) return
    this.checkBounce(true)
    if (now - this.startTime >= TOAST_AFTER_MS) toast('{Yourmove}', { narrow: true })
  }
}

function pointAtTargets(element: Draggable): void {
  const entries = element.dropHolders ?? []
  if (entries.length < 2 || entries.length > 4) return
  entries.map(elementOf).forEach((target, index) => {
    if (target?.isConnected) slot('arrowHint')?.(element, target, { delay: 150 + 120 * index })
  })
}
