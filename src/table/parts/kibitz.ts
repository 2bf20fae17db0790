/*
 * Decides whether a watcher at a card table may see all hands, and either asks the service at once
 * or shows a button that asks. Records and changed rights lead to `check`, which works everything
 * out anew from the present state of the game and so may be run repeatedly. `watchKibi` is changed
 * through `checkKibiAll`, and `isFreeAsked` keeps the automatic request from being repeated.
 */
import { checkAuth } from '../../core/me/sign-in'
import { flagOf, readText } from '../../gate/read'
import { construct, makeVisible } from '../../runtime/kit/elements'
import type { Game } from '../game'
import type { Routes } from '../routes'
import type { Rights } from './roles'

/** Watching with all hands open, where the table allows it. */
export class Kibitz implements Routes {
  /** The service shows the user all hands. */
  watchKibi = false
  kibiButton: HTMLElement | undefined
  private isFreeAsked = false

  constructor(private readonly game: Game) {}

  start(): void {
    this.game.around.freeKibi = () => this.freeKibi
  }

  /** "nolimits", "anon", "premium" … Older services say `cankibi` instead. */
  get kibiLevel(): string {
    return readText(this.game.info.gameInfo.raw.kibi)
  }

  private get cankibi(): string {
    return readText(this.game.info.gameInfo.raw.cankibi)
  }

  get canKibi(): boolean {
    return flagOf(this.kibiLevel || this.cankibi)
  }

  /**
   * A filled `kibi` decides alone: with "premium" there, a `cankibi` of "1" is not looked at and
   * the answer is false.
   */
  get freeKibi(): boolean {
    return this.kibiLevel ? this.kibiLevel === 'nolimits' || this.anonKibi : this.cankibi === '1'
  }

  get anonKibi(): boolean {
    return this.kibiLevel === 'anon'
  }

  get premiumKibi(): boolean {
    return (this.kibiLevel || this.cankibi) === 'premium'
  }

  // Whether the user sits here may be told by the next record.
  route_game = () => this.game.idle(this.check)
  route_state = this.route_game
  watch_checkplayers = this.route_game

  onrightschanged({ watches }: Rights): void {
    // Open hands end for somebody who really plays, and for a watcher where the table does not
    // allow them.
    if (this.game.seats.isRealPlayer || (watches && !this.canKibi)) this.checkKibiAll(false)
  }

  checkKibiAll(watching = this.watchKibi): void {
    if (watching !== this.watchKibi) this.game.view.requestLayout()
    // Who watched and then played has to ask anew.
    if (this.watchKibi && !watching) this.isFreeAsked = false
    this.watchKibi = watching
    this.check()
  }

  private readonly check = (): void => {
    const { info, seats, roles, phase, module, areas, commands } = this.game
    if (module !== 'cards') return
    const isSpecial = info.istv || info.isvugraph || info.isteaching || roles.isOperator
    const isWanted =
      !isSpecial && !this.watchKibi && this.canKibi && seats.areTold && !seats.isPlayer && phase.inprogress
    // At a "nolimits" table the first check sends the request and keeps the button hidden; if
    // `watchKibi` is still false at the next check, the button appears.
    const asksItself = isWanted && this.freeKibi && !this.isFreeAsked
    if (asksItself) {
      this.isFreeAsked = true
      void commands.send('kibi')
    }
    const isShown = isWanted && !asksItself
    if (isShown)
      this.kibiButton ??= construct(
        'button.chip.kibiall.display_none {Observetable}',
        areas.controlZone,
        () => void this.ask(),
      )
    this.kibiButton?.classList.toggle('premium', this.premiumKibi)
    if (this.kibiButton) void makeVisible(this.kibiButton, isShown)
  }

  private async ask(): Promise<void> {
    if (!this.freeKibi) await checkAuth()
    await this.game.commands.send('kibi')
  }
}
