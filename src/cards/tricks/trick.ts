import { log } from '../../base/log'
import type { End, Scope } from '../../base/scope'
import { makeVisible } from '../../runtime/kit/visibility'
import { markHandled } from '../../table/handled'
import type { Card } from '../deck/card'
import type { Cardholder } from '../holder/cardholder'
import type { Cards } from './cards'
import { nextMoveSerial, trickFormat } from './holders'
import type { TrickPause } from './input/rules'
import { type CardRoutes, readCardMove, readTrick, type TrickEnd, type TrickEntry } from './records'

interface TrickDone {
  /** It still lies in the middle. */
  showed: boolean
  time: number
  data: TrickEnd
  /** What each seat played. */
  cards: readonly string[]
  endTimer: End | undefined
}

const SHOWN_FOR = 1000
/** A press that was on its way when the trick ended does not take it off the table. */
const LEAST_SHOWN = 50
const LEAST_SHOWN_FOR_CLICK = 200
/** Each card of a trick lies this much above the one before. */
const STACK_STEP = 10

type View = Pick<Cards, 'game' | 'clock' | 'account' | 'holders' | 'input' | 'premove' | 'layout' | 'sidePanel'>

/** The running trick, its sweep to the taker, and the last trick. */
export class Trick implements CardRoutes {
  /** The stacking of the next card on the table. */
  cardMoveIndex = 0
  /** From the end of a trick until the next card or offer. */
  pause: TrickPause | undefined
  private trickDone: TrickDone | undefined

  constructor(
    private readonly view: View,
    private readonly scope: Scope,
  ) {}

  get isShown(): boolean {
    return this.trickDone?.showed ?? false
  }

  route_cardmoves(trick: TrickEntry[]): void {
    const { account, holders, premove, game } = this.view
    account.tellTrick(trick)
    const own = holders.cardMove.flatMap((_, place) => {
      const cards = trick.some(entry => entry.place === place)
        ? ''
        : account
            .putAt({ seat: place })
            .map(({ code }) => code)
            .join('')
      return cards ? { place, cards } : []
    })
    const index = trickFormat(holders.cardMove, [...trick, ...own])
    // After a lost connection the next trick may lie where the finished one did: that one must not be swept.
    // Nor must an empty table, whose sweep would wipe out the last trick.
    const isFinishedOne = index > 0 && this.onTable().join() === this.trickDone?.cards.join()
    if (this.isShown && !isFinishedOne) this.dropTrickDone()
    this.cardMoveIndex = index
    game.watcher.delay('cardsmoved')
    premove.checkPremoveLead()
  }

  /** The service sends the running trick once, and then only single cards: some may have come before this table was made. */
  catchUp(): void {
    const { game } = this.view
    const known = readTrick(game.get('cardmoves'))
    let trick = known
    for (const [record, value] of game.vgame.missedEvents.splice(0)) {
      const move = record === 'cardmove' ? readCardMove(value) : undefined
      if (record === 'trickdone' || (record === 'event' && value === 'newdeal')) trick = []
      else if (move && !move.target) {
        trick = trick.filter(entry => entry.place !== move.seat)
        if (!move.isTakeBack) trick.push({ place: move.seat, cards: move.cards })
      }
    }
    if (trick !== known) this.route_cardmoves(trick)
  }

  route_tricklast(trick: TrickEntry[]): void {
    this.setLastTrick(trick)
  }

  /** A trick that was taken back flies out of its taker's hand. */
  route_unflop(record: { plno: number | undefined; trick: TrickEntry[] } | undefined): void {
    if (!record) return
    const { holders } = this.view
    const cards = record.trick.flatMap(entry => holders.getCards(entry.cards))
    holders.hand(record.plno)?.placeToCenter(cards, { mode: 'virtual' })
    this.route_cardmoves(record.trick)
  }

  route_trickdone(data: TrickEnd | undefined): void {
    if (!data) return
    const { clock, account } = this.view
    account.trickEnded()
    this.dropTrickDone()
    const time = clock.now()
    this.trickDone = { showed: true, time, data, cards: this.onTable(), endTimer: undefined }
    this.onrightschanged()
    this.pause = { hand: data.next, real: data.player, until: data.pause > 0 ? time + data.pause : 0 }
  }

  /** A deal may end by a claim, and then nobody leads. */
  route_state(): void {
    this.onrightschanged()
  }

  /** Who leads next takes the trick off the table when ready, as long as they sit there. The last one they may keep. */
  onrightschanged(): void {
    const { game, clock, holders } = this.view
    const done = this.trickDone
    if (!done?.showed || game.roles.canOperate) return
    const isClaimed = this.isDealOver && holders.hand(done.data.next)?.count !== 0
    if (done.data.player === game.seats.myPlace && !isClaimed) return
    done.endTimer ??= this.scope.after(clock, SHOWN_FOR, () => this.sweepTrick())
  }

