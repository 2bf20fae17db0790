import { readText } from '../../gate/read'
import type { Game } from '../../table/game'
import type { RouteTable } from '../../table/routes'
import type { SeatBox } from './seat-box'

/** A seat's cards come for all and for its owner: this decides which of the two show. */
export class Gamecards {
  readonly _route: RouteTable = {}
  /** The last public value by seat. A conditional one, "?2", gives way to a private one. */
  private readonly openHand = new Map<number, { cards: string; cond: boolean }>()
  /** The user's cards that came while the public value still said "none": after a lost connection it may come second. */
  private earlyOwn = ''

  constructor(
    private readonly game: Pick<Game, 'kibitz' | 'seats' | 'phase'>,
    boxes: readonly SeatBox[],
    onchange: () => void,
  ) {
    for (const seat of boxes) {
      this._route[`${seat.place}_cardhand`] = (raw, _, { secret }) => {
        this.handParser(seat, readText(raw), secret)
        if (!seat.hand.isOpened() && game.phase.gameState === 'dealcompleted') seat.hand.clear()
        seat.checkCards()
        onchange()
      }
    }
  }

  ondealend(): void {
    this.earlyOwn = ''
  }

  private handParser({ place, hand }: SeatBox, value: string, view: string | null | undefined): void {
    const { kibitz, seats } = this.game
    if (view === 'kibi' && value && !kibitz.watchKibi) kibitz.checkKibiAll(true)
    if (view === 'kibi' && !value && place === seats.myPlace) return
    const cards = value.replace(/^\?/, '')
    if (!view || view === 's') {
      this.openHand.set(place, { cards, cond: cards !== value })
      if (place !== seats.myPlace) hand.setStr(cards)
      else if (this.earlyOwn && cards !== value) hand.setStr(this.earlyOwn)
      if (place === seats.myPlace) this.earlyOwn = ''
      return
    }
    const open = this.openHand.get(place)
    if (place === seats.myPlace) this.earlyOwn = open?.cards === '' ? cards : ''
    hand.setStr(open && (!cards || !open.cond) ? open.cards : cards)
  }
}
