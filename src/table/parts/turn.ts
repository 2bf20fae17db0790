import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { addressee } from '../../core/addressee'
import { announce } from '../../runtime/kit/announce'
import { playSound } from '../../runtime/sounds'
import type { Game } from '../game'
import { loadOptional } from '../optional'
import type { Routes } from '../routes'

declare module '../../base/slots' {
  interface Slots {
    /** A game has begun: a moment at which the advertising may show its banner. */
    gameStartCheckBanner(options: { force: true; mininterval?: 1; maxperiod: number }): void
  }
}

type CallKind = 'move' | 'start' | 'action'

/** A turn of the user's, as long as it lasts. An answer that comes later is of no account. */
class MyTurn {
  /** Whether they have yet to be called, have been, or have done something since. */
  stage: 'new' | 'called' | 'acted' = 'new'
  /** How many of their moves have no answer yet. */
  unanswered = 0
}

/** Whose turn it is, and calling the user when it is theirs. */
export class Turn implements Routes {
  /** The seats that show the turn arrow. */
  turnOf: readonly number[] = []
  lastMove: unknown
  /** By seat. */
  tricks: readonly string[] | undefined
  private waiting: readonly number[] = []
  /** What the user may move, until it is withdrawn. */
  private offer: Scope | undefined
  /** The seat whose cards they are, which may be another's. */
  private hand: number | undefined
  private myTurn: MyTurn | undefined
  /** What the user was asked when this looked last. */
  private questions: readonly unknown[] = []
  private hasWaited = false
  private needSGB = false
  private hadBanner = false

  constructor(private readonly game: Game) {}

  start(): void {
    const { scope, item } = this.game
    scope.add(Bus.on('afterfromserver', this.look))
    scope.add(() => Bus.delay('afterfromserver'))
    scope.add(() => addressee.playOn(item, true))
  }

  /** The table waits for the user: for a move, or for the answer to a question. */
  get waitsForMe(): boolean {
    return this.isMine || this.game.dialogs.openQuestion !== undefined
  }

  private get isMine(): boolean {
    return this.isAwaited && !this.myTurn?.unanswered
  }

  /** Where the service names nobody, whoever can move is awaited. It may name the hand in place of its player. */
  private get isAwaited(): boolean {
    const { seats, roles, phase, info, contracts } = this.game
    if (!seats.isPlayer || phase.isfinished) return false
    const canMove = this.offer?.ended === false
    // When all have passed, the last bidding box may stay told until the next deal.
    if (this.waiting.length === 0) return phase.inprogress && phase.gameState !== 'dealcompleted' && canMove
    const hand = canMove ? this.hand : undefined
    const isPlay = info.isbridge && phase.gameState === 'cardplay'
    const isDummy = isPlay && hand === undefined && contracts.contract?.declarer === (seats.myPlace + 2) % 4
    return this.waiting.some(seat => (roles.playsOn(seat) ? !isDummy : seat === hand && !roles.canOperate))
  }

  route_waiting(seats: readonly number[]): void {
    this.waiting = seats
    this.follow()
  }

  /** Records come in any order: the seat may be told after the turn. */
  onplacechanged(): void {
    this.follow()
  }

  watch_question(): void {
    this.follow()
  }

  ondealend(): void {
    this.myTurn = undefined
    this.follow()
  }

  route_arrows(seats: readonly number[]): void {
    this.turnOf = seats
    for (const { place } of this.game.seats.all) this.checkArrow(place)
  }

  route_players(): void {
    this.refresh()
  }

  route_game(): void {
    this.refresh()
  }

  route_state(): void {
    this.refresh()
  }

  checkArrow(seat: number): void {
    const { seats, dialogs } = this.game
    const isAsked = seat === seats.myPlace && dialogs.isAsking
    const player = seats.getPlayer(seat)
    player?.markTurn(this.turnOf.includes(seat))
    player?.showArrow(this.turnOf.includes(seat) && !isAsked)
  }

