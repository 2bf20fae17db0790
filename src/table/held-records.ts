import type { Clock } from '../base/clock'
import type { End } from '../base/scope'
import type { Change } from '../gate/types'

const CHECK_MS = 1000
/** Whoever is there sees these records grow by events; they come themselves only with a new connection. */
const GROWN_BY_EVENT = new Map([
  ['cardmove', 'cardmoves'],
  ['unflop', 'cardmoves'],
  ['addflops', 'flops'],
  ['bmove', 'battle'],
  ['dominomove', 'dominotails'],
  ['figmove', 'markers'],
])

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

  /** The names of what is held, by part. */
  get names(): ReadonlyMap<string, ReadonlySet<string>> {
    return this.held
  }

  /** A private part that told something before the line was lost says nothing yet. */
  get isPartMissing(): boolean {
    return [...this.awaited].some(([part, names]) => part && names.size > 0 && !this.hasPart(part))
  }

  heard({ type, minor, value, secret = '' }: Change): void {
    const grown = type === 'send' && GROWN_BY_EVENT.get(minor ?? '')
    if (grown) this.hold(grown, secret)
    if (type === 'send' || type === 'done') return
    if (minor === null) {
      this.awaitAnew(secret)
      return
    }
    if (value === '' || value === null) this.held.get(secret)?.delete(minor)
    else this.hold(minor, secret)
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

  /** What was to come again, and has not, is gone. */
  emptyAwaited(): void {
    this.stopWaiting?.()
    const gone = [...this.awaited]
    this.awaited.clear()
    for (const [part, names] of gone) if (names.size > 0) this.view.empty(part, [...names])
  }
}
