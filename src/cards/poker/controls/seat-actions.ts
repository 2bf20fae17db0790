/*
 * Decides which seat and tournament buttons the user sees, and sends what they choose. Changes in
 * the game, the deal, the stack, the players or the user's place all end in `checkControlButtons`,
 * which works out every button's visibility afresh from the current state, so the order in which
 * they arrive matters little. The registration button has its own check, because its `Entrance`
 * can also change between those events. Two pieces of local state matter: the sit-out tick, and
 * the short pause after a seat was requested.
 */
import { log } from '../../../base/log'
import { slot } from '../../../base/slots'
import { Entrance } from '../../../core/entering'
import { withPrice } from '../../../core/prices'
import { isRefusal } from '../../../gate/reply'
import { setContent } from '../../../lang/phrases'
import { construct, makeVisible } from '../../../runtime/kit/elements'
import type { Poker } from '../poker'
import type { PokerRoutes } from '../records'
import { checkBox } from './check-box'

const SITTING_DOWN_MS = 1000

/** The first row of the control bar: taking a seat, sitting out, inviting, coming back. */
export class SeatActions implements PokerRoutes {
  readonly row = construct('.poker-row[data-decides]')
  private readonly own = construct('.poker-own', this.row)
  private readonly playerColumn = construct('.poker-playercolumn.display_none[data-name=playercolumn]')
  private readonly sitOut = checkBox('sitoutnexthand', '{Notingame}', isOn => void this.sendSitOut(isOn))
  private readonly askBuy = this.button('askbuy', '{Buy}', () => void this.poker.buyIn.ask())
  private readonly invite = this.button('invite', '{Invite}', () => void this.poker.game.invitations.invite())
  private readonly register = this.button('register', '{Register}', () => void this.enterTournament())
  private readonly toFight = this.button('tofight', '{Tofight}!', () => this.sitRandom())
  private readonly choose = this.button('chooseaplace', '{Chooseaplace}', () => this.poker.layout.toggleSeatMode())
  private readonly back = this.button('backtotable', '{Backtogame}', () => void this.poker.game.sitting.sitAny())
  /**
   * While set, the buttons for taking a seat stay hidden, so that a second click cannot ask for
   * another seat.
   */
  private isSittingDown = false
  /** Of the tournament that the table belongs to. */
  private entrance: Entrance | undefined

  constructor(
    private readonly poker: Poker,
    dealLog: HTMLElement,
  ) {
    // Over the felt it would cover the pot.
    this.playerColumn.append(this.sitOut.label, poker.game.areas.inButton, this.askBuy)
    // `button` put `askBuy` into the row at first; the column has taken it over by now, so it is
    // hidden along with the column.
    this.own.append(dealLog, this.playerColumn)
    for (const button of [this.toFight, this.register, this.back]) button.setAttribute('pokercolor', 'raise')
  }

  route_game(): void {
    const { info, scope } = this.poker.game
    const tour = info.gameInfo.tour?.id
    // The entrance is kept while the tournament stays the same and replaced when the id changes; a
    // table without a tournament has none.
    if (tour !== this.entrance?.tour) {
      this.entrance = tour ? new Entrance(tour, scope) : undefined
      if (this.entrance) this.entrance.changed = () => this.checkReentryButton()
    }
    this.checkControlButtons()
  }

  route_outs(): void {
    // The tick must be set before the buttons are checked, since `isIdle` reads it.
    this.sitOut.input.checked = this.poker.game.seats.isout
    this.checkControlButtons()
  }

  route_indeal = () => this.checkControlButtons()
  route_cash = () => this.checkControlButtons()
  route_players = () => this.checkControlButtons()
  route_state = () => this.checkControlButtons()
  onplacechanged = () => this.route_outs()

