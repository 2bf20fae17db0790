import { Bus } from '../../base/bus'
import { bridge } from '../../base/phone-app'
import type { Game } from '../game'
import type { TableEvent } from '../records'
import type { Routes } from '../routes'

declare module '../../base/bus' {
  interface BusEvents {
    gamestate: { game: Game; state: string; oldstate: string }
  }
}
declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** A short knock of the phone. */
    impact?(strength: 'light' | 'medium'): void
  }
}

/** So long it takes to see how a game has ended. */
const RESULT_MS = 4000

/** How far the game has come. */
export class Phase implements Routes {
  /** "notstarted", "bidding", "finished" …; empty until the service tells. */
  gameState = ''
  /** The finer state: "waitopstartdeal". */
  strState = ''
  lastEvent: unknown
  private oldState = ''
  private finishedAt = Number.NEGATIVE_INFINITY

  constructor(private readonly game: Game) {}

  get inprogress(): boolean {
    return this.gameState !== 'finished' && this.gameState !== 'notstarted'
  }

  get isfinished(): boolean {
    return this.gameState === 'finished'
  }

  get isJustFinished(): boolean {
    return this.isfinished && this.game.clock.now() < this.finishedAt + RESULT_MS
  }

  /** For handlers of `state`: whether the record in hand told something new. */
  get hasChanged(): boolean {
    return this.gameState !== this.oldState
  }

  primeroute_state(state: string): void {
    this.oldState = this.gameState
    if (state === 'finished' && this.oldState && this.inprogress) this.finishedAt = this.game.clock.now()
    this.gameState = state
  }

  route_state(state: string): void {
    if (!this.hasChanged) return
    const { game, oldState: oldstate } = this
    const { areas, contracts, extensions } = game
    Bus.fire('gamestate', { game, state, oldstate })
    game.ext.auction_center?.checkShow?.()
    this.checkSwipe()
    contracts.setContract(areas.phaseText, state === 'whist' ? '{Whisting}' : '')
    areas.playArea.dataset.phase = state
    areas.playArea.style.setProperty('--avatar-offset', '1px')
    // On a slow new line the state may be missing for a moment.
    if (state && state !== 'bidding' && state !== 'bidfinal') extensions.bidbox?.hide()
    if (state === 'notstarted' && !oldstate) game.idle(() => this.sitAtDemo())
  }

  onplacechanged(): void {
    this.checkSwipe()
    this.game.ext.auction_center?.checkShow?.()
  }

  primeroute_strstate(state: string): void {
    this.strState = state
  }

  route_lastevent(event: unknown): void {
    this.lastEvent = event
    this.game.ext.auction_center?.checkShow?.()
  }

  route_event({ type }: TableEvent): void {
    if (type === 'startplay') bridge()?.impact?.('medium')
    else if (type === 'done') this.game.vgame.release()
  }

  /** A player's hand on the cards must not turn the page. */
  private checkSwipe(): void {
    const { areas, seats } = this.game
    areas.playArea.classList.toggle('noswipe', seats.isRealPlayer && this.inprogress)
  }

  private sitAtDemo(): void {
    if (this.game.info.gameInfo.room === 'demo') this.game.sitting.sitAny()
  }
}
