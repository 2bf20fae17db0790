import type { Clock } from '../base/clock'
import type { End } from '../base/scope'
import type { Change } from '../gate/types'

const CHECK_MS = 1000
/** Whoever is there sees the trick grow by events; its record comes only with a new connection. */
const ADDED_BY_EVENT = new Map([['cardmove', 'cardmoves']])

export interface HeldRecordsView {
  readonly clock: Clock
  /** The service has sent all that it keeps for this user. */
  isTold(): boolean
  /** Takes records off the table. `part` names the private part of the topic that they stood in; '' is the public one. */
  empty(part: string, records: readonly string[]): void
}

/**
 * Knows which records of a table hold something. On a new connection the service may send only what there is now, and
 * say nothing of what has gone meanwhile: an answered question, a banner, a hand that the user may no longer see.
 */
export class HeldRecords {
  private readonly held = new Map<string, Set<string>>()
  /** Those that have to come again, or are gone. */
  private readonly awaited = new Map<string, Set<string>>()
  private stopWaiting: End | undefined

  constructor(private readonly view: HeldRecordsView) {}

  has(record: string): boolean {
    return this.held.get('')?.has(record) ?? false
  }

  /** Whether a private part of the topic tells anything. */
  hasPart(part: string): boolean {
    return (this.held.get(part)?.size ?? 0) > 0
  }

  heard({ type, minor, value, secret = '' }: Change): void {
    const added = type === 'send' && ADDED_BY_EVENT.get(minor ?? '')
    if (added) this.hold(added, secret)
    if (type === 'send' || type === 'done') return
    if (minor === null) {
      this.awaitAnew(secret)
      return
    }
    this.hold(minor, secret)
    if (value === '' || value === null) this.held.get(secret)?.delete(minor)
  }

  /** What is held now, in one part of the topic or in all, counts only if it is told again. */
  awaitAnew(only?: string): void {
    for (const [part, names] of this.held) {
      if (only !== undefined && part !== only) continue
      this.awaited.set(part, new Set([...(this.awaited.get(part) ?? []), ...names]))
      names.clear()
    }
    if (this.awaited.size > 0) this.wait(false)
  }

  /** Takes the records of a private part off at once: it is the user's no more. What `successor` tells anew stays. */
  close(part: string, successor = ''): void {
    const kept = (successor && this.held.get(successor)) || new Set()
    const names = [...(this.held.get(part) ?? [])].filter(name => !kept.has(name))
    this.held.delete(part)
    this.awaited.delete(part)
    if (names.length > 0) this.view.empty(part, names)
  }

  end(): void {
    this.stopWaiting?.()
  }

  private hold(record: string, part: string): void {
    this.awaited.get(part)?.delete(record)
    const names = this.held.get(part) ?? new Set()
    this.held.set(part, names.add(record))
  }

  /** The records come together, but a seat's own ones only after the sign-in. */
  private wait(wasTold: boolean): void {
    this.stopWaiting?.()
    this.stopWaiting = this.view.clock.after(CHECK_MS, () => {
      const isTold = this.view.isTold()
      if (!wasTold || !isTold) this.wait(isTold)
      else this.emptyAwaited()
    })
  }

  private emptyAwaited(): void {
    const gone = [...this.awaited]
    this.awaited.clear()
    for (const [part, names] of gone) if (names.size > 0) this.view.empty(part, [...names])
  }
}
