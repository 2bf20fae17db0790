/*
 * Draws the middle of the poker table from the routed game messages: up to two rows of common
 * cards, the pot, the game's title and the club's picture. Changes to cards, bets or hands lead to
 * one check that shows either the title or the common cards, never both. The cards of each row are
 * also remembered, so that they can be put back after another holder has taken them.
 */
import { env } from '../../base/env'
import { encodeText } from '../../base/text'
import { setContent } from '../../lang/phrases'
import { construct, makeVisible } from '../../runtime/kit/elements'
import type { Card } from '../deck/card'
import { Cardholder } from '../holder/cardholder'
import type { Poker } from './poker'
import type { PokerRoutes } from './records'

const BETWEEN_DEALS = ['pausedeal', 'collect']

/** The table itself: the common cards, the pot, and its name while nothing is played. */
export class Centre implements PokerRoutes {
  readonly table = construct('.poker-table')
  private readonly potHolder = construct('.poker-pot.clickable.fade', this.table)
  readonly flopsHolder = construct('.poker-flops.fade[count=1]', this.table)
  readonly flop: readonly Cardholder[]
  bank: number | undefined
  private readonly gamenameElement = construct('.poker-gamename.display_none', this.table)
  private readonly potAmount = construct('b.money')
  private tableLogo: HTMLImageElement | undefined
  private pokerState = ''
  /**
   * The card objects of each row as last routed, not as the rows hold them now.
   */
  private told: readonly (readonly Card[])[] = []

  constructor(private readonly poker: Pick<Poker, 'game' | 'table' | 'money' | 'seats'>) {
    this.flop = [0, 1].map(
      index =>
        new Cardholder(poker.table, `flop_${index}`, {
          className: 'flop',
          sort: 'none',
          align: 'l',
          stepPercentParent: 20.2,
          scale: 'holder',
        }),
    )
    this.flopsHolder.append(...this.flop.map(({ holder }) => holder))
    this.potHolder.append(construct('span {Pot}:'), this.potAmount)
  }

  /** The common cards as they were told, by row. */
  get cards(): readonly string[] {
    return this.told.map(cards => cards.map(({ str }) => str).join(''))
  }

  start(): void {
    const { scope, info } = this.poker.game
    // The club's picture is fetched after the game record has named the club.
    scope.listen<CustomEvent>(document, 'avatarupdated', ({ detail }) => {
      if (detail === info.team) this.checkTableBackground()
    })
  }

  route_flops(flops: readonly string[]): void {
    // A row without an entry is set to an empty string, so an empty list clears both.
    this.flop.forEach((flop, index) => flop.setStr(flops[index] ?? ''))
    this.noteCards()
    this.setCount(flops.filter(Boolean).length)
  }

  route_addflops(flops: readonly string[]): void {
    // Nothing added means no street has ended, so the bubbles stay.
    if (flops.length === 0) return
    flops.forEach((cards, index) => this.flop[index]!.add(cards))
    this.noteCards()
    this.setCount(flops.length)
    this.streetEnded()
  }

  route_pot(bank: number | undefined): void {
    this.bank = bank
    // A pot of 0 or undefined hides the holder; the old amount stays in it unseen until the next
    // real one is drawn.
    void makeVisible(this.potHolder, bank)
    if (bank) this.poker.money.draw(this.potAmount, bank)
    this.streetEnded()
  }

  ondealend(): void {
    this.route_flops([])
  }

  route_game(): void {
    this.checkGamename()
    this.checkTableBackground()
  }

  route_pokerstate(state: string): void {
    this.pokerState = state
    this.checkTableBackground()
  }

  route_bets = () => this.checkGamename()
  route_hands = () => this.checkGamename()

  checkGamename(): void {
    const { seats, game } = this.poker
    const { title } = game.info.gameInfo
    // Cards in the first row, any bet or any hand at a seat count as play.
    const isPlayed =
      this.flop[0]!.count > 0 || seats.arrbets.some(Boolean) || seats.boxes.some(({ hand }) => hand.count)
    if (!isPlayed) setContent(this.gamenameElement, title)
    void makeVisible(this.gamenameElement, title && !isPlayed)
    void makeVisible(this.flopsHolder, isPlayed)
  }

  checkFlops(): void {
    for (const flop of this.flop) flop.sizeControl('pokerlayout')
  }

  /** After a lost connection a hand of the last deal may hold common cards for a moment: they return when it lets go. */
  handChanged(): void {
    this.told.forEach((cards, index) => {
      // A remembered card without an owner lies in no holder, so its whole row is set again from
      // memory.
      if (cards.some(({ owner }) => !owner)) this.flop[index]!.setStr(cards, true)
    })
    this.checkGamename()
  }

  private noteCards(): void {
    // Copied, because the memory must outlast changes to the row's own list.
    this.told = this.flop.map(({ cards }) => [...cards])
  }

  private setCount(count: number): void {
    // At least 1, the value the element starts with, even when the rows are empty.
    this.flopsHolder.setAttribute('count', String(Math.max(1, count)))
    this.checkGamename()
  }

  private streetEnded(): void {
    // In a replay the bubbles of a finished street are cleared here; in live play this does
    // nothing.
    if (this.poker.game.vgame.isReplay) this.poker.seats.clearBubbles()
  }

  private checkTableBackground(): void {
    const picture = this.poker.game.info.team?.picture
    if (picture) {
      // The image is made once, when a picture is first known, and reused. If the picture goes
      // away it is hidden, not removed.
      this.tableLogo ??= construct('img.poker-logo.display_none[alt=]', this.table)
      this.tableLogo.src = `${env.MAGICSTORAGE}/images/origin/${encodeText(picture)}`
      // Marked as playing in every state but the two between deals, including the empty state
      // before the first message.
      this.tableLogo.classList.toggle('playing', !BETWEEN_DEALS.includes(this.pokerState))
    }
    if (this.tableLogo) void makeVisible(this.tableLogo, picture)
  }
}
