import type { Scope } from '../base/scope'
import type { Change } from '../gate/types'
import { isPlay, type MomentName } from './evidence'
import type { Game } from './game'
import type { TableEvent } from './records'
import type { Routes } from './routes'

/** What the service may offer a seat, or withdraw. */
const OFFERS = ['move', 'onemove', 'openmove', 'bidbox', 'onebidbox'] as const
export type OfferName = (typeof OFFERS)[number]

interface Offer {
  readonly record: string
  readonly change: Change
  readonly text: string
  readonly scope: Scope
}

/**
 * The moments of a table, each within the one before: a game, its deal, a turn, and the offers that the service makes in
 * it. A scope ends when its moment is over, and the next one begins at once. Only this place knows how that is told: by
 * an event or, when the line was away, by the records that come afterwards.
 *
 * What belongs to a moment is added to its scope. Whoever has something to put away after every deal or game has the
 * method `ondealend` or `ongameend`.
 */
export class Moments implements Routes {
  /** Lasts until the next game begins: the last position stays on the table. */
  game: Scope
  /** The game until its result. */
  play: Scope
  deal: Scope
  /** Lasts until nothing is offered any more, or the play has gone on: another trick, another round of bets. */
  turn: Scope
  /** Lasts until anything is played or taken back. */
  position: Scope
  /** When the running deal began; 0 before any. */
  dealAt = 0
  private endDoubt = () => {}
  /** By record and private part, the latest last. */
  private readonly offers = new Map<string, Offer>()
  private heard: { change: Change; told: Change | undefined } | undefined

  constructor(private readonly table: Pick<Game, 'scope' | 'clock' | 'owners'>) {
    this.game = table.scope.child()
    this.play = this.game.child()
    this.deal = this.game.child()
    this.turn = this.deal.child()
    this.position = this.turn.child()
  }

  primeroute_event({ type }: TableEvent): void {
    if (type === 'newgame') this.end('game')
    else if (type === 'newdeal') this.end('deal')
  }

  primeroute_state(state: string): void {
    if (state === 'finished') {
      this.play.end()
      this.end('position')
    } else if (this.play.ended) this.play = this.game.child()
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
    const isDeal = moment === 'game' || moment === 'deal'
    if (moment === 'game') {
      this.game.end()
      this.game = table.scope.child()
      this.play = this.game.child()
    }
    if (isDeal) {
      this.deal.end()
      this.deal = this.game.child()
      this.dealAt = table.clock.now()
    }
    if (moment !== 'position') {
      this.turn.end()
      this.turn = this.deal.child()
    }
    this.position.end()
    this.position = this.turn.child()
    if (moment === 'game') for (const owner of table.owners) owner.ongameend?.()
    if (isDeal) for (const owner of table.owners) owner.ondealend?.()
  }

  /**
   * Lasts as long as the latest offer under one of these names, or under any: until it is withdrawn or replaced itself,
   * whatever is offered beside it. What the user does without an offer belongs to the turn.
   */
  offer(...records: OfferName[]): Scope {
    const isMeant = ({ record, scope }: Offer) =>
      !scope.ended && (!records.length || records.some(each => each === record))
    return [...this.offers.values()].findLast(isMeant)?.scope ?? this.turn
  }

  /**
   * Whoever acts for several seats may be offered the next seat's move before the former one is withdrawn. Gives what the
   * table is to hear of a record: itself, the offer that stands in place of a withdrawn one, or nothing.
   */
  hear(change: Change): Change | undefined {
    // What is only told again has not been played since.
    if (isPlay(change.minor) && !this.game.doubt) this.end('position')
    const isOffer = OFFERS.some(record => record === change.minor)
    if (!isOffer) return change
    // Each part of the table that hears the record asks.
    if (this.heard?.change !== change) this.heard = { change, told: this.hearOffer(change) }
    return this.heard.told
  }

  private hearOffer(change: Change): Change | undefined {
    const { minor, secret = '', value } = change
    const record = minor ?? ''
    const key = `${secret}.${record}`
    const former = this.offers.get(key)
    const shown = this.latest(record)
    this.offers.delete(key)
    if (value) {
      const text = JSON.stringify(value)
      const isSame = former?.text === text && !former.scope.ended
      if (!isSame) former?.scope.end()
      this.offers.set(key, { record, change, text, scope: isSame ? former.scope : this.turn.child() })
      return change
    }
    former?.scope.end()
    if (former && this.offers.size === 0) this.end('turn')
    const next = this.latest(record)
    if (!next) return change
    return next === shown ? undefined : next.change
  }

  private latest(record: string): Offer | undefined {
    return [...this.offers.values()].findLast(offer => offer.record === record)
  }
}
