/*
 * Offers the buttons of a turn (roll, confirm, step back) and two stored switches for doing
 * without the first two. Clicks on them call the table's play object, while showMove, offerRoll,
 * showThrow and hideRoll set what the user sees of the move and the roll. Changes of state, cube
 * or place end in one private refresh of the switches, as showMove does too. Until start has run
 * the buttons are neither on the board nor wired up.
 */
import { markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { stored } from '../../base/storage'
import { type IconName, icon } from '../../runtime/icons'
import { hide, html, isVisible, makeVisible, prefersStillness, show } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import type Gammon from './gammon'
import type { GammonRoutes } from './records'
import type { Walk } from './walk'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1": a complete move is sent without OK. */
    gammonnoconfirmmove: string
    /**
     * "1" means on. Off is written as "0", and a missing value counts as off too.
     */
    gammonautoroll: string
  }
}

/**
 * Milliseconds on the game's clock before the button for stepping back appears.
 */
const ROLLBACK_AFTER = 390
/** Who has doubled so often knows the cube. */
const DOUBLES_TO_LEARN = 3

/**
 * Starts hidden by its class, so a new button stays out of sight until a show or makeVisible call.
 */
const button = (name: string, picture: IconName, text: string) =>
  html(markup`<button class="bgbutton display_none ${name}">${icon(picture)}<span>${text}</span></button>`)!

const toggle = (name: string, picture: IconName, title: string) =>
  html(
    markup`<button class="chip round hidereplay display_none ${name}" title="${title}" aria-label="${title}">${icon(picture)}</button>`,
  )!

/** Hops now and then, until it is cancelled. */
function beckon(element: Element, high: number, low: number, delay: number): Animation | undefined {
  // Callers keep the result and cancel it with "?.", so having no animation at all is a normal
  // outcome.
  if (prefersStillness()) return undefined
  // The percentage refers to the element's own height: a lift of 25 raises it by a quarter. The
  // minus is there because y grows downwards.
  const at = (lift: number, offset: number) => ({ transform: `translateY(${-lift}%)`, offset })
  // Two hops, high and then low, end at offset 0.28, which is 700 of the 2500 ms. The remaining
  // 1800 ms hold it still before the next round.
  const frames = [at(0, 0), at(high, 0.08), at(0, 0.16), at(low, 0.22), at(0, 0.28), at(0, 1)]
  return element.animate(frames, { duration: 2500, delay, iterations: Number.POSITIVE_INFINITY })
}

/** The buttons of a turn, and the two switches that spare them. */
export class Controls implements GammonRoutes {
  readonly ok = button('confirm', 'check', '{OK}')
  readonly rollback = button('rollback', 'undo', '{Gammon_stepback}')
  readonly roll = button('roll', 'dice', '{Gammon_roll}')
  private readonly noConfirm = toggle('confirmmove', 'bolt', '{Gammon_noconfirm}')
  private readonly autoroll = toggle('autoroll', 'dice', '{Autoroll}')
  /**
   * Storage is read once, when the table is built. From then on this field is what counts, and the
   * click handler writes both.
   */
  isNoConfirm = stored.get('gammonnoconfirmmove') === '1'
  isAutoroll = stored.get('gammonautoroll') === '1'
  /**
   * Ends the wait for the step-back button, so that showMove can decide anew.
   */
  private cancelRollback: End | undefined
  private okHint: Animation | undefined
  private cubeHint: Animation | undefined
  /**
   * Kept for the life of this object, so the advice about the cube comes once per table and not at
   * each roll.
   */
  private hasToldOfCube = false

  constructor(private readonly table: Gammon) {}

  /**
   * Takes play from the table here and not in the constructor: Gammon creates its controls in a
   * field initialiser, when its own play is not yet assigned.
   */
  start(): void {
    const { play, surface, game } = this.table
    surface.board.append(this.rollback, this.ok, this.roll)
    game.areas.gameButtonsBar.prepend(this.noConfirm, this.autoroll)
    this.ok.onclick = () => play.confirm()
    this.rollback.onclick = () => play.stepBack()
    this.roll.onclick = () => play.doDrop()
    this.noConfirm.onclick = () => {
      this.isNoConfirm = !this.isNoConfirm
      stored.set('gammonnoconfirmmove', this.isNoConfirm ? '1' : '0')
      // A move that is already complete would otherwise still wait for a press on OK.
      if (this.isNoConfirm) play.confirm()
      // The phrase speaks of the confirmation, the flag of its absence, so the answer is reversed:
      // with isNoConfirm true it reads NO.
      toast(`{Moveconfirmation}: ${this.isNoConfirm ? '{NO}' : '{YES}'}`)
      this.checkSwitches()
    }
    this.autoroll.onclick = () => {
      this.isAutoroll = !this.isAutoroll
      stored.set('gammonautoroll', this.isAutoroll ? '1' : '0')
      // Switching it on also asks for the roll that may be due now, not just for later ones.
      if (this.isAutoroll) play.doDrop()
      toast(`{Autoroll}: ${this.isAutoroll ? '{YES}' : '{NO}'}`)
      this.checkSwitches()
    }
    this.checkSwitches()
  }

