/*
 * Spreads the table's records over the seat boxes. The route methods work from arrays or bit masks
 * indexed by seat, and a box beyond the end of an array gets an empty string. The mask of seats
 * dealt in is kept between calls, because the cash display and `iamindeal` both depend on it.
 */
import type { Poker } from './poker'
import { MOST_SEATS, type PokerRoutes, type SeatAction } from './records'
import { SeatBox } from './seat-box'

/** Draws the records that have an entry for each seat. */
export class PokerSeats implements PokerRoutes {
  readonly boxes: readonly SeatBox[]
  arrbets: readonly string[] = []
  combines: readonly string[] = []
  private indeals = 0

  constructor(private readonly poker: Pick<Poker, 'game' | 'table' | 'money'>) {
    this.boxes = Array.from({ length: MOST_SEATS }, (_, seat) => new SeatBox(poker, seat))
  }

  get taken(): SeatBox[] {
    return this.boxes.filter(({ isTaken }) => isTaken)
  }

  get freeSeats(): number[] {
    const { all, maxPlayers } = this.poker.game.seats
    return all.filter(({ place, sitavail }) => sitavail && place < maxPlayers).map(({ place }) => place)
  }

  get iamindeal(): boolean {
    return this.isDealtIn(this.poker.game.seats.myPlace)
  }

  get mycash(): number {
    const { stakes, seats } = this.poker.game
    return Number(stakes.cash[seats.myPlace]) || 0
  }

  route_cash(): void {
    for (const seat of this.boxes) {
      // A stack of "0" reads "All-In" only while its seat is dealt in; otherwise the "0" stays.
      const cash = this.poker.game.stakes.cash[seat.place] ?? ''
      seat.showCash(cash === '0' && this.isDealtIn(seat.place) ? 'All-In' : cash)
    }
  }

  primeroute_indeal(mask: number): void {
    this.indeals = mask
    for (const { place, box, hand } of this.boxes) {
      // A mask of 0 shades nobody. With mask 5, binary 101, seats 0 and 2 stay clear and seat 1 is
      // shaded.
      const isOut = mask !== 0 && !this.isDealtIn(place)
      box.classList.toggle('outdeal', isOut)
      hand.shadow(isOut)
    }
    // "All-In" depends on the mask stored above, so the cash has to be drawn again after it.
    this.route_cash()
  }

  route_outs(mask: number): void {
    for (const { place, box } of this.boxes) box.classList.toggle('playerout', (mask & (1 << place)) !== 0)
  }

  route_bets(bets: readonly string[]): void {
    this.arrbets = bets
    for (const seat of this.boxes) seat.showBet(bets[seat.place] ?? '')
  }

  route_bet(action: SeatAction | undefined): void {
    if (action?.text) this.boxes[action.plno]?.showBubble(action.text)
  }

  route_combines(combines: readonly string[]): void {
    this.combines = combines
    for (const seat of this.boxes) seat.showCombine(combines[seat.place] ?? '')
  }

  route_hands(hands: readonly string[]): void {
    for (const seat of this.boxes) {
      seat.hand.setStr(hands[seat.place] ?? '')
      seat.checkCards()
    }
  }

  ondealend(): void {
    this.route_combines([])
    for (const seat of this.boxes) seat.checkCards()
  }

  clearBubbles(): void {
    for (const seat of this.boxes) seat.hideBubble()
  }

  private isDealtIn(seat: number): boolean {
    // Shift counts wrap at 32, so seat -1 would test bit 31; the guard answers false first.
    return seat >= 0 && (this.indeals & (1 << seat)) !== 0
  }
}
