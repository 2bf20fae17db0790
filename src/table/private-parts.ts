import type { Change } from '../gate/types'

/** What these records mean to the user depends on their seat or role, which may be told later than they are. */
const FOR_WHOM =
  /^(?:hands|(?:one)?bidbox|(?:one|open|chio)?move|dialog|inquiry|waitcontinue|bidexplain|claim|chiohand_\d|chiomarkers)$/

export interface PrivatePartsView {
  /** The names of the records that hold something, by part; '' is the public one. */
  readonly held: ReadonlyMap<string, ReadonlySet<string>>
  /** Whether the user's seat and role let them hear the part, and this record of it. */
  mayHear(part: string, record?: string): boolean
  /** Whether the part is that of a seat that the user plays for. */
  isOwn(part: string): boolean
  /** Tells the table what the record holds, or nothing in its place. */
  tell(part: string, record: string, isGone?: boolean): void
}

/**
 * Knows which private parts of its topic a table may hear. The service sends what it thinks the user may see, but the
 * user's seat or role may be told before or after that, and something may still be on its way.
 */
export class PrivateParts {
  /** The user has lost them. They stay closed until the service tells something new there. */
  private readonly closed = new Set<string>()
  private isRetellDue = false

  constructor(private readonly view: PrivatePartsView) {}

  isOpen(part: string, record?: string): boolean {
    return !part || (!this.closed.has(part) && this.view.mayHear(part, record))
  }

  heard({ secret, value }: Change): void {
    if (secret && value && this.closed.delete(secret)) this.retell()
  }

  /** Takes off the table what the user has lost. */
  close(isLost: (part: string) => boolean): void {
    const { closed, view } = this
    for (const part of closed) if (view.isOwn(part)) closed.delete(part)
    for (const [part, names] of view.held) {
      if (!part || closed.has(part) || !isLost(part)) continue
      closed.add(part)
      for (const name of names) view.tell(part, name, true)
    }
  }

  /** All that the service has told on a new connection is the user's, whoever they were before. */
  openAll(): void {
    if (this.closed.size === 0) return
    this.closed.clear()
    this.retell()
  }

  /** Tells again, after the record under way, what means something else to the user now. */
  retell(): void {
    if (this.isRetellDue) return
    this.isRetellDue = true
    queueMicrotask(() => {
      this.isRetellDue = false
      // What everybody is told comes first: it gives way to what the user is told.
      for (const [part, names] of [...this.view.held].sort(([one], [other]) => one.localeCompare(other))) {
        if (!this.isOpen(part)) continue
        for (const name of [...names]) if (part || FOR_WHOM.test(name)) this.view.tell(part, name)
      }
    })
  }
}
