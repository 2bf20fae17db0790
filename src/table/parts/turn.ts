import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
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

export type ActionKind = 'move' | 'bid' | 'start' | 'action'

/** Whose turn it is, and calling the user when it is theirs. */
export class Turn implements Routes {
  /** The table waits for the user. */
  waitAction = false
  /** The seats that show the turn arrow. */
  turnOf: readonly number[] = []
  lastMove: unknown
  /** By seat. */
  tricks: readonly string[] | undefined
  private waiting: readonly number[] = []
  private needSGB = false
  private hadBanner = false

  constructor(private readonly game: Game) {}

  start(): void {
    const { scope, item } = this.game
    scope.add(() => this.dropAction())
    scope.add(() => addressee.playOn(item, true))
  }

  route_waiting(seats: readonly number[]): void {
    this.waiting = seats
    const { isPlayer, myPlace } = this.game.seats
    if (isPlayer && seats.includes(myPlace)) this.wantsAction('move')
    else this.dropAction()
  }

  /** Records come in any order: the seat may be told after the turn. */
  onplacechanged(): void {
    this.route_waiting(this.waiting)
  }

  route_arrows(seats: readonly number[]): void {
    this.turnOf = seats
    for (const { place } of this.game.seats.all) this.checkArrow(place)
  }

  route_players(): void {
    this.route_arrows(this.turnOf)
  }

  route_game(): void {
    this.route_arrows(this.turnOf)
  }

  route_state(): void {
    this.route_arrows(this.turnOf)
  }

  checkArrow(seat: number): void {
    const { seats, dialogs } = this.game
    const isAsked = seat === seats.myPlace && dialogs.isAsking
    const player = seats.getPlayer(seat)
    player?.markTurn(this.turnOf.includes(seat))
    player?.showArrow(this.turnOf.includes(seat) && !isAsked)
  }

  wantsAction(kind: ActionKind): void {
    if (this.waitAction) return
    const { game } = this
    if (document.hidden) {
      log('game: Trying play move sound because hidden')
      void playSound('move')
      void loadOptional('mods/notificator').then(module => module?.notify(game, kind))
    }
    this.waitAction = true
    // A question is told by its own words.
    if (kind === 'move' || kind === 'bid') {
      announce(game.isActive ? '{Yourmove}' : markup`{Yourmove}: ${game.title.text}`)
    }
    log(`game: WantsAction: ${kind}`)
    Bus.fire('wantsaction', game)
    this.checkArrow(game.seats.myPlace)
  }

  /** The user has acted, or need not any more. */
  dropAction(): void {
    if (!this.waitAction) return
    this.waitAction = false
    Bus.delay('actiondrops')
    Bus.delay('afterfromserver')
  }

  /** The user's move is on its way. The result gives the turn back, for a move that is refused. */
  moveSent(): () => void {
    const { seats, isSolo, item } = this.game
    if (!isSolo) seats.getPlayer(seats.myPlace)?.hideArrow()
    addressee.playOn(item)
    this.dropAction()
    return () => {
      if (this.game.DONE) return
      this.route_waiting(this.waiting)
      this.checkArrow(seats.myPlace)
    }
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
