/*
 * Answers the pack and the holders from the current layout plan, reveal and game moments, and
 * passes their notices on to the layout, the corners and the audit. Some calls can come before
 * `start`; those that need finished parts are dropped or get a fixed answer until then.
 */
import type { CardHooks } from '../deck/host'
import type { Cards } from './cards'
import { isSwitchedOn, isTester } from './switches'

/** What the pack and the holders ask of the card table, and tell it. */
export class Hooks implements CardHooks {
  /**
   * False until the switches are settled, which happens some time after `start`.
   */
  smoothSide = false
  dealWave = false
  nickScore = false
  // The domino table sets these.
  arrowScale: number | undefined
  dominoBackScale: number | undefined
  dominoSideBackScale: number | undefined
  dominoBoneW: number | undefined
  dominoPackAway = false

  constructor(private readonly view: Pick<Cards, 'game' | 'table' | 'layout' | 'reveal' | 'corners' | 'audit'>) {}

  /** The pack solves its first size while the table's parts are still being made. */
  private isStarted = false

  start(): void {
    this.isStarted = true
    // Not waited for: the table runs on with the switches still off.
    void this.settleSwitches()
  }

  get hiddenFirstFrame(): boolean {
    // Before the start the answer is true, without asking `reveal`.
    return !this.isStarted || this.view.reveal.hiddenFirstFrame
  }

  get dealAt(): number {
    return this.view.game.moments.dealAt
  }

  get sideBoxMax(): number {
    // 0 as long as there is no plan.
    return this.view.layout.plan?.sideReserve.boxMax ?? 0
  }

  get sideReserve(): number {
    return this.view.layout.plan?.sideReserve.height ?? 0
  }

  checkCompact(): void {
    // An early call is lost, not kept for later.
    if (this.isStarted) this.view.corners.checkCompact()
  }

  checkTrickBox(): void {
    this.view.layout.adjustSoon()
  }

  handEdgeChanged(): void {
    this.view.layout.adjustSoon()
  }

  sideShiftNow(): void {
    // Adjusts within the call, unlike the two notices above.
    this.view.layout.adjust()
  }

  scheduleAudit(): void {
    this.view.audit.scheduleAudit()
  }

  reportLayoutExtra(text: string, kind: string): void {
    if (this.isStarted) this.view.audit.reportLayoutExtra(text, kind)
  }

  private async settleSwitches(): Promise<void> {
    const { table, layout } = this.view
    this.smoothSide = await isSwitchedOn('smoothside', () => table.newLayout && isTester())
    this.dealWave = await isSwitchedOn('dealwave')
    this.nickScore = await isSwitchedOn('nickscore')
    // One request serves both switches, under the name of the first that is on; `dealWave` alone
    // asks for no new layout.
    if (this.smoothSide || this.nickScore) layout.request(this.smoothSide ? 'smoothside' : 'nickscore')
  }
}