  route_state = () => this.checkSwitches()
  route_cube = () => this.checkSwitches()
  onplacechanged = () => this.checkSwitches()

  /** Follows the user's move; without one, the buttons go. */
  showMove(walk: Walk | undefined): void {
    const { scope, clock, info } = this.table.game
    const isComplete = !!walk?.isComplete
    // The old timer has to go first. Otherwise a step taken back within the 390 ms would hide the
    // button, and the timer would then bring it up again.
    this.cancelRollback?.()
    // It comes late, so that a hasty second tap does not land on it.
    if (walk && !walk.isAtRoot) this.cancelRollback = scope.after(clock, ROLLBACK_AFTER, () => void show(this.rollback))
    else void hide(this.rollback)
    // Has to run before makeVisible below, as it compares with what is visible so far. The hint
    // thus starts or ends only when OK appears or goes, and repeated calls for the same complete
    // move leave it running.
    if (isComplete !== isVisible(this.ok)) {
      this.okHint?.cancel()
      this.okHint = isComplete && info.isteaching ? beckon(this.ok, 25, 10, 1500) : undefined
    }
    void makeVisible(this.ok, isComplete)
    this.checkSwitches()
  }

  /**
   * The button is also shown while the other side is to roll, but disabled. Any text in nocube
   * suppresses the hints about doubling and leaves the roll itself open.
   */
  offerRoll(isMine: boolean, nocube: string): void {
    const { cube, seats, areas, info } = this.table.game
    this.roll.toggleAttribute('disabled', !isMine)
    void show(this.roll)
    // The hint needs a cube with a value, an empty state, and an owner who is me or nobody.
    // Without an owner, who falls back to my own place, so a cube in the centre passes the
    // comparison.
    if (!isMine || nocube || !cube.value || cube.state || (cube.who ?? seats.myPlace) !== seats.myPlace) return
    areas.cube.button.classList.add('hinted')
    // A missing count becomes 0 or NaN. Neither reaches 3, so somebody who has never doubled gets
    // the hint.
    const isLearnt = Number(stored.get('gammondoubles')) >= DOUBLES_TO_LEARN
    if (!isLearnt) this.cubeHint = beckon(areas.cube.button, 30, 12, 800)
    if (!info.isteaching || this.hasToldOfCube) return
    this.hasToldOfCube = true
    toast('{Rollordouble}')
  }

  /** The other side's dice are in the air. */
  showThrow(): void {
    // With false the call returns before it touches the cube, so a throw of the other side sets
    // off no hint.
    this.offerRoll(false, '')
    this.roll.classList.add('dropped')
  }

  /**
   * Takes back the thrown look and the hint on the cube together with the button; otherwise both
   * would outlast the roll they belong to.
   */
  hideRoll(): void {
    void hide(this.roll)
    this.roll.classList.remove('dropped')
    this.cubeHint?.cancel()
    this.table.game.areas.cube.button.classList.remove('hinted')
  }

  private checkSwitches(): void {
    const { game, play } = this.table
    const { phase, seats, cube, areas } = game
    this.noConfirm.ariaPressed = String(this.isNoConfirm)
    this.autoroll.ariaPressed = String(this.isAutoroll)
    // A switch that is on stays visible outside my move as well, so that it can be turned off at
    // any time.
    void makeVisible(this.noConfirm, play.myMoveNow || this.isNoConfirm)
    void makeVisible(this.autoroll, phase.inprogress && seats.isPlayer && cube.value && !cube.state)
    // Somebody who only watches loses the whole bar, whatever was decided for the two switches
    // above.
    areas.gameButtonsBar.hidden = !seats.isPlayer
  }
}
