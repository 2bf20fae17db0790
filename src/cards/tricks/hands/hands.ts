import { log } from '../../../base/log'
import { media } from '../../../base/read-env'
import type { Scope } from '../../../base/scope'
import { slot } from '../../../base/slots'
import { readText } from '../../../gate/read'
import type { Change } from '../../../gate/types'
import type { RawRoute, RouteTable } from '../../../table/routes'
import { isClosedCount } from '../../deck/code'
import type { Cardholder } from '../../holder/cardholder'
import type { HandUpdate } from '../account'
import type { Cards } from '../cards'
import type { CardRoutes } from '../records'
import { HandHolds } from './holds'

declare module '../../../table/watcher' {
  interface TableEvents {
    /** This seat's hand shows something else. */
    handchanged: number
    /** Cards came to the table or left it. */
    cardsmoved: undefined
  }
}

type View = Pick<Cards, 'game' | 'clock' | 'account' | 'holders' | 'plates' | 'layout'>

/** Shows in each hand what the service says of it. */
export class Hands implements CardRoutes {
  /** A single hand has three spellings: "2_hand", "2_cardhand" and "2_shand". */
  readonly _route: RouteTable = Object.fromEntries(
    [...'0123456789'].flatMap(seat =>
      ['hand', 'cardhand', 'shand'].map((kind): [string, RawRoute] => [
        `${seat}_${kind}`,
        (raw, _, change) => this.applyHandString(this.updateOf(Number(seat), readText(raw), change)),
      ]),
    ),
  )
  private readonly holds: HandHolds
  private openHands = 0

  constructor(
    private readonly view: View,
    scope: Scope,
  ) {
    this.holds = new HandHolds(view.clock, scope, update => this.show(update))
  }

  route_hands(hands: readonly string[], _: string, change: Change): void {
    // The record may come before the one that tells the number of seats.
    const { info, seats } = this.view.game
    const all = Array.from({ length: info.gameInfo.sides ?? hands.length }, (_, seat) => seat)
    // The user's hand gives no card away: what it no longer holds must be free for the others.
    for (const seat of all.toSorted((a, b) => Number(b === seats.myPlace) - Number(a === seats.myPlace)))
      this.applyHandString(this.updateOf(seat, hands[seat] ?? '', change))
  }

  ondealend(): void {
    this.view.account.newDeal()
  }

  applyHandString(update: HandUpdate): void {
    this.holds.offer(update)
  }

  /** The hand stays as it is for `ms` at most, while a card flies to it. */
  holdHand(seat: number, ms: number): void {
    this.holds.hold(seat, ms)
  }

  releaseHand(seat: number): void {
    this.holds.release(seat)
  }

  /** Hides cards that claim a hand which does not hold them. */
  checkStrayCards(code?: string, report = false): void {
    const { holders } = this.view
    for (const card of holders.cards.allSet) {
      const hand = /^\d$/.test(card.dataset.owner ?? '') && holders.hand(Number(card.dataset.owner))
      if (!hand || hand.has(card) || !card.isVisible || (code && card.str !== code)) continue
      card.hide()
      if (report) slot('bugReport')?.(`Hiding card ${card.str}`)
      else log(`Hiding onowned card ${card.str}`)
    }
  }

  private updateOf(seat: number, value: string, { secret, type }: Change): HandUpdate {
    return { seat, value, view: secret, isOld: type === 'snapshot' }
  }

  private show(update: HandUpdate): void {
    const { game, account, holders, plates } = this.view
    if (update.view === 'kibi' && update.value) game.kibitz.checkKibiAll(true)
    // A watcher who has sat down loses the others' hands, not their own.
    else if (update.view === 'kibi' && update.seat === game.seats.myPlace) return
    const hand = holders.hand(update.seat)
    if (!hand) {
      log(`cardholder[${update.seat}] not found`)
      return
    }
    const value = account.tellHand(update, game.seats.myPlace)
    if (value === undefined) return
    // The user's hand gives no card away, so it must be up to date before another one opens.
    if (value && !isClosedCount(value) && update.seat !== game.seats.myPlace) this.holds.end(game.seats.myPlace)
    if (!hand.isEqual(value)) this.setHand(update.seat, hand, value)
    plates.rehomeBoxes()
    game.hands.markNoCards()
  }

  private setHand(seat: number, hand: Cardholder, value: string): void {
    const { game, plates } = this.view
    const wasOpen = hand.isOpened()
    hand.setStr(value)
    // A dummy that comes down at the top would lie under an open panel.
    if (!wasOpen && hand.isOpened(10) && hand.position === 'top' && !media('mediaSuperWide').matches)
      game.around.closeLittle?.('click')
    this.checkOpenedHands()
    if (game.info.isdomino) game.seats.getPlayer(seat)?.setClosedCount(hand.countClosed)
    game.watcher.call('handchanged', seat)
    if (value) plates.launch()
    game.idle(this.checkVisibleHands)
  }

  private checkOpenedHands(): void {
    const { game, holders } = this.view
    const open = holders.cardHolder.filter(hand => hand.isOpened()).length
    game.seats.setTightly((game.info.isbridge || game.info.ispref) && open > 2)
  }

  /** The size of the cards depends on how many hands lie open. */
  private readonly checkVisibleHands = (): void => {
    const { game, holders, layout } = this.view
    const open = holders.cardHolder.filter(hand => hand.isOpened()).length
    if (open === this.openHands) return
    this.openHands = open
    holders.cards.onresize(undefined, true)
    game.ext.auction_center?.checkShow?.()
    layout.request('hands')
    game.hands.checkNoCardsYet()
  }
}
