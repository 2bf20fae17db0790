import { readText } from '../../gate/read'
import type { Game } from '../../table/game'
import type { RouteTable } from '../../table/routes'
import type { SeatBox } from './seat-box'

/** What was told of a seat's cards in this deal. */
interface ToldHand {
  /** To all; a conditional value, "?2", gives way to a private one. */
  open?: { cards: string; isConditional: boolean }
  /** To the seat's owner, or to those who may see all hands. */
  secret?: string
}

/** The two come in any order. A word to all, which may be older, never hides the user's own cards. */
function shownCards({ open, secret }: ToldHand, isOwn: boolean): string {
  if (isOwn && secret === undefined) return ''
  return secret && (isOwn || !open || open.isConditional) ? secret : (open?.cards ?? '')
}

/** A seat's cards come for all and for its owner: this decides which of the two show. */
export class Gamecards {
  readonly _route: RouteTable = {}
  private readonly told = new Map<number, ToldHand>()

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
    this.told.clear()
  }

  private handParser({ place, hand }: SeatBox, value: string, view: string | null | undefined): void {
    const { kibitz, seats } = this.game
    if (view === 'kibi' && value && !kibitz.watchKibi) kibitz.checkKibiAll(true)
    const isOwn = place === seats.myPlace
    if (view === 'kibi' && !value && isOwn) return
    const told = this.told.get(place) ?? {}
    const cards = value.replace(/^\?/, '')
    if (!view || view === 's') told.open = { cards, isConditional: cards !== value }
    else told.secret = cards
    this.told.set(place, told)
    hand.setStr(shownCards(told, isOwn))
  }
}
