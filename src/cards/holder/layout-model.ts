/*
 * Judges a settled table against the layout model and reports a mismatch only if it lasts.
 * `observe` measures, compares and keeps the verdict; on a mismatch `reportIfItHolds` waits and
 * calls `observe` again as a recheck, which returns before anything is counted or logged. The
 * session counts, the last text and the classes already reported are shared by all tables of the
 * page.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { layoutStats } from '../../runtime/layout/layout'
import { tellReports } from '../../runtime/reports/facts'
import { collect, type ModelTable } from './hand-measures'
import { type ByPosition, compare, type MeasuredHand, mapHands, worthReporting } from './hand-model'

export { collect, type ModelTable } from './hand-measures'
export { model } from './hand-model'

/** The verdict on a settled table; bug reports carry the last one. */
export interface ModelReport {
  ok: boolean
  checked: number
  diffs: string[]
  game: string
  table: string
  card: [number, number]
  /**
   * Present only when something differs.
   */
  input?: ByPosition<(number | string)[]>
}

const CONFIRM_MS = 600

const session = { ok: 0, bad: 0 }
/**
 * Holds classes as made by `classOf`, not texts, so the same fault with other numbers is reported
 * once.
 */
const reported = new Set<string>()
let lastDiffs: string | undefined

/** Compares the hands with the model. A recheck only answers; else the verdict is kept, logged and reported. */
export function observe(at: ModelTable, recheck = false): ModelReport | undefined {
  // A recheck skips the question whether the layout is busy, because its caller has just asked it.
  const measured = recheck || !layoutStats.busy ? collect(at) : undefined
  if (!measured) return undefined
  const { checked, diffs } = compare(measured)
  const { width, height } = measured.panel
  const ok = diffs.length === 0
  const report: ModelReport = {
    ok,
    checked,
    diffs,
    game: at.table.type || 'cards',
    table: `${Math.round(width)}x${Math.round(height)}`,
    card: measured.card,
    ...(!ok && { input: mapHands(measured.hands, inputOf) }),
  }
  if (recheck) return report

  session[ok ? 'ok' : 'bad']++
  const layoutModelInfo = { ...report, session: { ...session } }
  tellReports('model', () => layoutModelInfo)
  const text = diffs.join('; ')
  const where = `${report.game} ${report.table}`
  // Repeated verdicts stay out of the log; a new text, or the return to agreement, is written
  // once.
  if (text !== lastDiffs) log(`layout model: ${ok ? `ok ${where} (${checked} checks)` : `MISMATCH ${where} — ${text}`}`)
  lastDiffs = text
  const isFair = !env.HALVEXNEEDUPDATE && !document.hidden && !document.documentElement.matches('.keyboardup')
  if (!ok && isFair && width >= 240 && height >= 260) reportIfItHolds(at, report)
  return report
}

/**
 * Width, height and limit come first, then avatar and air. The last three depend on the seat: only
 * hands above and below have a `fan`, so its absence marks a side hand.
 */
function inputOf(hand: MeasuredHand): (number | string)[] {
  const { want, avatar, air, coeff = 0, reserve = 0, fan, shift = 0, pinned, centered, sidebox = 0 } = hand
  const size = [want?.w, want?.h, want?.maxWidth].map(value => Math.round(value ?? 0))
  const stand = pinned ? 'pin' : centered ? 'mid' : '-'
  return [...size, avatar, air, ...(fan === undefined ? [shift, stand, sidebox] : [coeff, reserve, Math.round(fan)])]
}

/** Mismatches that differ only in their numbers are of one class. Empty when nothing is worth a report. */
function classOf({ game, diffs }: ModelReport, newLayout: boolean): string {
  const kept = worthReporting(diffs, newLayout).join('; ')
  // "bottom.bottom +16" and "bottom.bottom +26" at bridge both become "bridge bottom.bottom N".
  return kept && `${game} ${kept.replace(/[-+]?\d+/g, 'N')}`
}

function reportIfItHolds(at: ModelTable, report: ModelReport): void {
  const { scope, clock, newLayout } = at.table
  const kind = classOf(report, newLayout)
  if (!kind || reported.has(kind)) return
  const text = report.diffs.join('; ')
  scope.after(clock, CONFIRM_MS, () => {
    // Several waits for one class can run at once; the first to confirm it silences the others.
    if (reported.has(kind) || !at.panel.isConnected) return
    const again = layoutStats.busy ? undefined : observe(at, true)
    if (!again || classOf(again, newLayout) !== kind) {
      log(
        `layout model: ${layoutStats.busy ? 'table is moving again' : 'mismatch did not hold'} (${text}) — not reported`,
      )
      return
    }
    reported.add(kind)
    const marks = `${newLayout ? ' · new' : ''}${at.spotsOn ? ' · spots' : ''}`
    // Tells the differences of the first look, not those of the recheck.
    slot('bugReport')?.(`layout model: ${report.game} ${report.table} — ${text}${marks}`)
  })
}
