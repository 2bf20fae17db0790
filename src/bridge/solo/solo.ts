import { Bus } from '../../base/bus'
import { type Clock, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { log, reportFailure } from '../../base/log'
import type { MarkupPart } from '../../base/markup'
import { Scope } from '../../base/scope'
import { recordOf } from '../../gate/read'
import { isMe, person } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { makeCool } from '../../runtime/celebrations'
import { goLocation } from '../../runtime/history'
import { toast } from '../../runtime/kit/toast'
import { swiper } from '../../runtime/shell/swiper'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import type { SoloDriver } from '../../table/solo'
import { Vgame } from '../../table/vgame'
import { writePBN } from '../pbn/export'
import { Actions } from './actions'
import { type Deal, FULL_HAND } from './deal'
import { Desk } from './desk'
import { Editor } from './editor'
import { Frames } from './frames'
import { Icons } from './icons'
import type { SoloEvent } from './neighbours'
import { Play } from './play'
import { isSameDeal, Progress, type ProgressRecord, restorePosition } from './progress'
import { Puzzle } from './puzzle'
import { Robots } from './robots'
import type { SeriesShelf } from './series'
import { dealBoard, newDealFrame } from './setup'
import { exportOf, queryOf, type ShareParameters, shareParameters } from './share'
import { simulationMenu } from './simulation-menu'
import { Sources } from './sources'
import {
  boardsOf,
  type Fields,
  fieldText,
  gameOf,
  isBlank,
  optionOf,
  readStartData,
  type StartData,
  seatStringOf,
} from './start-data'
import { thinkers } from './thinkers'
import { titleOf } from './titles'
import { showPuzzleTexts } from './windows'

export interface ShareOptions {
  mode?: string | undefined
  /** "pov": the seat from which the table is seen. */
  me?: number | 'pov' | undefined
}

/** The table of one user, for bridge and preferans. It plays the service's part, and the card table draws it. */
export class Solo implements SoloDriver {
  static readonly map = new Map<string, Solo>()

  readonly scope = new Scope()
  readonly clock: Clock = systemClock
  readonly frames: Frames
  readonly desk: Desk
  readonly progress: Progress
  readonly play: Play = new Play(this)
  readonly robots: Robots = new Robots(this, thinkers)
  readonly puzzle: Puzzle = new Puzzle(this)
  readonly sources: Sources = new Sources(this)
  readonly editor: Editor = new Editor(this)
  readonly icons: Icons = new Icons(this)
  readonly actions: Actions = new Actions(this)
  deal: Deal
  initData: StartData = { payload: {} }
  boards: readonly Fields[] = []
  event: SoloEvent | undefined
  /** Made with the first deal, so that a link which cannot be read opens no empty table. */
  vgame: Vgame | undefined
  game: Game | undefined
  /** The user's stay where they have pressed for the table. It does not come forward for whoever has left that. */
  from: Scope | undefined
  location = ''
  /** The deal that was left here lies on the table, and the user may want another one. */
  offersNewDeal = false
  private readonly back: string
  private opened: Promise<void> = Promise.resolve()
  /** An event's viewer does not wait for the board that it deals. */
  private dealing: Promise<void> = Promise.resolve()
  private gameName: Deal['game']
  private starts = 0
  /** How a puzzle that was just dealt begins once the table stands. */
  private opening: 'withtexts' | 'plain' | undefined

  constructor(
    readonly id: string,
    data: unknown,
    private readonly shelves: (game: string) => SeriesShelf,
  ) {
    Solo.map.set(id, this)
    this.frames = new Frames(id, wsGate)
    this.desk = new Desk(id)
    this.progress = new Progress(record => this.desk.write(record), this.clock)
    // What was done last must not wait for a page that is going away.
    this.scope.listen(window, 'pagehide', () => this.progress.flush())
    this.scope.add(Bus.on('loggedin', () => this.welcome()))
    this.back = fieldText(recordOf(data), 'back')
    this.gameName = gameOf(recordOf(data), 'bridge')
    this.deal = dealBoard({}, this.gameName, this.frames, toast)
    this.open(data)
  }

  // ---- Starting

  open(data: unknown): void {
    const opening: Promise<void> = this.sources
      .open(data)
      .then(() => this.dealing)
      .catch(failure => reportFailure(failure, `solo: ${this.id}`))
      .then(() => {
        // A start that found nothing to deal leaves no table behind.
        if (this.opened === opening && !this.vgame) this.remove()
      })
    this.opened = opening
  }

  /** The table once it stands; nothing when the start found no deal. */
  get whenReady(): Promise<Game | undefined> {
    const dealt = this.opened.then(() => this.dealing)
    return dealt.then(async () => (await this.vgame?.whenReady) ?? undefined)
  }

  /**
   * Starts the table with new data, or again with its own. `found` is what was left here of it; else only the first start
   * of whoever is here looks for that.
   */
  init(given?: unknown, found?: ProgressRecord | Promise<ProgressRecord>): Promise<void> {
    this.dealing = this.begin(given, found)
    return this.dealing
  }

  private async begin(given: unknown, found: ProgressRecord | Promise<ProgressRecord> | undefined): Promise<void> {
    const start = ++this.starts
    const { myEvent: formerEvent } = this.initData.payload
    if (given !== undefined) this.initData = readStartData(given)
    const { payload } = this.initData
    this.event = payload.myEvent as SoloEvent | undefined
    this.gameName = gameOf(payload, this.gameName)
    const data = this.ownData
    const isEventGoingOn = formerEvent !== undefined && formerEvent === payload.myEvent
    const isFirst = start === 1 || (given !== undefined && !isEventGoingOn && !this.isMine)
    const finding = found ?? (isFirst && this.desk.find(data ? 'solo' : 'progress'))
    const [kept] = finding ? await Promise.all([finding, cssInject('solo')]) : []
    if (start !== this.starts || this.scope.ended) return
    this.boards = boardsOf(this.initData)
    if (kept) this.comeBack(kept, data)
    else {
      this.progress.begin(this.boards.length, data, undefined, isEventGoingOn)
      if (isEventGoingOn) this.turnTo(0)
      else this.lay(0, 'withtexts')
    }
  }

  /** To the board that was in view, if these are the same boards. */
  private comeBack(kept: ProgressRecord, data: StartData | undefined): void {
    const { state } = kept
    const isSame = state && this.boards[state.boardIndex] && isSameDeal(this.dealt(state.boardIndex), state)
    if (state && !isSame) log('solo: stored session is for another deal')
    this.progress.begin(this.boards.length, data, kept, isSame)
    this.turnTo(isSame ? state.boardIndex : 0)
  }

  /** Shows a board as the user left it. */
  turnTo(index: number): void {
    const deal = this.dealt(index)
    const left = this.progress.leftAt(deal, index)
    if (left) restorePosition(deal, left)
    this.lay(index, left && deal.trick.cardsplayed > 0 ? undefined : 'withtexts', deal)
  }

  get boardIndex(): number {
    return this.progress.record.currentBoard
  }

  switchBoard(index: number): void {
    if (index === this.boardIndex || !this.boards[index]) return
    this.editor.end()
    this.turnTo(index)
  }

  /** Deals the board in view again, `fromStart` also without the play that it was given with. */
  replay(fromStart = false): void {
    const deal = this.dealt(this.boardIndex)
    if (fromStart && !deal.ispuzzle && deal.trick.cardsplayed > 0) {
      deal.next = deal.openingLeader
      deal.redeal()
    }
    this.lay(this.boardIndex, 'plain', deal)
  }

  private dealt(index: number): Deal {
    return dealBoard(this.boards[index] ?? {}, this.gameName, this.frames, toast)
  }

  private lay(index: number, opening: Solo['opening'], deal = this.dealt(index)): void {
    const { frames, robots, boards } = this
    robots.cancel()
    this.puzzle.reset()
    this.play.phase = undefined
    this.progress.record.currentBoard = index
    this.opening = opening
    this.deal = deal
    log(`solo: initBoard ${index} mode=${deal.mode} maxplayers=${deal.maxplayers}`)
    this.location = this.locationOf(deal.board)
    this.vgame ??= this.makeTable()
    const title = `${boards.length > 1 ? `${index + 1}. ` : ''}${titleOf(deal, recordOf(this.event?.data), this.scoring)}`
    frames.set(newDealFrame(deal, { title, location: this.location }))
    robots.dropTable()
    this.sources.sendTitleScore()
    deal.trick.send()
    this.onReady()
  }

  /** The address that brings the deal; none for one that only this device has. */
  private addressOf(data: StartData, board: Fields = data.payload): string {
    const { seria, puzzle } = this.sources
    const uniq = fieldText(board, 'uniq')
    const task = seria?.id ?? puzzle
    const given = fieldText(board, 'location') || fieldText(data, 'location')
    return given || (uniq && `?${uniq}`) || (task ? this.ownAddress(`task=${task}`) : '')
  }

  private ownAddress(what: string): string {
    return `?view${this.id === 'viewer' ? '' : `&id=${encodeURIComponent(this.id)}`}&${what}`
  }

  /** An address that opens the table again after a reload. */
  private locationOf(board: Fields): string {
    return this.addressOf(this.initData, board) || this.ownAddress('onload=1')
  }

  private makeTable(): Vgame {
    const vgame = new Vgame({
      id: this.frames.topic,
      type: 'cards',
      solo: this,
      onclick: event => this.actions.onclick(event),
      onready: game => this.ongameready(game),
    })
    void vgame.whenReady.then(game => game ?? this.remove())
    return vgame
  }

  private ongameready(game: Game): void {
    document.documentElement.classList.remove('soloboot')
    log(`solo: ${this.id}: ongameready`)
    this.game = game
    game.scope.add(() => this.remove())
    this.icons.install(game)
    if (this.from?.ended) swiper().keepBehind(game.holder)
    // Showing it closes all windows.
    else void this.vgame?.show()
    this.onReady()
  }

  /** Runs when both the table and the board stand, and the user is there: what it opens must not lie over another page. */
  private readonly onReady = (): void => {
    const { game, deal, play, puzzle, editor, opening } = this
    if (!game?.place.isInFront(this.onReady)) return
    log(`solo: ${this.id} onReady: mode=${deal.mode}`)
    this.opening = undefined
    const { classList } = game.areas.playArea
    classList.add('solotable')
    classList.toggle('noclosedcards', deal.isonemove)
    classList.toggle('onehandonly', deal.hands.filter(hand => hand?.isOpened).length === 1)
    classList.toggle('puzzle', deal.ispuzzle)
    game.seats.recheck()
    play.sendAuction()
    play.sendContract()
    if (editor.isEditing) editor.draw()
    else if (deal.isviewer && !deal.hasKnownCards) void editor.newBoard()
    else {
      if (opening) puzzle.start(opening === 'withtexts')
      if (!puzzle.isStarting && !puzzle.checkDone()) this.startPhase()
      if (opening === 'withtexts' && optionOf(this.initData, 'calculate')) void simulationMenu(this)
      if (this.offersNewDeal) void editor.newBoard()
    }
    this.offersNewDeal = false
    this.positionChanged()
  }

  startPhase(): void {
    if (this.puzzle.isStarting) this.puzzle.stopWaiting()
    this.play.startPhase()
    // After the first lead's marks, which are worked out sooner.
    void this.robots.ddTable()
    this.positionChanged()
  }

  remove(): void {
    if (this.scope.ended) return
    this.scope.end()
    // The table may be opened again at once.
    this.progress.flush()
    this.robots.cancel()
    this.puzzle.reset()
    Solo.map.delete(this.id)
    // A table that outlived its driver would take no command.
    this.vgame?.release()
    this.frames.close()
  }

  // ---- What is kept

  /** The deals that only this device has: neither those with an address of their own nor an empty table. */
  private get ownData(): StartData | undefined {
    const data = this.event ? this.sources.file : this.initData
    return data && !isBlank(data) && !this.addressOf(data) ? data : undefined
  }

  get isMine(): boolean {
    return this.progress.record.by === person()
  }

  /**
   * Whoever signs in finds their own, and beside it what they have just done here as a guest. When a sign-in ends, the
   * table goes on.
   */
  private welcome(): void {
    if (this.isMine || !person()) return
    this.progress.flush()
    if (isBlank(this.initData) || this.ownData) this.open({ onload: true })
    else void this.init(undefined, this.desk.find('progress', true))
  }

  /** The edited cards become the board, for a replay and for the next visit. */
  keepEditedDeal(): void {
    const { p: _p, _p: _played, move: _move, variants: _variants, location: _location, ...kept } = this.deal.board
    const { own } = this.deal.layouts
    const board = {
      ...kept,
      // Whatever else told the hands.
      ...Object.fromEntries([...'nesw', 'h0', 'h1', 'h2', 'h3'].map(name => [name, ''])),
      PBN: undefined,
      hands: own.knownHands > 0 ? own.startPBN.split(' ') : [],
    }
    this.boards = this.boards.with(this.boardIndex, board)
    this.progress.forget()
    this.deal.board = board
    if (this.event) {
      this.sources.keepHandsOfEvent(own.startPBN.split(' '))
      this.progress.keepData(this.ownData)
      return
    }
    const payload = this.boards.length > 1 ? { ...this.initData.payload, boards: this.boards } : board
    this.initData = { ...this.initData, payload, location: '' }
    this.setLocation(this.locationOf(board))
    this.progress.keepData(this.ownData)
  }

  positionChanged(): void {
    const { game, getUndo } = this
    if (!game) return
    // During the play the plates carry the contract and the tricks; in the editor they take cards.
    const isUsed = this.play.phase === 'playing' || this.editor.isEditing
    const isNameless = !isUsed && (this.ispuzzle || !this.deal.players.some(Boolean))
    game.seats.setNoNames(isNameless)
    this.icons.refresh(game)
    this.frames.set({ undo: getUndo === true ? '*' : getUndo ? { button: getUndo } : '' })
    if (this.deal.hasKnownCards) this.progress.keepState(this.deal, this.event?.place, this.editor.takenBack)
  }

  // ---- Puzzles

  get shelf(): SeriesShelf {
    return this.shelves(this.gameName)
  }
  get hasSequel(): boolean {
    return this.sources.seria !== undefined || this.boardIndex + 1 < this.boards.length
  }
  /** A puzzle that the user did not bring. */
  get isSolving(): boolean {
    return this.ispuzzle && this.initData.source !== 'manual'
  }
  get mayEdit(): boolean {
    return !this.ispuzzle || env.LOCALTEST || isMe(this.sources.owner)
  }

  showTexts(): void {
    void showPuzzleTexts(this, false)
  }

  solved(): void {
    if (!this.deal.isonemove) void makeCool({ code: 'puzzledone', count: 20, force: true })
    this.sources.markSolved()
  }

  // ---- What the table asks

  /** Answered after the table has finished with the user's move, as a service would. */
  move(command: string, data?: unknown): void {
    queueMicrotask(() => this.actions.command(command, data))
  }

  get myplace(): number | undefined {
    return this.deal.myplace
  }
  get startCards(): number {
    // The cards must not change their size with every edit.
    return this.editor.isEditing ? FULL_HAND : this.deal.startCards
  }
  get ispuzzle(): boolean {
    return this.deal.ispuzzle
  }
  get canOperate(): boolean {
    return this.deal.isviewer
  }

  get getUndo(): boolean | { action: string; caption: string } {
    const { deal, play } = this
    if (this.editor.isEditing) return false
    if (deal.isviewer && play.phase === 'playing' && deal.hands[deal.next]?.count && !deal.isOpened(deal.next)) {
      return { action: 'openhand', caption: '{Open}' }
    }
    const mayBid = deal.isviewer && play.phase !== 'bidding' && deal.auction.isEmpty && deal.fullSeats.length > 0
    return play.canUndo || (mayBid && { action: 'setauction', caption: '{Auction}' })
  }

  fillMenu(): MarkupPart {
    return this.actions.fillMenu()
  }

  externalAction(name: string): void {
    this.actions.externalAction(name)
  }

  auctionClick(): boolean {
    const isBeginning = this.puzzle.isStarting
    if (isBeginning) this.startPhase()
    return isBeginning
  }

  clickBack(): boolean {
    const place = fieldText(recordOf(optionOf(this.initData, 'event')), 'id') || this.back
    // The start data may come from a link, which must not choose another site.
    if (!/^[\w.-][\w./-]*$|^\/[\w.-][\w./-]*$/.test(place)) return false
    goLocation(place)
    return true
  }

  onroseclick(): boolean {
    this.event?.roseClick()
    return true
  }

  // ---- What the windows and the event viewer ask

  send(lines: string): void {
    this.frames.send(lines)
  }

  sendHands(): void {
    this.deal.sendHands()
  }

  setLocation(location: string): void {
    this.location = location
    this.game?.place.checkLocation()
  }

  /** The same board as it was played at another table. */
  setProtocol(protocol: object): void {
    const fields = recordOf(protocol)
    const { auction: _a, a: _short, contract: _c, declarer: _d, p: _p, _p: _played, ...board } = this.deal.board
    const players = [0, 1, 2, 3].map(seat => seatStringOf(fields, seat))
    this.boards = this.boards.with(this.boardIndex, { ...board, ...fields, players })
    this.replay()
  }

  get scoring(): string {
    return String(optionOf(this.initData, 'scoring') ?? fieldText(recordOf(this.event?.data), 'scoring'))
  }

  getJSON({ mode, me }: ShareOptions = {}): ShareParameters {
    const { scoring, id } = this
    const seat = me === 'pov' ? this.game?.view.getpov : me
    return { ...shareParameters(this.deal, { mode, me: seat }), id, ...(scoring && { scoring }) }
  }

  makeShareUrl(options?: ShareOptions): string {
    return queryOf(this.getJSON(options))
  }

  get fullPBN(): string {
    const event = fieldText(recordOf(this.event?.data), 'name')
    const ismatch = Boolean(optionOf(this.initData, 'ismatch'))
    return writePBN({ ...exportOf(this.deal), event, scoring: this.scoring, ismatch })
  }
}
