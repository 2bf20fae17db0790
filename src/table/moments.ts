import type { Scope } from '../base/scope'
import type { MomentName } from './evidence'
import type { Game } from './game'
import type { TableEvent } from './records'
import type { RawRoute, RouteOwner, RouteTable } from './routes'

/** What the service may offer the user, or withdraw. */
const OFFERS = ['move', 'onemove', 'openmove', 'bidbox', 'onebidbox']
const NO_OFFER = JSON.stringify('')

/**
 * The moments of a table, each within the one before: a game, its deal, the user's turn. A scope ends when its moment is
 * over, and the next one begins at once. Only this place knows how that is told: by an event or, when the line was
 * away, by the records that come afterwards.
 *
 * What belongs to a moment is added to its scope. Whoever has something to put away after every deal or game has the
 * method `ondealend` or `ongameend`.
 */
export class Moments implements RouteOwner {
  readonly _route: RouteTable
  /** Lasts until the next game begins: the last position stays on the table. */
  game: Scope
  /** The game until its result. */
  play: Scope
  deal: Scope
  /** Lasts as long as the service offers the user the same. */
  turn: Scope
  /** When the running deal began; 0 before any. */
  dealAt = 0
  private endDoubt = () => {}
  private readonly offers = new Map<string, string>()

  constructor(private readonly table: Pick<Game, 'scope' | 'clock' | 'owners'>) {
    const hear: RawRoute = (raw, name) => this.hearOffer(name, JSON.stringify(raw || ''))
    this._route = Object.fromEntries(OFFERS.map(record => [record, hear]))
    this.game = table.scope.child()
    this.play = this.game.child()
    this.deal = this.game.child()
    this.turn = this.deal.child()
  }

  primeroute_event({ type }: TableEvent): void {
    if (type === 'newgame') this.end('game')
    else if (type === 'newdeal') this.end('deal')
  }

  primeroute_state(state: string): void {
    if (state === 'finished') this.play.end()
    else if (this.play.ended) this.play = this.game.child()
  }

  /** The line was lost: what lasts is not known until `trust` is called, and no command of a moment goes out before. */
  doubt(): void {
    if (!this.game.doubt) this.game.doubt = new Promise<void>(resolve => (this.endDoubt = resolve))
  }

  trust(): void {
    this.game.doubt = undefined
    this.endDoubt()
  }

  /** The moment is over, and with it all that stand in it. */
  end(moment: MomentName): void {
    const { table } = this
    if (moment === 'game') {
      this.game.end()
      this.game = table.scope.child()
      this.play = this.game.child()
    }
    if (moment !== 'turn') {
      this.deal.end()
      this.deal = this.game.child()
      this.dealAt = table.clock.now()
    }
    this.turn.end()
    this.turn = this.deal.child()
    if (moment === 'game') for (const owner of table.owners) owner.ongameend?.()
    if (moment !== 'turn') for (const owner of table.owners) owner.ondealend?.()
  }

  /** A turn ends when something else is offered, or nothing any more. */
  private hearOffer(record: string, text: string): void {
    const former = this.offers.get(record) ?? NO_OFFER
    if (text === former) return
    if (text !== NO_OFFER) this.offers.set(record, text)
    else this.offers.delete(record)
    if (text !== NO_OFFER || this.offers.size === 0) this.end('turn')
  }
}
