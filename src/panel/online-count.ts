import { type Follower, followRecord } from '../core/follow-record'
import { mapOf } from '../gate/read'
import { session } from '../gate/session'

/** Counts the people of a live record besides the user, also while no list shows them. */
export class OnlineCount {
  count = 0
  private key: string | undefined
  private held: Follower | undefined

  constructor(private readonly changed: () => void) {}

  follow(key: string | undefined): void {
    if (key === this.key) return
    this.key = key
    this.held?.release()
    this.held = key ? followRecord(key, value => this.take(mapOf(value))) : undefined
    this.take(new Map())
  }

  private take(people: ReadonlyMap<string, string>): void {
    const count = [...people.keys()].filter(id => id !== session.uid).length
    if (count === this.count) return
    this.count = count
    this.changed()
  }
}