  /** The user can move something. After a move of theirs that is another turn, though nobody else was named between. */
  offered(hand?: number): void {
    const offer = this.game.moments.offer()
    if (offer === this.offer) return
    this.offer = offer
    this.hand = hand
    offer.add(this.follow)
    if (this.myTurn?.stage === 'acted') this.myTurn = undefined
    this.follow()
  }

  /** The user's move is on its way. The result hears of its answer: a refused move leaves the turn theirs. */
  moveSent(): (isRefused: boolean) => void {
    const { seats, isSolo, item } = this.game
    if (!isSolo) seats.getPlayer(seats.myPlace)?.hideArrow()
    addressee.playOn(item)
    const turn = this.myTurn
    // Whoever moves need not be called, however soon they did: the answer may come before the next turn is told.
    if (turn) Object.assign(turn, { stage: 'acted', unanswered: turn.unanswered + 1 })
    this.follow()
    return isRefused => {
      if (turn) turn.unanswered--
      if (turn && isRefused) turn.stage = 'new'
      if (isRefused) this.checkArrow(seats.myPlace)
      this.follow()
    }
  }

  /** The user has answered a question: what comes next in their turn calls them again. */
  acted(): void {
    if (this.myTurn?.stage === 'called') this.myTurn.stage = 'acted'
    this.follow()
  }

  private refresh(): void {
    this.route_arrows(this.turnOf)
    this.follow()
  }

  /** Something has changed that may end the user's turn, or begin it. */
  readonly follow = (): void => {
    this.myTurn = this.isAwaited ? (this.myTurn ?? new MyTurn()) : undefined
    Bus.delay('afterfromserver')
  }

  /** Calls the user to what is new. What they are asked in their turn belongs to it. */
  private readonly look = (): void => {
    const { isMine, waitsForMe, myTurn } = this
    const { dialogs } = this.game
    const questions = [dialogs.openQuestion, dialogs.openInquiry].filter(each => each !== undefined)
    const isNewTurn = isMine && myTurn?.stage === 'new'
    const isAsked = questions.some(each => !this.questions.includes(each)) && (!isMine || myTurn?.stage === 'acted')
    this.questions = questions
    if (isNewTurn) myTurn.stage = 'called'
    if (isNewTurn || isAsked)
      this.call(isNewTurn ? 'move' : dialogs.currentDialog?.code === 'start' ? 'start' : 'action')
    if (this.hasWaited && !waitsForMe) Bus.fire('actiondrops', '')
    this.hasWaited = waitsForMe
  }

  private call(kind: CallKind): void {
    const { game } = this
    if (document.hidden) {
      log('game: Trying play move sound because hidden')
      void playSound('move')
      void loadOptional('mods/notificator').then(module => module?.notify(game, kind))
    }
    // A question is told by its own words.
    if (kind === 'move') announce(game.isActive ? '{Yourmove}' : markup`{Yourmove}: ${game.title.text}`)
    log(`game: WantsAction: ${kind}`)
    Bus.fire('wantsaction', game)
    this.checkArrow(game.seats.myPlace)
  }

  route_tricks(tricks: readonly string[] | undefined): void {
    this.tricks = tricks?.map(entry => entry.split(':')[0]!)
  }

  ongameend(): void {
    this.needSGB = true
    addressee.gameEnded(this.game.item)
  }

  route_move(move: unknown): void {
    this.lastMove = move
    this.route_cardmove()
  }

  route_cardmove(): void {
    if (!this.needSGB) return
    this.needSGB = false
    const { seats } = this.game
    const isHurried = (seats.getPlayer(seats.myPlace)?.timer.getValue() || Number.POSITIVE_INFINITY) < 60_000
    const first = this.hadBanner ? {} : { mininterval: 1 as const }
    this.hadBanner = true
    slot('gameStartCheckBanner')?.({ force: true, ...first, maxperiod: isHurried ? 5000 : 10_000 })
  }
}
