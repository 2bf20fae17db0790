/*
 * Builds the card table of one game and joins its parts. The constructor makes the holders and
 * then the parts, which receive the table itself and so reach one another through its fields.
 * Records for a move go to the input as offers, while other calls from the game are passed to the
 * part concerned: layout, side panel, plates or corners. Keys in the records that name a place are
 * turned into holders here. The order in the constructor matters, since a part can use only what
 * was made before it.
 */
import type { Clock } from '../../base/clock'
import { env } from '../../base/env'
import type { Scope } from '../../base/scope'
import { construct } from '../../runtime/kit/construct'
import { track } from '../../runtime/settings'
import { cssInject } from '../../runtime/styles'
import type { Draginfo } from '../../table/drag/draginfo'
import type { MomentName, Told } from '../../table/evidence'
import type { Game } from '../../table/game'
import { isHandled, markHandled } from '../../table/handled'
import type { KindHooks } from '../../table/kind'
import type { Card } from '../deck/card'
import { cardHost } from '../deck/game-host'
import type { CardHost } from '../deck/host'
import { Cardholder } from '../holder/cardholder'
import { Audit } from '../layout/audit'
import { Layout } from '../layout/layout'
import { handRect } from '../layout/measure'
import type { Rect } from '../layout/rects'
import { Spots } from '../layout/spots'
import { Account } from './account'
import { AddOns } from './add-ons'
import { Battle } from './battle'
import { BoardInfo } from './bridge/board-info'
import { selectBoards } from './bridge/deal-choice'
import { DoubleDummy } from './bridge/double-dummy'
import { SidePanel } from './bridge/side-panel'
import { Corners } from './corners'
import { Counters } from './counters'
import { Hands } from './hands/hands'
import { Holders } from './holders'
import { Hooks } from './hooks'
import { Input } from './input/input'
import { InstantMove } from './input/instant'
import { Premove } from './input/premove'
import { SpecialButtons } from './input/special'
import { Moves } from './moves'
import { Plates } from './plates'
import { CARD_RECORDS, type CardRoutes, type MoveRecord, readTrick } from './records'
import { Reveal } from './reveal'
import { Trick } from './trick'

export const ready = (): Promise<void> => cssInject('cards')

/** The table of every game of tricks, and of attack and defence. The domino table extends it. */
export class Cards implements CardRoutes, KindHooks {
  readonly records = CARD_RECORDS
  /**
   * A child of the game's scope, shared by the parts that take one.
   */
  readonly scope: Scope
  readonly clock: Clock
  /** The game as its cards see it. */
  readonly table: CardHost
  /**
   * Made before the body of the constructor runs, so it is ready for the game and the holders,
   * which receive it there.
   */
  readonly panel = construct('.cardspanel.use_bg')
  readonly hooks: Hooks
  readonly holders: Holders
  /**
   * Knows the table only through the two functions that it is given.
   */
  readonly account: Account
  readonly hands: Hands
  readonly trick: Trick
  readonly moves: Moves
  readonly battle: Battle
  readonly input: Input
  readonly premove: Premove
  readonly instant: InstantMove
  readonly special: SpecialButtons
  readonly plates: Plates
  readonly counters: Counters
  readonly corners: Corners
  readonly sidePanel: SidePanel
  readonly boardInfo: BoardInfo
  readonly dd: DoubleDummy
  readonly spots: Spots
  readonly layout: Layout
  readonly audit: Audit
  readonly reveal: Reveal
  /** In the order in which they hear a record. */
  readonly parts: object[]
  /** The place in a battle line that the key of the latest `findHolder` named. */
  battlePos: number | undefined