  private checkControlButtons(): void {
    const { game, seats, layout, centre, isCash } = this.poker
    const { isRealPlayer, realPlayers } = game.seats
    // Idle means sitting out and not in the current deal, or being the only real player. Someone
    // who ticks the box in mid-deal is not idle until the deal is over for them.
    const isIdle = (!seats.iamindeal && this.sitOut.input.checked) || realPlayers === 1
    const offersSeat = this.canSit && !this.isSittingDown
    void makeVisible(this.playerColumn, isRealPlayer)
    void makeVisible(this.askBuy, isCash && (!seats.iamindeal || seats.mycash === 0))
    void makeVisible(this.invite, isRealPlayer && isIdle && (isCash || game.phase.gameState === 'notstarted'))
    void makeVisible(this.toFight, offersSeat)
    void makeVisible(this.choose, offersSeat)
    // A reservation for place 0 counts, hence `>= 0`.
    void makeVisible(this.back, !isRealPlayer && game.seats.myreservation >= 0 && !this.isSittingDown)
    const isAlone = layout.realPlayers === 1
    // With one real player the button moves to the middle of the table; otherwise it returns to
    // its spot before `choose`. The parent is compared first, so that repeated checks don't move
    // it needlessly.
    if (isAlone && this.toFight.parentElement !== centre.table) centre.table.append(this.toFight)
    else if (!isAlone && this.toFight.parentElement !== this.row) this.choose.before(this.toFight)
    this.checkReentryButton()
    layout.requestIfNewPass('controls')
  }

  private checkReentryButton(): void {
    const { entrance, register } = this
    const entry = entrance?.mine.state
    // No entry yet offers registration, and 'out' offers a re-entry; any other state hides the
    // button even while the entrance is open.
    const isOffered = entrance?.isOpen && (entry === undefined || entry === 'out')
    const price = entrance?.follow(isOffered)
    void makeVisible(register, isOffered)
    if (isOffered) setContent(register, withPrice(entry ? '{Poker_reentry}' : '{Register}', price))
  }

  private get canSit(): boolean {
    return this.poker.game.seats.getMyPlace(true) < 0 && this.poker.seats.freeSeats.length > 0
  }

  private button(name: string, text: string, onclick: () => void): HTMLButtonElement {
    const button = construct('button.display_none', this.row, onclick)
    button.name = name
    setContent(button, text)
    return button
  }

  private async sendSitOut(isOn: boolean): Promise<void> {
    // On a refusal the tick goes back to what the seats last reported.
    if (
      isRefusal(
        await this.poker.game.commands.send('move', `sitoutnexthand ${Number(isOn)}`, {
          within: this.poker.game.scope,
        }),
      )
    )
      this.route_outs()
  }

  private async enterTournament(): Promise<void> {
    void slot('askPushPermission')?.('poker tournament')
    const { entrance, register } = this
    if (!entrance) return
    // Disabled until the reply has been dealt with, so one entry is not sent twice by impatient
    // clicks.
    register.disabled = true
    const reply = await entrance.enter({ as: 'player' }, entrance.pressed)
    log(`reg respond is ${JSON.stringify(reply)}`)
    if (reply.ok) await entrance.entryCame()
    register.disabled = false
    this.checkReentryButton()
  }

  private sitRandom(): void {
    // The last free seat may have gone since the button was drawn. Past this check the list has at
    // least one seat, which the index below relies on.
    if (!this.canSit) return
    const { game, seats, buyIn } = this.poker
    const free = seats.freeSeats
    const setSitting = (on: boolean) => {
      this.isSittingDown = on
      this.checkControlButtons()
    }
    setSitting(true)
    // The pause ends after a second whether or not a seat was given, so a failed request can be
    // repeated.
    game.scope.after(game.clock, SITTING_DOWN_MS, () => setSitting(false))
    // Called before the seat request, so that the time for buying without a question is already
    // running when the offer comes.
    buyIn.buyAtOnce()
    void game.sitting.sitRequest(free[Math.floor(Math.random() * free.length)]!, 'random')
  }
}
