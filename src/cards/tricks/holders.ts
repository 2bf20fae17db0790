import { construct } from '../../runtime/kit/construct'
import type { Card } from '../deck/card'
import { handCodes } from '../deck/code'
import type { CardHost, SeatPosition } from '../deck/host'
import type { Pack } from '../deck/pack'
import { Cardholder } from '../holder/cardholder'
import '../holder/element'
import type { TrickEntry } from './records'

const SEAT_NUMBERS = [0, 1, 2, 3] as const

let moveSerial = 1

/** The number that all flights of one move share. */
export const nextMoveSerial = (): number => moveSerial++

/** The four small places of a last trick: in the table's corner, or in the side panel. */
export function lastTrickPlaces(table: CardHost, box: HTMLElement, name: string, prefix: string): Cardholder[] {
  return SEAT_NUMBERS.map(plno => {
    const place = new Cardholder(table, `${plno}${name}`, {
      plno,
      classes: 'basealign LASTTRICK',
      group: 'trick',
      prefix,
      scale: 'holder',
      align: 'c',
      zAdd: 1000,
      cardsParent: box,
    })
    box.append(place.holder)
    return place
  })
}

/** Every place of a card table where cards can lie. */
export class Holders {
  readonly trickBox: HTMLElement
  readonly trickLast: HTMLElement
  /** The hands, by seat. */
  readonly cardHolder: readonly Cardholder[]
  /** The running trick, by seat. */
  readonly cardMove: readonly Cardholder[]
  /** The last trick, by seat; the fifth is the line through its middle. */
  readonly lastMove: readonly Cardholder[]
  readonly talon: Cardholder
  readonly pack: Cardholder

  constructor(
    private readonly table: CardHost,
    panel: HTMLElement,
  ) {
    this.trickBox = construct('.card_trickbox', panel)
    this.trickLast = construct('.card_tricklast.fade.hidewhenminifyed', panel)
    const { trickLast: cardsParent } = this
    const centre = {
      className: 'centerline',
      prefix: 'last_',
      scale: 'holder',
      align: 'c',
      zAdd: 1000,
      cardsParent,
    } as const
    const centreLine = new Cardholder(table, 'tricklastcenter', centre)
    this.lastMove = [...lastTrickPlaces(table, this.trickLast, 'limove', 'last_'), centreLine]
    this.talon = new Cardholder(table, 'talon', {
      className: 'talon',
      align: 'c',
      scale: 1,
      prefix: 'talon_',
      capacity: 3,
    })
    this.pack = new Cardholder(table, 'pack', {
      className: 'pack',
      align: 'c',
      sort: 'none',
      prefix: 'talon_',
      capacity: 1.7,
    })
    this.pack.holder.dataset.position = 'pack'
    this.cardHolder = SEAT_NUMBERS.map(plno => this.makeHand(plno))
    this.cardMove = SEAT_NUMBERS.map(plno => this.makeTrickPlace(plno))
    this.trickLast.append(centreLine.holder)
    this.trickBox.append(...this.cardMove.map(place => place.holder))
    panel.append(this.talon.holder, this.pack.holder, ...this.cardHolder.map(hand => hand.holder))
  }

  /** The first holder has made it. */
  get cards(): Pack {
    return this.table.pack as Pack
  }

  hand(seat: number | undefined): Cardholder | undefined {
    return seat === undefined ? undefined : this.cardHolder[seat]
  }

  at(position: SeatPosition): Cardholder | undefined {
    const { table } = this
    return this.cardHolder.find((_, seat) => seat < table.maxPlayers && table.positionOf(seat) === position)
  }

  /** The seats that have a card in the running trick. */
  get playedSeats(): number[] {
    return SEAT_NUMBERS.filter(seat => this.cardMove[seat]?.count)
  }

  /** Grows with every card of the running trick; NaN for a seat that has not played. */
  stackingOf(seat: number): number {
    return Number(this.cardMove[seat]?.cards[0]?.dataset.z)
  }

  /** The codes of a hand string; null is an empty place. */
  codesOf(text: string): (string | null)[] {
    return handCodes(text, this.cards.myType, this.table.suits)
  }

  /** The elements of a card list; "*" is all that `holder` holds. */
  getCards(text: string, holder?: Cardholder): Card[] {
    return text === '*' ? [...(holder?.cards ?? [])] : this.cards.getCards(text).filter(card => card !== null)
  }

  /** An open hand takes the cards; in a closed one they vanish. */
  returnToHand(hand: Cardholder, cards: readonly Card[], isOpen = hand.isOpened()): void {
    if (isOpen) hand.add([...cards], { move: nextMoveSerial() })
    else hand.placeToCenter([...cards], { remove: true, move: true })
  }

  private makeHand(plno: number): Cardholder {
    const suitsplit = !this.table.isdomino
    return new Cardholder(this.table, plno, {
      plno,
      className: 'hand',
      sort: 'always',
      resizeIfSide: true,
      suitsplit,
      scale: 1,
    })
  }

  private makeTrickPlace(plno: number): Cardholder {
    return new Cardholder(this.table, `${plno}move`, {
      plno,
      sortType: 'none',
      className: 'move',
      group: 'trick',
      classes: 'basealign CENTERMOVE',
      scale: 1,
      zAdd: 1000,
    })
  }
}

/** Fills the places from a trick string; later cards lie on earlier ones. Gives the number of places filled. */
export function trickFormat(places: readonly Cardholder[], trick: readonly TrickEntry[]): number {
  const filled = trick.filter(({ place }) => places[place])
  for (const [index, place] of places.entries()) if (!filled.some(entry => entry.place === index)) place.clear()
  for (const [z, entry] of filled.entries()) {
    const place = places[entry.place]
    place?.setStr(entry.cards, false, z)
    // Cards that lay there before keep the height of their own move, and the next one would slip under them.
    for (const card of place?.cards ?? []) place?.list.checkcardZ(card, z)
  }
  return filled.length
}
