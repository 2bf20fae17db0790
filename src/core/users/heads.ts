import type { Clock } from '../../base/clock'
import { log } from '../../base/log'
import type { End } from '../../base/scope'

/** A person or club as the service describes it; fields beyond these belong to clubs. */
export interface UserHead {
  id?: unknown
  readonly [field: string]: unknown
}

export interface HeadsAnswer {
  heads: readonly UserHead[]
  /** Ids that the service does not know. */
  notfound: readonly string[]
}

export interface HeadReader {
  found(head: UserHead): void
  missing(id: string): void
  /** Nothing more will come for the id, for now. */
  settled(id: string): void
}

const GATHER_MS = 1000
const RETRY_MS = 30_000

/** Gathers ids for a second and asks for all of them at once. */
export class HeadBatch {
  private readonly ids = new Set<string>()
  /** Those of requests that are under way: a slow service is not asked for them again each second. */
  private readonly asked = new Set<string>()
  private timer: { end: End; isRetry: boolean } | undefined

  constructor(
    private readonly clock: Clock,
    private readonly ask: (ids: readonly string[]) => Promise<HeadsAnswer | undefined>,
    private readonly reader: HeadReader,
  ) {}

  has(id: string): boolean {
    return this.ids.has(id) || this.asked.has(id)
  }

  add(id: string, withinMs = GATHER_MS): void {
    this.ids.add(id)
    // Somebody new is waiting: a pending repeat need not take its full time.
    if (!this.timer || this.timer.isRetry || withinMs < GATHER_MS) this.needFetch(withinMs)
  }

  private needFetch(ms: number): void {
    this.timer?.end()
    const end = this.clock.after(ms, () => {
      this.timer = undefined
      void this.fetchBySet()
    })
    this.timer = { end, isRetry: ms === RETRY_MS }
  }

  private async fetchBySet(): Promise<void> {
    const asked = [...this.ids]
    if (asked.length === 0) return
    log(`/get_head ${JSON.stringify(asked)}`)
    this.ids.clear()
    for (const id of asked) this.asked.add(id)
    const answer = await this.ask(asked)
    for (const id of asked) this.asked.delete(id)
    if (answer) {
      for (const head of answer.heads) this.reader.found(head)
      for (const id of answer.notfound) this.reader.missing(id)
    } else {
      log(`/get_head ${asked} failed - повторим через 30с`)
      for (const id of asked) this.ids.add(id)
      if (!this.timer) this.needFetch(RETRY_MS)
    }
    for (const id of asked) this.reader.settled(id)
  }
}