  constructor(readonly game: Game) {
    const scope = game.scope.child()
    this.scope = scope
    this.clock = game.clock
    this.table = cardHost(game)
    // One object under two names: code that has only the card host finds the same hooks there.
    this.hooks = this.table.hooks = new Hooks(this)
    this.layout = new Layout(this, scope)
    game.setModule('cards', this)
    game.screen.setWideModel()
    game.setTopPanel(this.panel)
    this.holders = new Holders(this.table, this.panel)
    // Both functions look their part up when they are called. `moves` does not exist yet at this
    // point, so passing its method directly would fail.
    this.account = new Account(
      text => this.holders.codesOf(text),
      (move, isInHand) => this.moves.struckOut(move, isInHand),
    )
    // Each assignment fills its field while the list is being built, so a constructor can read the
    // parts above it but finds those below undefined. Moving an entry changes both what its
    // constructor can use and when it hears a record. The layout was made earlier but stands near
    // the end, so it hears a record after the parts that change the cards.
    this.parts = [
      (this.plates = new Plates(this, scope)),
      (this.instant = new InstantMove(this, scope)),
      (this.hands = new Hands(this, scope)),
      (this.trick = new Trick(this, scope)),
      (this.moves = new Moves(this)),
      (this.battle = new Battle(this)),
      (this.input = new Input(this, scope)),
      (this.premove = new Premove(this, scope)),
      (this.special = new SpecialButtons(this)),
      (this.dd = new DoubleDummy(this)),
      (this.counters = new Counters(this)),
      (this.corners = new Corners(this, scope)),
      (this.sidePanel = new SidePanel(this)),
      (this.boardInfo = new BoardInfo(this)),
      (this.spots = new Spots(this)),
      (this.audit = new Audit(this, scope)),
      (this.reveal = new Reveal(this, scope)),
      new AddOns(this),
      this.layout,
      this.hooks,
    ]
    // Needs the finished parts, since the click handlers take hold of them.
    this.furnish()
    game.attachObject(this)
    // Events missed while the table was loading are played last of these steps, when the parts
    // exist and the game has been given the table.
    this.trick.catchUp()
    this.holders.cards.setDefaultSizes()
  }

  /** The two games in which a card may be chosen ahead of one's turn. */
  get trickGame(): 'bridge' | 'preferans' | undefined {
    return this.table.isbridge ? 'bridge' : this.table.ispref ? 'preferans' : undefined
  }

  mediaChanged(): void {
    this.sidePanel.refreshSideMedia()
  }

  mediaSlot(): HTMLElement | undefined {
    return this.sidePanel.mediaSlot()
  }

  teacherVideo(on: boolean): void {
    this.sidePanel.teacherVideo(on)
  }

  route_move(move: MoveRecord | undefined): void {
    this.input.offer(move, 'move')
  }

  route_onemove(move: MoveRecord | undefined): void {
    // An offer for a seat that the user cannot handle counts as no offer at all. A move without a
    // seat is checked as seat -1.
    this.input.offer(move && this.game.roles.canHandle(move.plno ?? -1) ? move : undefined, 'onemove')
  }

  /** The user has put the card on one of its targets. */
  onDrop(card: Card, _target: unknown): void {
    // The target is left out, so the input has to work out by itself where the card goes.
    this.input.sendCard(card)
  }

  /** Lets a kind that extends this one set the drag input up for each offer. */
  dragInitMove?(drag: Draginfo): void

  /** "c" is the middle, "2" a hand, "B13" or "battle13" place 3 of battle line 1; "trash", "pack" and "talon". */
  findHolder(id: string): Cardholder | HTMLElement | undefined {
    const { holders, battle } = this
    // One leading minus is allowed and has no effect on the result.
    const key = id.replace(/^-/, '')
    const [, line, place] = /^(?:B|battle)(\d)(\d*)$/.exec(key) ?? []
    // Overwritten by every call, also by keys that name no battle line, so read it before looking
    // up another key. Place 0 is kept: the test is on the text "0", which is not empty.
    this.battlePos = place ? Number(place) : undefined
    if (line) return battle.line(Number(line))
    if (/^\d+$/.test(key)) return holders.hand(Number(key))
    if (key === 'B' || key === 'battle') return battle.holder
    if (key === 'c') return holders.trickBox
    if (key === 'talon') return holders.talon
    return key === 'trash' || key === 'pack' ? holders.pack : undefined
  }

