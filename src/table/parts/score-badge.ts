/*
 * Writes one plate that holds a lasting score and, for a while, a deal's result on top of it. A
 * score that arrives while a result is up is only stored, and appears when the result ends. Timers
 * on the table's clock move a result from its first frame to its second and then take it away.
 * What counts at the moment is picked in content and written by draw, either directly or within a
 * roll.
 */
import { type Markup, markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { setContent } from '../../lang/phrases'
import { rollNumber } from '../../runtime/animation/roll-number'
import { rollTo } from '../effects/roll'
import type { Game } from '../game'

export type ScoreText = string | Markup

/** A deal's result in two short steps, for a badge that has little room. */
export interface DealFrames {
  res?: ScoreText | undefined
  delta?: ScoreText | undefined
}

interface LastDeal {
  key: string
  content: ScoreText
  frames: DealFrames | undefined
  stage: keyof DealFrames
  at: number
}

/** Results that come this soon after the table was opened are old ones. */
const QUIET_START_MS = 5000
const SHOWN_MS = 12_000
const RESULT_MS = 4000
const DELTA_MS = 5000

/** The plate that shows the score, and for some seconds after each deal that deal's result. */
export class ScoreBadge {
  private score: ScoreText = ''
  /**
   * Set while the score consists of two sides; it tells which side has changed and keeps the label
   * away.
   */
  private pair: readonly string[] | undefined
  private lastDeal: LastDeal | undefined
  /**
   * The deal whose showing is over, or was skipped in the quiet time; the same key does not bring
   * it back.
   */
  private shownKey = ''
  private stopEnd: End | undefined
  private stopStage: End | undefined
  private readonly quietUntil: number

  constructor(private readonly table: Pick<Game, 'areas' | 'clock' | 'scope' | 'ext' | 'isSolo'>) {
    this.quietUntil = table.clock.now() + QUIET_START_MS
  }

  get isQuiet(): boolean {
    return this.table.clock.now() < this.quietUntil
  }

  get hasScore(): boolean {
    return String(this.score) !== ''
  }

  setScore(score: ScoreText, pair?: readonly string[]): void {
    // Compared as text, since markup built anew is a different object even when it says the same.
    if (String(score) === String(this.score)) return
    this.score = score
    this.pair = pair
    this.table.ext.lastdeal?.checkBadgeDup?.()
    if (!this.lastDeal) this.draw()
  }

  /** The scores of two sides; one that has changed rolls. */
  setPair(pair: readonly string[], inColumn: boolean): void {
    // Must be read before setScore replaces it, or no side would seem to have changed.
    const before = this.pair
    const sides = pair.map((text, side) => markup`<span data-sc="${side}">${text}</span>`)
    this.setScore(inColumn ? markup`<span class="sides">${sides}</span>` : markup`${sides[0]} : ${sides[1]}`, pair)
    this.table.areas.scoreBadge.querySelectorAll<HTMLElement>('[data-sc]').forEach((element, side) => {
      if (before && before[side] !== pair[side]) rollNumber(element, pair[side], before[side])
    })
  }

  showLastDeal(key: string, content: ScoreText, frames?: DealFrames): void {
    if (!key || !String(content) || key === this.shownKey) return
    if (this.isQuiet) {
      this.shownKey = key
      return
    }
    const { scope, clock } = this.table
    const same = this.lastDeal?.key === key ? this.lastDeal : undefined
    const before = String(this.content())
    // An update of the deal on show keeps its stage and first moment. If it comes after 3000 ms,
    // the step to the second frame is still due 1000 ms later, and the end is not put off.
    const deal = (this.lastDeal = { key, content, frames, stage: same?.stage ?? 'res', at: same?.at ?? clock.now() })
    if (!same) this.endAfter(SHOWN_MS)
    if (!same || String(this.content()) !== before) this.roll()
    this.stopStage?.()
    if (deal.stage !== 'res' || !frames?.res || !frames.delta) return
    this.stopStage = scope.after(clock, Math.max(0, deal.at + RESULT_MS - clock.now()), () => {
      deal.stage = 'delta'
      // Replaces the running end: a result with both frames goes after about 4 + 5 = 9 seconds
      // instead of 12.
      this.endAfter(DELTA_MS)
      this.roll()
    })
  }

  roll(): void {
    void rollTo(this.table.areas.scoreBadge, () => this.draw())
  }

  private endAfter(ms: number): void {
    const { scope, clock } = this.table
    this.stopEnd?.()
    this.stopEnd = scope.after(clock, ms, () => {
      this.stopStage?.()
      this.shownKey = this.lastDeal?.key ?? ''
      this.lastDeal = undefined
      this.roll()
    })
  }

  private content(): ScoreText {
    if (!this.lastDeal) return this.score
    const { content, frames, stage } = this.lastDeal
    const isCramped = this.table.areas.scoreBadge.closest('.corner_box, .table_sidepanel')
    // In a narrow place the frame of the present stage is used, then the delta, and the full
    // content if there is neither.
    return (isCramped && (frames?.[stage] || frames?.delta)) || content
  }

  private draw(): void {
    const { scoreBadge } = this.table.areas
    const content = this.content()
    // A solo table counts the puzzles of its series.
    const name = this.table.isSolo ? '{Solved}' : '{Score}'
    const label = !this.lastDeal && !this.pair && markup`<span class="scorelabel">${name}:</span> `
    setContent(scoreBadge, String(content) && markup`${label}<span class="scorevalue">${content}</span>`)
    const length = scoreBadge.querySelector('.scorevalue')?.textContent.length ?? 0
    // Measured on the written text, so tags do not count: "100%" with its 4 characters is short,
    // "50.5%" is not. A deal's result never is.
    scoreBadge.classList.toggle('shortscore', !this.lastDeal && length <= 4)
  }
}
