/*
 * Puts a poker table into a game's page: it builds the panels, creates the parts that handle
 * money, seats, board, layout, replay and controls, and attaches itself to the game. The parts
 * reach one another through this object, so the constructor creates them in an order that has to
 * be kept. Records are heard by the parts in the order of `parts`, while questions from the game,
 * such as a custom layout or a replay, are passed on to the part concerned.
 */
import { media } from '../../base/read-env'
import { construct } from '../../runtime/kit/elements'
import { type TrackingElement, track } from '../../runtime/settings'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import type { KindHooks } from '../../table/kind'
import type { ReplayParams } from '../../table/parts/replay'
import { cardHost } from '../deck/game-host'
import type { CardHost } from '../deck/host'
import { PokerAudit } from './audit'
import { Centre } from './centre'
import { Betting } from './controls/betting'
import { BuyIn } from './controls/buy-in'
import { DealerChoice } from './controls/dealer-choice'
import { PreActions } from './controls/pre-actions'
import { SeatActions } from './controls/seat-actions'
import { DealLog } from './deal-log'
import { Gamecards } from './gamecards'
import { PokerLayout } from './layout'
import { Money } from './money'
import { Question } from './question'
import { POKER_RECORDS, type PokerRoutes } from './records'
import { DealReplay } from './replay'
import { PokerSeats } from './seats'

/**
 * Loads both style sheets side by side and fails if either does.
 */
export const ready = (): Promise<unknown> => Promise.all([cssInject('cards'), cssInject('poker')])

/** A poker table of up to ten seats. The service deals and counts; this draws, and sends the user's decisions. */
export class Poker implements KindHooks, PokerRoutes {
  readonly records = POKER_RECORDS
  readonly panel: TrackingElement = construct('.poker.use_bg.cardspanel')
  readonly viewPanel = construct('.poker-view', this.panel)
  readonly controlPanel = construct('.poker-control', this.panel)
  /** The game as its cards see it. */
  readonly table: CardHost
  readonly money: Money
  readonly seats: PokerSeats
  readonly centre: Centre
  readonly layout: PokerLayout
  /**
   * Field initialisers run before the constructor's body, so the audit and the replay receive a
   * Poker without table, seats or layout and cannot use those while they are being constructed.
   */
  readonly audit = new PokerAudit(this)
  readonly replay = new DealReplay(this)
  readonly buyIn: BuyIn
  /** In the order in which they hear a record. */
  readonly parts: readonly object[]

  constructor(readonly game: Game) {
    const { areas, hands, screen } = game
    game.setModule('poker', this)
    screen.setWideModel()
    game.setTopPanel(this.panel)
    areas.playArea.classList.add('fixedavatarsize', 'cardgamearea')
    areas.playZone.prepend(this.panel)
    this.followCloth()

    this.table = cardHost(game)
    this.money = new Money(game)
    this.seats = new PokerSeats(this)
    this.centre = new Centre(this)
    this.layout = new PokerLayout(this)
    this.buyIn = new BuyIn(this)
    const { boxes } = this.seats
    // The board is looked up when a hand changes, not now, so the callback follows whatever
    // `centre` holds by then.
    const gameCards = new Gamecards(game, boxes, () => this.centre.handChanged())
    const log = new DealLog(this.money, () => this.replay.openLastDeal())
    const actions = new SeatActions(this, log.logHolder)
    const panels = [new PreActions(this), this.buyIn, new Betting(this), new DealerChoice(game)]
    // Money comes first, so a record of the blinds has set the scale before the seats and the
    // board hear it. The layout comes after both.
    this.parts = [
      this.money,
      this.seats,
      gameCards,
      this.centre,
      new Question(this),
      this.layout,
      this.audit,
      this.replay,
      log,
      actions,
      ...panels,
    ]

    // Hands are listed by seat, so the index into this list is the seat's number.
    hands.cardHolder = boxes.map(({ hand }) => hand)
    this.viewPanel.append(this.centre.table, ...boxes.map(({ box }) => box), this.layout.buttonElement)
    this.viewPanel.append(areas.centeredButtons, areas.moveControls)
    this.controlPanel.append(actions.row, ...panels.map(({ panel }) => panel))
    // A replay takes no decisions, so its controls stay hidden.
    this.controlPanel.hidden = game.vgame.isReplay
    this.placeLittleIcons(actions.row)
    // Comes last, when all the parts and panels exist, since from here on the game can call this
    // object.
    game.attachObject(this)
  }

  get isCash(): boolean {
    return this.game.info.gameInfo.raw.pokermoney === 'cash'
  }

  route_poker(phase: string): void {
    this.panel.setAttribute('poker_phase', phase)
  }

  /**
   * Runs at once and without a request, under the default reason "poker".
   */
  customLayout(): void {
    this.layout.layout()
  }

  isFastSitout(): boolean {
    return this.isCash && this.game.seats.realPlayers === 1
  }

  parseProto(protocol: string, params: ReplayParams): Promise<void> {
    return this.replay.parseProto(protocol, params)
  }

  makeSnapshot(records: Record<string, unknown>): void {
    this.replay.makeSnapshot(records)
  }

  private followCloth(): void {
    // The handler is set before tracking starts, so not even a first value can be missed.
    this.panel.ontrack = (_, value) => {
      if (value === 'canva') this.panel.dataset.bg = 'galaxy'
    }
    track(this.panel, 'bg')
  }

  /** A screen that is not wide has no height for a status line under the controls. */
  private placeLittleIcons(row: HTMLElement): void {
    const { areas, scope } = this.game
    const query = media('mediaWideChat')
    // Prepending and appending move the one icons element between the two parents; it is never
    // copied.
    const place = () => {
      areas.statusLine.hidden = !query.matches
      if (query.matches) areas.statusLine.prepend(areas.littleIcons)
      else row.append(areas.littleIcons)
    }
    scope.listen(query, 'change', place)
    // The query reports changes only, so the first placing has to be done by hand.
    place()
  }
}

export default Poker