  ondealend(): void {
    this.dropTrickDone()
    this.cardMoveIndex = 0
    this.view.holders.trickLast.classList.remove('clicked')
    this.setLastTrick([])
  }

  /** Lays the cards into a trick place, on top of those that lie there. */
  put(place: Cardholder, cards: readonly Card[]): void {
    const move = nextMoveSerial()
    for (const card of cards) card.moving = move
    place.setStr([...cards], false, this.cardMoveIndex)
    this.countCard()
  }

  /** A card came to the table, or with -1 left it again. */
  countCard(count = 1): void {
    this.cardMoveIndex = Math.max(0, this.cardMoveIndex + count * STACK_STEP)
    log(`cardMoveIndex=${this.cardMoveIndex}`)
  }

  setLastTrick(trick: readonly TrickEntry[]): void {
    makeVisible(this.view.holders.trickLast, trick.length)
    trickFormat(this.view.holders.lastMove, trick)
    this.view.sidePanel.syncSideLastTrick()
    this.view.layout.request('lasttrick')
  }

  /** Forgets the finished trick, so that no sweep follows. */
  dropTrickDone(): void {
    this.trickDone?.endTimer?.()
    this.trickDone = undefined
    this.pause = undefined
  }

  /** Takes a finished trick off the table before its time; tells whether there was one. */
  sweepShownTrick(isForced = false): boolean {
    this.closeLastTrick()
    if (!this.isShown || (!isForced && this.shownFor() < LEAST_SHOWN)) return false
    this.sweepTrick(isForced)
    return true
  }

  panelClick(event: MouseEvent): void {
    if (this.isShown) {
      if (this.shownFor() >= LEAST_SHOWN_FOR_CLICK && this.sweepShownTrick()) markHandled(event)
    } else if ((event.target as Element).closest('.play_tricks')) this.toggleLastTrick()
  }

  toggleLastTrick(): void {
    const { holders, input } = this.view
    const done = this.trickDone
    if (done && !done.showed && input.onParams?.entries.length && holders.playedSeats.length === 0) {
      const cards = done.cards.flatMap(text => holders.getCards(text))
      if (!cards.some(card => card.owner?.isHand)) {
        this.showAgain(done)
        return
      }
      this.dropTrickDone()
    }
    if (!this.closeLastTrick()) this.enlargeLastTrick(true)
  }

  /** Tells whether it was large. */
  closeLastTrick(): boolean {
    const isLarge = this.view.holders.trickLast.classList.contains('clicked')
    if (isLarge) this.enlargeLastTrick(false)
    return isLarge
  }

  private enlargeLastTrick(on: boolean): void {
    const { trickLast, lastMove } = this.view.holders
    trickLast.classList.toggle('clicked', on)
    for (const place of lastMove) place.placeInstant()
  }

  /** Before the user leads, the last trick comes back to the middle. */
  private showAgain(done: TrickDone): void {
    const { holders, clock } = this.view
    for (const [seat, place] of holders.cardMove.entries()) place.setStr(textOf(holders.lastMove[seat]))
    this.setLastTrick([])
    done.showed = true
    done.time = clock.now()
  }

  /** `isLed`: the next card is there already, and whoever led it has no turn any more. */
  private sweepTrick(isLed = false): void {
    const done = this.trickDone
    if (!done?.showed) return
    const { holders, game, premove } = this.view
    done.endTimer?.()
    done.showed = false
    this.cardMoveIndex = 0
    premove.forgetLead()
    const played = this.onTable().map((text, seat) => done.cards[seat] || text)
    // The service may have told this trick already, with the card of the talon that led it in the middle.
    const isTold = played.every((text, seat) => text === textOf(holders.lastMove[seat]))
    if (!isTold) this.setLastTrick(played.flatMap((cards, place) => (cards ? { place, cards } : [])))
    const { taker, next = taker } = done.data
    const hand = holders.hand(taker)
    const cards = holders.cardMove.flatMap(place => place.cards)
    if (hand) hand.placeToCenter(cards, { remove: true, move: true })
    else for (const place of holders.cardMove) place.clear()
    // After the last trick the hands may lie open again. The taker's closed hand alone may be told ahead of their card.
    const isOver = this.isDealOver || holders.cardHolder.every(({ count }) => count === 0)
    if (hand && next !== undefined && !isLed) game.seats.players[next]?.showArrow(!isOver)
    game.watcher.delay('cardsmoved')
  }

  private get isDealOver(): boolean {
    const { gameState, isfinished } = this.view.game.phase
    return gameState === 'dealcompleted' || isfinished
  }

  private onTable(): string[] {
    return this.view.holders.cardMove.map(textOf)
  }

  private shownFor(): number {
    return this.view.clock.now() - (this.trickDone?.time ?? 0)
  }
}

/** The codes of a holder's open cards. */
export const textOf = (holder: Cardholder | undefined): string => holder?.cards.map(card => card.str).join('') ?? ''
