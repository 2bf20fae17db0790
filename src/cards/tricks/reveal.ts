/*
 * Hides a new table behind the class `firstframe` and shows it once, on whichever comes first: a
 * settled layout, a quiet spell after a layout pass, a time limit, or an answer that this user is
 * outside the test audience. `start` sets the first limit, each layout pass restarts the quiet
 * timer through `armQuietReveal`, and all paths end in `revealFirstFrame`. A while after the show,
 * two layout signatures are compared, and `learn` turns the outcome into the quiet time stored for
 * the next table of that kind.
 */
import { log } from '../../base/log'
import type { End, Scope } from '../../base/scope'
import { stored } from '../../base/storage'
import { isTestAudience } from '../../base/test-audience'
import { tellReports } from '../../runtime/reports/facts'
import { cssIsLoaded } from '../../runtime/styles'
import type { Cards } from './cards'

declare module '../../base/storage' {
  interface StoredKeys {
    /** How long tables of this kind need to come to rest on this device. */
    [key: `revealQuiet2:${string}`]: string
  }
}

export interface RevealRecord {
  /** The quiet time in ms. */
  q: number
  /** Shows in a row after which nothing moved. */
  clean: number
  /**
   * Both totals are only counted and reported; the quiet time does not depend on them.
   */
  shows: number
  misses: number
}

const QUIET = { least: 30, first: 50, most: 200 }
const SHARE = 60
const LATEST = 3000
const LATEST_AFTER_PASS = 800
const CHECK_AFTER = 600

export function readRevealRecord(raw: unknown): RevealRecord {
  const { q = 0, clean, shows, misses } = (raw ?? {}) as Partial<RevealRecord>
  // Negated so that a missing or NaN `q`, for which each comparison is false, also starts afresh
  // at 50 ms.
  if (!(q >= QUIET.least && q <= QUIET.most)) return { q: QUIET.first, clean: 0, shows: 0, misses: 0 }
  return { q: Number(q), clean: Number(clean) || 0, shows: Number(shows) || 0, misses: Number(misses) || 0 }
}

/** A table that moved after it was shown waits longer next time; three clean shows shorten the wait. */
export function learn({ q, clean, shows, misses }: RevealRecord, isMiss: boolean): RevealRecord {
  if (isMiss) {
    // The wait grows by at least 25 ms: 30 becomes 55, not 45. From 170, 255 is cut to 200.
    const longer = Math.min(QUIET.most, Math.round(Math.max(q * 1.5, q + 25)))
    return { q: longer, clean: 0, shows: shows + 1, misses: misses + 1 }
  }
  // The count restarts after a cut, so the next 10 ms need three more clean shows.
  const isThird = clean + 1 >= 3
  return { q: isThird ? Math.max(QUIET.least, q - 10) : q, clean: isThird ? 0 : clean + 1, shows: shows + 1, misses }
}

type RevealView = Pick<Cards, 'table' | 'clock' | 'panel' | 'holders' | 'layout'>

/** Keeps a new table out of sight until its first layout has come to rest. */
export class Reveal {
  private isRevealed = false
  private endQuiet: End | undefined
  private endSafety: End | undefined

  constructor(
    private readonly view: RevealView,
    private readonly scope: Scope,
  ) {}

  get hiddenFirstFrame(): boolean {
    return !this.isRevealed
  }

  start(): void {
    this.view.panel.classList.add('firstframe')
    // Set before the audience is asked, so the table appears even if no answer comes.
    this.revealAtLatest(LATEST)
    const withoutWaiting = () => this.revealFirstFrame('notest')
    // Only a true answer keeps the table waiting; a failed request counts as a no.
    isTestAudience(SHARE).then(isIn => isIn || withoutWaiting(), withoutWaiting)
  }

  'watch_layout:settled'(): void {
    this.revealFirstFrame('settled')
  }

  /** After every layout pass. */
  armQuietReveal(): void {
    if (this.isRevealed || !this.view.holders.cards.unifiedHeight || !cssIsLoaded('cards')) return
    // `endQuiet` is unset only before the first pass that counts, so later passes do not extend
    // this limit. It replaces the one from `start`: a pass at 2900 ms moves the latest show from
    // 3000 to 3700 ms.
    if (!this.endQuiet) this.revealAtLatest(LATEST_AFTER_PASS)
    this.waitForQuiet(this.record.q)
  }

  revealFirstFrame(reason: string): void {
    if (this.isRevealed) return
    this.isRevealed = true
    this.endQuiet?.()
    this.endSafety?.()
    const { panel } = this.view
    panel.classList.remove('firstframe')
    performance.mark(`table shown (${reason})`)
    if (reason !== 'notest') {
      this.checkRevealQuiet(reason)
      // With one keyframe at offset 0, each child fades in to whatever opacity it has of its own.
      for (const child of panel.children)
        child.animate({ opacity: 0, offset: 0 }, { duration: 300, easing: 'ease-out' })
    }
    log(`cards: first frame revealed (${reason}, ${Math.round(performance.now())}ms)`)
  }

  private get kind(): string {
    return this.view.table.isdomino ? 'domino' : 'cards'
  }

  private get isAtRest(): boolean {
    return ![...this.view.table.allCardHolders].some(holder => holder.layoutPending)
  }

  /**
   * Without `as const` the type would widen to string and no longer match the declared key
   * pattern.
   */
  private get key() {
    return `revealQuiet2:${this.kind}` as const
  }

  private get record(): RevealRecord {
    return readRevealRecord(stored.json(this.key))
  }

  private revealAtLatest(ms: number): void {
    this.endSafety?.()
    this.endSafety = this.scope.after(this.view.clock, ms, () => this.revealFirstFrame('timeout'))
  }

  /**
   * A new call ends the running timer, so passes in quick succession keep putting the show off. If
   * a holder is still pending when the time is up, the next look comes after 16 ms, not a whole
   * quiet time.
   */
  private waitForQuiet(ms: number): void {
    this.endQuiet?.()
    this.endQuiet = this.scope.after(this.view.clock, ms, () =>
      this.isAtRest ? this.revealFirstFrame('quiet') : this.waitForQuiet(16),
    )
  }

  private checkRevealQuiet(why: string): void {
    const { view, record } = this
    const before = view.layout.signature()
    const shownAt = Math.round(performance.now())
    this.scope.after(view.clock, CHECK_AFTER, () => {
      // A table that was removed meanwhile teaches nothing, and its record stays as it was.
      if (!view.panel.isConnected) return
      const after = view.layout.signature()
      const miss = after !== before
      const next = learn(record, miss)
      stored.setJson(this.key, next)
      const { q, shows, misses } = next
      const facts = { game: this.kind, why, shownAt, quietUsed: record.q, quietNext: q, miss, shows, misses }
      const tableRevealInfo = miss ? { ...facts, before, after } : facts
      Object.assign(globalThis, { tableRevealInfo })
      tellReports('reveal', () => tableRevealInfo)
      const verdict = miss ? 'MISS (table moved after show)' : 'clean'
      log(`cards: reveal check: ${verdict}, quiet ${record.q} -> ${q}ms, shows=${shows} misses=${misses}`)
    })
  }
}