  /** The elements that keys joined by "+" name; undefined when there are none. */
  findMoveHolders(text: string): HTMLElement[] | undefined {
    const found = text.split('+').flatMap(key => (key && this.findHolder(key)) || [])
    return found.length > 0 ? found.map(each => (each instanceof Cardholder ? each.holder : each)) : undefined
  }

  /** Where a seat's open cards lie on the screen. */
  handCardsRect(seat: number): Rect | undefined {
    const hand = this.holders.hand(seat)
    return hand && handRect(hand)
  }

  whatIsOver({ cardmoves }: Told): MomentName | undefined {
    // The position counts as over when the account no longer finds the told trick running.
    // Otherwise nothing is reported as over.
    return this.account.isRunning(readTrick(cardmoves)) ? undefined : 'position'
  }

  rehomeBoxes(): void {
    this.plates.rehomeBoxes()
  }

  placeMsg(): void {
    this.layout.adjustSoon()
  }

  sideModeChanged(): void {
    this.sidePanel.refreshSidePanel()
    this.boardInfo.refreshSeatsBox()
  }

  checkTrumpPlace(): void {
    this.corners.placeCompass()
  }

  sideMovesVisible(): boolean {
    return this.holders.cardMove.some(place => place.orientation === 'side' && place.count > 0)
  }

  async selectBoards(): Promise<void> {
    const choice = await selectBoards(this.game)
    // Without a choice the earlier one stays in force.
    if (choice) this.game.operating.setDealsChoice(choice)
  }

  get nickScoreOn(): boolean {
    return this.plates.nickScoreOn
  }

  layoutRequest(reason: string): void {
    this.layout.request(reason)
  }

  layoutStep(reason: string): void {
    this.layout.step(reason)
  }

  layoutRects(): string {
    return this.layout.rects()
  }

  layoutStale(): boolean {
    // Looks at the hands alone; a stale place in the trick or the talon does not count.
    return this.holders.cardHolder.some(hand => hand.placedStale || hand.sizeStale)
  }

  get spotsOn(): boolean {
    return this.spots.spotsOn
  }

  private furnish(): void {
    const { game, panel, holders, trick, counters, input } = this
    track(panel, 'bg')
    // A copy, so a change to the game's list leaves that of the holders as it was.
    game.hands.cardHolder = [...holders.cardHolder]
    game.hands.stock = holders.pack
    panel.append(game.areas.moveControls)
    game.kibitz.checkKibiAll()
    game.areas.playZone.append(panel)
    game.areas.playArea.classList.add('cardgamearea')
    if (env.LOCALTEST) {
      // A developer may turn the table also from a seat.
      delete game.areas.navi.rotate.dataset.visibleifplayer
      game.areas.navi.rotate.classList.add('visible')
    }
    for (const hand of holders.cardHolder) hand.onclick = event => input.handCardClick(event)
    holders.trickLast.onclick = event => {
      // The click goes on to the panel, which contains the last trick. The mark keeps it from
      // being taken there as a click on the table.
      markHandled(event)
      trick.toggleLastTrick()
    }
    // As a property: a watcher's click on a card that nobody hears opens the settings.
    panel.onclick = event => {
      const target = event.target as Element
      // A click beside the enlarged last trick puts it back and does nothing else. Clicks inside
      // it are left out, because its own handler has already toggled it and this line would undo
      // that.
      if (!holders.trickLast.contains(target) && trick.closeLastTrick()) return
      // Comes before the check for handled clicks, so the trick counter answers even when
      // something else has heard the click.
      if (counters.dealPointsOn && target.closest('.play_tricks')) counters.trickCounterClick()
      else if (!isHandled(event)) trick.panelClick(event)
    }
  }
}

export default Cards
