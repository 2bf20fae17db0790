/*
 * Checks a poker table's seats for collisions and passes the findings to the log, the report facts
 * and, from a sample of tabs, a bug report. Where the layout pass is enabled, a settled layout is
 * measured at once; seats placed out of step are instead measured on a timer until two looks
 * agree. Each measurement carries a signature, which keeps the same finding from being logged
 * twice in a row or sent twice.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { slot } from '../../base/slots'
import { tabStored } from '../../base/storage'
import { layoutPass } from '../../runtime/layout/layout'
import { isSeen } from '../../runtime/queries'
import { tellReports } from '../../runtime/reports/facts'
import type { Poker } from './poker'
import { findIssues } from './seating'

declare module '../../base/storage' {
  interface TabKeys {
    /** "1": this tab is one of those that report bad poker layouts. */
    pokeraudit: string
    /** The signatures that it has reported, one a line. */
    pokeraudit_sent: string
  }
}

const FIRST_LOOK_MS = 1500
const SECOND_LOOK_MS = 1000
const SAMPLED_SHARE = 0.2
/**
 * In pixels, for the shorter side of the panel: 240 by 900 is not measured.
 */
const LEAST_AREA = 250

/**
 * The draw is made once per tab, since "0" is a truthy string too. A new signature is noted as
 * sent by the very call that asks, so this must be the last condition checked. The list keeps its
 * newest 4000 characters.
 */
function isNewsFromThisTab(signature: string): boolean {
  if (!tabStored.get('pokeraudit')) tabStored.set('pokeraudit', Math.random() < SAMPLED_SHARE ? '1' : '0')
  const sent = tabStored.get('pokeraudit_sent') ?? ''
  if (tabStored.get('pokeraudit') !== '1' || sent.split('\n').includes(signature)) return false
  return tabStored.set('pokeraudit_sent', `${sent}\n${signature}`.slice(-4000))
}

/** Looks at the seats when they have come to rest, and tells of those that overlap or leave the table. */
export class PokerAudit {
  private stop: End | undefined
  private reported: string | undefined

  constructor(private readonly poker: Poker) {}

  'watch_layout:settled'(): void {
    if (layoutPass.enabled(this.poker.game)) this.report(this.measure())
  }

  watch_seatsplaced(isInStep: boolean): void {
    if (!isInStep) this.lookAfter(FIRST_LOOK_MS)
  }

  measure() {
    const { game, viewPanel, layout, centre, seats } = this.poker
    if (document.hidden || !game.isActive || !layout.seating) return undefined
    const { width, height } = layout.rectOf(viewPanel)
    // The two widths must agree within 2 pixels; 800 against 803 is left out.
    if (Math.min(width, height) < LEAST_AREA || Math.abs(width - viewPanel.offsetWidth) > 2) return undefined
    const shown = seats.taken.filter(({ box }) => isSeen(box) && box.offsetHeight)
    if (shown.length < 2) return undefined
    const table = layout.rectOf(centre.table)
    const boxes = shown.map(({ place, box }) => [`seat${place}`, layout.rectOf(box)] as const)
    const flop = isSeen(centre.flopsHolder) ? layout.rectOf(centre.flopsHolder) : undefined
    const issues = findIssues({ width, height }, table, boxes, flop)
    const named = boxes.map(([name, rect], index) => [`${name}_${shown[index]!.box.getAttribute('tablepos')}`, rect])
    const { model } = layout.seating
    // Rounded to steps of 20, so that a slight resize keeps its signature: 1013x648 becomes
    // 1020x640.
    const rough = [width, height].map(length => Math.round(length / 20) * 20).join('x')
    return {
      info: {
        area: `${width}x${height}`,
        model,
        places: shown.length,
        issues,
        rects: { table, ...Object.fromEntries(named) },
      },
      signature: `${model}|${shown.length}|${rough}|${issues.map(({ a, b }) => `${a}x${b}`).sort()}`,
    }
  }

  /**
   * Reports only when two looks in a row give one signature: A after 1500 ms, B after 2500 and B
   * after 3500 reports B. A new call replaces the look that is waiting.
   */
  private lookAfter(ms: number, pending?: string): void {
    const { scope, clock } = this.poker.game
    this.stop?.()
    this.stop = scope.after(clock, ms, () => {
      const result = this.measure()
      if (result && result.signature !== pending) this.lookAfter(SECOND_LOOK_MS, result.signature)
      else this.report(result)
    })
  }

  private report(result: ReturnType<PokerAudit['measure']>): void {
    if (!result) return
    const { info, signature } = result
    const pokerLayoutInfo = { ...info, pass: layoutPass.passOf(this.poker.game) }
    // Told before the check for repeats, so the facts stay current even when nothing is logged.
    tellReports('vt_pokerlayout', () => pokerLayoutInfo)
    if (signature === this.reported) return
    this.reported = signature
    const issues = info.issues.map(({ a, b, px, unit = 'px' }) => `${a}x${b} ${px}${unit}`).join('; ')
    const where = `${info.area} model ${info.model} places ${info.places}`
    log(`poker audit: ${issues || 'ok'} | ${where}`)
    if (!issues || env.LOCALTEST || env.HALVEXNEEDUPDATE || !isNewsFromThisTab(signature)) return
    slot('bugReport')?.(`poker check: ${where}: ${issues}`)
  }
}
