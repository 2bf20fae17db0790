import type { Clock } from '../../base/clock'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import type { LaidOutGame } from './table'

/** How a table came to rest: how long it took, what moved how often, and why. */
export interface SettleSummary {
  ms: number
  pass: PassName
  /** The first six. */
  reasons: string
  readonly [kind: string]: number | string
}

export type PassName = 'old' | 'new'

interface Episode {
  start: number
  last: number
  counts: Map<string, number>
  reasons: Set<string>
  pass: PassName
  game: LaidOutGame | undefined
  extraPasses: number
}

export interface SettlePage {
  clock: Clock
  /** The pass that works at this table, or that worked last. */
  passOf(game: LaidOutGame | undefined): PassName
  /** Calls the game's watchers; their failure is the pass's matter. */
  hook(game: LaidOutGame, name: string, argument: unknown): void
  /** What holds for games that do not say themselves. */
  newLayout(): boolean
}

const QUIET = 600
const EXTRA_PASSES = 2

/** Measures how long a table takes to come to rest after a burst of changes. */
export class LayoutStats {
  last: SettleSummary | undefined
  private episode: Episode | undefined
  private endTimer: End | undefined

  constructor(private readonly page: SettlePage) {}

  get busy(): boolean {
    return this.episode !== undefined
  }

  /** Counts one change: note('size', 'resize', game). */
  note(kind: string, reason?: string, game?: LaidOutGame): void {
    const now = this.page.clock.now()
    const episode = (this.episode ??= {
      start: now,
      last: now,
      counts: new Map(),
      reasons: new Set(),
      pass: this.page.passOf(game),
      game,
      extraPasses: 0,
    })
    episode.game ??= game
    episode.last = now
    episode.counts.set(kind, (episode.counts.get(kind) ?? 0) + 1)
    if (reason) episode.reasons.add(reason)
    this.waitForQuiet()
  }

  private waitForQuiet(): void {
    this.endTimer?.()
    this.endTimer = this.page.clock.after(QUIET, () => this.finish())
  }

  private finish(): void {
    const { episode } = this
    if (!episode) return
    const { game } = episode
    if (game?.newLayout && episode.extraPasses < EXTRA_PASSES && isStale(game)) {
      episode.extraPasses++
      log(`layout settle: holders moved after the last pass — one more pass (${episode.extraPasses})`)
      this.waitForQuiet()
      attempt(() => game.watcher?.call('layout:request', 'stale'))
      return
    }
    this.episode = undefined
    this.last = summaryOf(episode)
    if (game) this.page.hook(game, 'layout:settled', this.last)
    log(describe(this.last, game, game?.newLayout ?? this.page.newLayout()))
  }
}

const summaryOf = ({ start, last, counts, pass, reasons }: Episode): SettleSummary => ({
  ...Object.fromEntries(counts),
  ms: Math.round(last - start),
  pass,
  reasons: [...reasons].slice(0, 6).join(','),
})

function describe(summary: SettleSummary, game: LaidOutGame | undefined, isNew: boolean): string {
  const { ms, pass, size = 0, place = 0, trick = 0, reasons } = summary
  const marks = (isNew ? ' · new' : '') + (game?.cardsModule?.spotsOn ? ' · spots' : '')
  const why = reasons && ` (${reasons})`
  return `layout settle: ${ms}ms pass=${pass} sizes=${size} places=${place} tricks=${trick}${why}${marks}`
}

const isStale = ({ cardsModule }: LaidOutGame) => attempt(() => cardsModule?.layoutStale?.()) === true

/** A table's own failure must not keep the measurement open. */
function attempt<T>(act: () => T): T | undefined {
  try {
    return act()
  } catch {
    return undefined
  }
}
