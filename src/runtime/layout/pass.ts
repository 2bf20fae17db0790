import type { Clock } from '../../base/clock'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import type { LayoutStats, PassName } from './settle'
import type { LaidOutGame, LaidOutTable } from './table'

export interface PassPage {
  clock: Clock
  stats: Pick<LayoutStats, 'note'>
  /** "1" or "0" when this browser has chosen. */
  choice(): string | undefined
  /** The test build of the phone app: errors are told, and nothing falls back. */
  isTestApp(): boolean
  isTestAudience(): boolean
}

/** What the scheduler remembers of a table. */
interface Waiting {
  timer: End | undefined
  reasons: Set<string>
  /** Passes in a row that found the rectangles changed. */
  rounds: number
  rects: string | undefined
}

const MERGE = 40
const RECHECK = 260
const MOST_ROUNDS = 4

/**
 * Lays tables out in passes: what changes within 40 ms makes one pass, and it is repeated a few times while the table
 * still moves. An error switches the new pass off until the page is loaded anew, and the old layout takes over.
 */
export class LayoutPass {
  disabledReason: string | undefined
  private current: PassName = 'old'
  private readonly reported = new Set<string>()
  private readonly attached = new WeakSet<LaidOutTable>()
  private readonly tables = new WeakMap<LaidOutTable, Waiting>()

  constructor(private readonly page: PassPage) {}

  /** Whether the game's table uses the new pass. */
  enabled(game: LaidOutGame | undefined): boolean {
    const choice = this.page.choice()
    if (!game || choice === '0') return false
    const isTester = this.page.isTestApp()
    if (game.isdomino) return !this.disabledReason && (choice === '1' || isTester || this.page.isTestAudience())
    if (game.ispoker) return choice === '1' || isTester
    return isTester || !this.disabledReason
  }

  disable(reason: string): void {
    if (this.page.isTestApp()) {
      const shape = reason.replace(/\d+/g, 'N')
      if (this.reported.has(shape)) return
      this.reported.add(shape)
      log(`layout pass: error (test app, no fallback) — ${reason}`)
    } else {
      if (this.disabledReason !== undefined) return
      this.disabledReason = reason
      log(`layout pass: disabled for this session — ${reason}`)
    }
    slot('bugReport')?.(`layout pass: ${reason}`)
  }

  /** Names the pass that measurements without a game report. */
  setPass(name: PassName): void {
    this.current = name
  }

  passOf(game: LaidOutGame | undefined): PassName {
    if (!game) return this.current
    return this.enabled(game) ? 'new' : 'old'
  }

  /** Calls the game's watchers; false when one of them failed. */
  hook(game: LaidOutGame, name: string, argument: unknown): boolean {
    try {
      game.watcher?.call(name, argument)
      return true
    } catch (failure) {
      this.disable(`error in ${name} subscriber (${reasonOf(argument) ?? ''}): ${messageOf(failure)}`)
      return false
    }
  }

  /** The table's requests for a layout come here from now on. */
  attach(table: LaidOutTable): void {
    const watcher = table.game?.watcher
    if (!watcher || this.attached.has(table)) return
    this.attached.add(table)
    watcher.watch('layout:request', argument => {
      const reason = (typeof argument === 'string' ? argument : reasonOf(argument)) ?? 'request'
      if (this.enabled(table.game)) this.schedule(table, reason)
      else table.layoutRequest?.(reason)
    })
  }

  schedule(table: LaidOutTable, reason: string): void {
    this.current = 'new'
    const waiting = this.waitingOf(table)
    waiting.reasons.add(reason)
    this.page.stats.note('request', reason, table.game)
    waiting.timer ??= this.page.clock.after(MERGE, () => this.run(table, waiting))
  }

  private run(table: LaidOutTable, waiting: Waiting): void {
    waiting.timer = undefined
    const reasons = [...waiting.reasons].join(',')
    waiting.reasons.clear()
    try {
      table.layoutStep(reasons)
    } catch (failure) {
      this.disable(`error in layoutStep (${reasons}): ${messageOf(failure)}`)
      if (!this.page.isTestApp()) fallBack(table, reasons)
      return
    }
    const rects = rectsOf(table)
    const hasMoved = rects !== waiting.rects
    // A request that came during the pass has its own timer already.
    if (waiting.timer) {
      waiting.rects = rects
    } else if (hasMoved && waiting.rounds < MOST_ROUNDS) {
      waiting.rects = rects
      waiting.rounds++
      waiting.timer = this.page.clock.after(RECHECK, () => this.recheck(table, waiting))
    } else waiting.rounds = 0
  }

  private recheck(table: LaidOutTable, waiting: Waiting): void {
    waiting.timer = undefined
    if (rectsOf(table) !== waiting.rects) {
      waiting.reasons.add('recheck')
      this.run(table, waiting)
      return
    }
    waiting.rounds = 0
    if (waiting.reasons.size > 0) this.run(table, waiting)
  }

  private waitingOf(table: LaidOutTable): Waiting {
    let waiting = this.tables.get(table)
    if (!waiting) {
      waiting = { timer: undefined, reasons: new Set(), rounds: 0, rects: undefined }
      this.tables.set(table, waiting)
    }
    return waiting
  }
}

function fallBack(table: LaidOutTable, reasons: string): void {
  try {
    table.layoutRequest?.(`fallback,${reasons}`)
  } catch (failure) {
    log(`layout pass: fallback failed: ${messageOf(failure)}`)
  }
}

function rectsOf(table: LaidOutTable): string | undefined {
  try {
    return table.layoutRects()
  } catch {
    return undefined
  }
}

const reasonOf = (argument: unknown): string | undefined => {
  const reason = (argument as { reason?: unknown } | null | undefined)?.reason
  return typeof reason === 'string' ? reason : undefined
}
