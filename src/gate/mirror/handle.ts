import type { End } from '../../base/scope'
import type { Change, Handler, Subscription } from '../types'
import type { Audience, Reaction, Taker } from './listeners'
import { reactionOf } from './listeners'
import type { Mirror } from './mirror'

/**
 * One caller's hold on a topic. What the topic holds already comes first, as a replay at the end of the current turn,
 * so that the caller can finish setting itself up; changes that arrive before it wait in a queue.
 */
export class Handle implements Subscription, Taker {
  readonly state: Readonly<Record<string, unknown>>
  readonly release: End
  private readonly reaction: Reaction
  private released = false
  private queue: Change[] | undefined

  constructor(
    readonly topic: string,
    readonly minor: string | undefined,
    handler: Handler,
    private readonly mirror: Mirror,
    private readonly audience: Audience,
    onRelease: (handle: Handle) => void,
  ) {
    this.state = mirror.records(topic)
    const reaction = reactionOf(handler)
    this.reaction =
      minor === undefined ? reaction : record => (record === minor || record === 'DONE' ? reaction(record) : [])
    this.release = () => {
      if (this.released) return
      this.released = true
      this.queue = undefined
      onRelease(this)
    }
  }

  get(record = this.minor): unknown {
    return record === undefined ? undefined : this.state[record]
  }

  getMap(record = this.minor): ReadonlyMap<string, string> | undefined {
    return record === undefined ? undefined : this.mirror.getMap(`${this.topic}.${record}`)
  }

  take(change: Change): void {
    if (this.released) return
    if (this.queue) this.queue.push(change)
    else this.audience.dispatch(this.reaction, change)
  }

  /** Gives these changes at the end of the turn, and whatever comes until then behind them. */
  startWith(changes: Change[]): void {
    this.queue = changes
    queueMicrotask(() => {
      // A handler may cause further changes: they join the queue, so that the order holds.
      for (const change of changes) if (!this.released) this.audience.dispatch(this.reaction, change)
      this.queue = undefined
    })
  }
}
