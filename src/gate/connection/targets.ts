import type { Clock } from '../../base/clock'
import { type Storage, type StoredKeys, stored } from '../../base/storage'
import { numberOf, recordOf } from '../read'
import type { Target, TargetGiven, Targets } from '../types'

declare module '../../base/storage' {
  interface StoredKeys {
    /** How fast each gate address opened: {"wss://m.site/_connect":{"ms":84,"ts":1793000000000}}. */
    'gate:speed': string
  }
}

interface Speed {
  ms: number
  /** When it was measured. */
  ts: number
}

/** The gate's addresses, the one in use, and what is known of each. */
export class TargetList {
  private targets: readonly Target[] = []
  private index = 0
  private readonly speeds = new Map<string, Speed>()
  /** Addresses that are passed over, and until when. */
  private readonly sickUntil = new Map<string, number>()

  constructor(
    private readonly clock: Clock,
    private readonly storage: Storage<StoredKeys> = stored,
  ) {}

  /** Takes the addresses, the most wanted first. */
  set(given: Targets): void {
    const entries = Array.isArray(given)
      ? (given as readonly (TargetGiven | null | undefined)[])
      : [given as TargetGiven]
    this.targets = entries
      .map(entry => (typeof entry === 'string' ? { url: entry } : (entry ?? {})))
      .map(({ url = '', priority = 0 }) => ({ url, priority }))
      .filter(target => target.url)
      .sort((a, b) => b.priority - a.priority)
    this.index = 0
    this.loadSpeeds()
  }

  get size(): number {
    return this.targets.length
  }

  get current(): Target | undefined {
    return this.targets[this.index]
  }

  get all(): readonly Target[] {
    return this.targets
  }

  use(target: Target | undefined): void {
    this.index = target ? Math.max(0, this.targets.indexOf(target)) : 0
  }

  /** Moves to the next address that is not passed over; from the top of the list when the current one did well. */
  advance(from: 'current' | 'top'): void {
    const start = from === 'top' ? -1 : this.index
    const round = this.targets.map((_, step) => (start + 1 + step) % this.targets.length)
    this.index = round.find(index => !this.isSick(this.targets[index])) ?? round[0] ?? 0
  }

  /** Those worth a dial: all of them when every one is passed over. */
  dialable(): readonly Target[] {
    const healthy = this.targets.filter(target => !this.isSick(target))
    return healthy.length > 0 ? healthy : this.targets
  }

  fastest(): Target | undefined {
    const dialable = this.dialable()
    const measured = dialable.filter(target => this.speeds.has(target.url))
    return measured.sort((a, b) => this.msOf(a) - this.msOf(b))[0] ?? dialable[0]
  }

  /** The measured time to open, in ms. */
  speedOf(url: string): Speed | undefined {
    return this.speeds.get(url)
  }

  areSpeedsFresh(ttl: number): boolean {
    const now = this.clock.now()
    return this.targets.every(({ url }) => Math.abs(now - (this.speeds.get(url)?.ts ?? Number.NEGATIVE_INFINITY)) < ttl)
  }

  recordSpeed(url: string, ms: number): void {
    this.speeds.set(url, { ms, ts: this.clock.now() })
    this.storage.setJson('gate:speed', Object.fromEntries(this.speeds))
  }

  connectionSpeeds(): Record<string, number> {
    return Object.fromEntries([...this.speeds].map(([url, { ms }]) => [url, ms]))
  }

  /** Passes over the current address for a while, if there is another. */
  punishCurrent(ms: number): void {
    if (this.targets.length > 1 && this.current) this.sickUntil.set(this.current.url, this.clock.now() + ms)
  }

  /** Every address with its speed, the fastest first and the unmeasured last. */
  bySpeed(): { url: string; ms: number | null; measuredAt: number | null }[] {
    return [...this.targets]
      .sort((a, b) => (this.msOf(a) === this.msOf(b) ? 0 : this.msOf(a) - this.msOf(b)))
      .map(({ url }) => ({ url, ms: this.speeds.get(url)?.ms ?? null, measuredAt: this.speeds.get(url)?.ts ?? null }))
  }

  /** How long each address is still passed over. */
  sickNodes(): Record<string, number> {
    const now = this.clock.now()
    return Object.fromEntries(
      [...this.sickUntil].map(([url, until]) => [url, until - now]).filter(([, ms]) => Number(ms) > 0),
    )
  }

  private isSick(target: Target | undefined): boolean {
    return !!target && (this.sickUntil.get(target.url) ?? 0) > this.clock.now()
  }

  private msOf(target: Target): number {
    return this.speeds.get(target.url)?.ms ?? Number.POSITIVE_INFINITY
  }

  private loadSpeeds(): void {
    for (const [url, entry] of Object.entries(recordOf(this.storage.json('gate:speed')))) {
      const ms = numberOf(recordOf(entry).ms)
      const ts = numberOf(recordOf(entry).ts)
      if (ms !== undefined && ts !== undefined) this.speeds.set(url, { ms, ts })
    }
  }
}
