/*
 * Judges each new card size against what it was solved from. `note` compares a solve at once with
 * the one before it, and also keeps an early solve that a timer later compares with the latest.
 * Both checks end in `report`, which logs the finding and passes it to the table's hook.
 */
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import type { CardHost } from './host'

/** What a card size was solved from, each as a short text. Equal signatures should give equal sizes. */
export type Signature = Record<
  'panel' | 'opened' | 'compact' | 'cards' | 'players' | 'deck' | 'names' | 'seats' | 'pinned' | 'predict',
  string
>

export interface Solve {
  height: number
  signature: Signature
  avatars: number
  /** The table did not know its players and hands yet. */
  pregame: boolean
}

const CHURN_MS = 5000
const FIRST_FRAME_MS = 2500

/**
 * Values are joined in the order in which the object's keys were set, so signatures to be compared
 * must be built in the same order.
 */
const textOf = (signature: Signature) => Object.values(signature).join('|').replace(/\|$/, '')
/** The panel is "<width>x<height>/<free height>". */
const frameOf = ({ panel, deck, players }: Signature) => [panel.split('/')[0], deck, players].join()

/** Notices cards that change their size for no reason, and a first frame that was far from the settled one. */
export class SizeWatch {
  private recent: (Solve & { time: number })[] = []
  private latest: Solve | undefined
  private first: Solve | undefined
  private endFirstTimer: End | undefined

  constructor(private readonly table: Pick<CardHost, 'clock' | 'scope' | 'hooks'>) {}

  note(solve: Solve): void {
    const { clock, scope } = this.table
    // Must run before `latest` is replaced, since it compares the solve with the previous one.
    this.checkChurn(solve, clock.now())
    this.latest = solve
    // A pregame solve gives way to the next one, which starts the wait again; the first solve
    // after that stays.
    if (this.first && !this.first.pregame) return
    this.first = solve
    this.endFirstTimer?.()
    // `latest` is read when the timer fires, so it is the size settled on by then.
    this.endFirstTimer = scope.after(clock, FIRST_FRAME_MS, () => this.checkFirstFrame(solve, this.latest ?? solve))
  }

  private checkChurn(solve: Solve, time: number): void {
    const { latest } = this
    this.recent = [...this.recent.filter(each => time - each.time < CHURN_MS), { ...solve, time }]
    const signature = textOf(solve.signature)
    // Another signature explains another size, so there is nothing to report.
    if (!latest || textOf(latest.signature) !== signature) return
    const report = (kind: string, details: string) => this.report(kind, `${kind} ${details} (${signature})`)
    // From 100 the height may go to 105 without a jump; smaller steps count as churn once the last
    // three solves share a signature.
    if (Math.abs(solve.height - latest.height) > 0.05 * latest.height) {
      report('size jump', `${Math.round(latest.height)} -> ${Math.round(solve.height)}`)
    } else if (this.recent.length >= 3 && this.recent.slice(-3).every(each => textOf(each.signature) === signature)) {
      report('size churn', `${this.recent.length} changes in 5s`)
    }
  }

  private checkFirstFrame(first: Solve, settled: Solve): void {
    // Another panel size, deck or number of players rightly changes the cards.
    if (frameOf(first.signature) !== frameOf(settled.signature)) return
    // In percent of the first height: 100 to 80 gives -20.
    const delta = Math.round(((settled.height - first.height) / first.height) * 100)
    const diff = (Object.keys(first.signature) as (keyof Signature)[])
      .filter(name => first.signature[name] !== settled.signature[name])
      .map(name => `${name}: ${first.signature[name]} → ${settled.signature[name]}`)
      .join(', ')
    const heights = { first: Math.round(first.height), settled: Math.round(settled.height) }
    // Set even when the difference is too small to be reported.
    Object.assign(globalThis, { layoutFirstFrame: { ...heights, delta, diff } })
    // Cards rightly grow when somebody leaves.
    if (Math.abs(delta) <= 8 || (delta > 0 && settled.avatars < first.avatars)) return
    this.report('firstframe', `first frame ${heights.first} -> ${heights.settled} (${delta}%): ${diff}`)
  }

  private report(kind: string, text: string): void {
    log(`layout check: ${text}`)
    this.table.hooks.reportLayoutExtra?.(text, kind)
  }
}
