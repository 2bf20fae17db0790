import { DAY_MS, HOUR_MS } from '../../base/time'
import type { Content } from '../../lang/phrases'

export type HintType = 'big' | 'action' | 'hint' | 'click'

export interface HintRecord {
  id: string
  text?: Content
  title?: Content
  /** The longer explanation, for the window. */
  biginfo?: Content
  /** The text of the link to it. */
  details?: Content
  button?: { text: Content; action?(): unknown; data?: Readonly<Record<string, string | number>> } | undefined
  type?: HintType | undefined
  priority?: 'high' | 'normal' | 'low' | number | undefined
  /** How long a closed hint sleeps: "day", "2h". */
  frequency?: string | undefined
  /** It may stand there when nothing else does. */
  keeplast?: boolean | undefined
}

/** Until when a hint sleeps, ms. */
export type Next = number | 'done'

export interface KnownHint extends HintRecord {
  /** Its window was shown on this page. */
  showed?: boolean
}

const UNITS: Readonly<Record<string, number>> = { s: 1000, m: 60_000, h: HOUR_MS, d: DAY_MS }

export function getmsbyperiod(period = ''): number {
  const [, count, unit = ''] = /^(\d)([smhd])$/.exec(period) ?? []
  return period === 'day' ? DAY_MS : Number(count ?? 0) * (UNITS[unit] ?? 0)
}

export const orderOf = ({ priority }: HintRecord): number =>
  typeof priority === 'number' ? priority : priority === 'high' ? -100 : priority === 'low' ? 100 : 0

export interface QueueWorld {
  now(): number
  user(): string | undefined
  /** Keeps a mark beyond this page. */
  keep(id: string, next: Next): void
}

/** Which hint is due: of each type the most urgent one that is neither done nor asleep. */
export class HintQueue {
  readonly known = new Map<string, KnownHint>()
  /** By "<user>_<hint>". */
  readonly marks = new Map<string, Next>()
  readonly candidates = new Map<HintType, KnownHint>()
  fallback: KnownHint | undefined

  constructor(private readonly world: QueueWorld) {}

  add(record: HintRecord): void {
    const { id, text, title, biginfo } = record
    if (!id) return
    const hint = Object.assign(this.known.get(id) ?? { ...record }, { text, title, biginfo })
    this.known.set(id, hint)
    const next = this.marks.get(this.keyOf(id)) ?? 0
    if (next === 'done') return
    if (hint.keeplast) this.fallback ??= hint
    if (next > this.world.now()) return
    const type = hint.type ?? (hint.button ? 'action' : 'hint')
    const rival = this.candidates.get(type)
    if (!rival || orderOf(hint) < orderOf(rival)) this.candidates.set(type, hint)
  }

  clear(): void {
    this.candidates.clear()
    this.fallback = undefined
  }

  /** The hint that stands as a line. */
  get line(): KnownHint | undefined {
    return this.candidates.get('big') ?? this.candidates.get('action') ?? this.candidates.get('hint')
  }

  isDone(id: string): boolean {
    return this.marks.get(this.keyOf(id)) === 'done'
  }

  done(id: string): void {
    this.mark(id, 'done')
  }

  snooze({ id, frequency }: HintRecord): void {
    this.mark(id, this.world.now() + (getmsbyperiod(frequency) || DAY_MS))
  }

  private mark(id: string, next: Next): void {
    this.marks.set(this.keyOf(id), next)
    if (this.world.user()) this.world.keep(this.keyOf(id), next)
  }

  private keyOf(id: string): string {
    return `${this.world.user() ?? ''}_${id}`
  }
}
