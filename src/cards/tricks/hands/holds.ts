import type { Clock } from '../../../base/clock'
import type { End, Scope } from '../../../base/scope'
import type { HandUpdate } from '../account'

interface Hold {
  queue: HandUpdate[]
  until: number
  flights: number
  endTimer: End | undefined
}

/** Keeps a hand as it is while cards fly to it, so that none shows before it has landed. */
export class HandHolds {
  private readonly holds = new Map<number, Hold>()

  constructor(
    private readonly clock: Clock,
    private readonly scope: Scope,
    private readonly apply: (update: HandUpdate) => void,
  ) {}

  /** Applies the update now, or when the hand is free. */
  offer(update: HandUpdate): void {
    const hold = this.holds.get(update.seat)
    if (hold) hold.queue.push(update)
    else this.apply(update)
  }

  hold(seat: number, ms: number): void {
    const hold = this.holds.get(seat) ?? { queue: [], until: 0, flights: 0, endTimer: undefined }
    this.holds.set(seat, hold)
    const now = this.clock.now()
    hold.until = Math.max(hold.until, now + ms)
    hold.flights++
    hold.endTimer?.()
    hold.endTimer = this.scope.after(this.clock, hold.until - now, () => this.flush(seat, hold))
  }

  /** One card has landed. */
  release(seat: number): void {
    const hold = this.holds.get(seat)
    if (!hold) return
    if (--hold.flights <= 0) {
      this.flush(seat, hold)
      return
    }
    const oldest = hold.queue.shift()
    if (oldest) this.apply(oldest)
  }

  /** The hand waits no longer, whatever still flies. */
  end(seat: number): void {
    const hold = this.holds.get(seat)
    if (hold) this.flush(seat, hold)
  }

  /** The newest update of each view counts: a public "?13" must not drop the private hand that came before it. */
  private flush(seat: number, { queue, endTimer }: Hold): void {
    endTimer?.()
    this.holds.delete(seat)
    const newest = queue.filter((update, index) => !queue.slice(index + 1).some(later => later.view === update.view))
    for (const update of newest) this.apply(update)
  }
}
