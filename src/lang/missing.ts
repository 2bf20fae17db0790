/*
 * Collects keys and hands them to a callback in batches on a timer, up to a fixed total for the
 * object's lifetime.
 */
import type { Clock } from '../base/clock'

const REPORT_AFTER = 15_000
const KEYS_A_REPORT = 50
const KEYS_A_PAGE = 200

/** Tells the service, in batches, which phrases no dictionary has. */
export class MissingReports {
  private queue: string[] = []
  private reported = 0
  private pending = false

  constructor(
    private readonly clock: Clock,
    private readonly report: (keys: readonly string[]) => void,
  ) {}

  add(key: string): void {
    // Waiting and sent keys count together, and repeats are not filtered out here.
    if (this.reported + this.queue.length >= KEYS_A_PAGE) return
    this.queue.push(key)
    this.plan()
  }

  private plan(): void {
    if (this.pending) return
    this.pending = true
    // 120 keys added at once leave as 50, 50 and 20, fifteen seconds apart.
    this.clock.after(REPORT_AFTER, () => {
      this.pending = false
      const keys = this.queue.splice(0, KEYS_A_REPORT)
      this.reported += keys.length
      this.report(keys)
      if (this.queue.length > 0) this.plan()
    })
  }
}
