import { makeplno, SUITS, seatLetter } from './cards'
import { Cardset, missingCards } from './cardset'
import type { DealHost } from './host'

type LayoutHost = Pick<DealHost, 'ispref' | 'trump' | 'isOpened' | 'alert'>

/** The hands of all seats in one layout of a deal. */
export class Cardlayout {
  /** By seat; a seat without a hand stays empty. */
  hands: (Cardset | undefined)[] = []
  maxplayers: number
  /** The largest hand at the start. */
  startCards = 0
  /** How many hands hold cards at the start. */
  knownHands = 0
  startPBN = ''
  /** 0 for the deal's own layout; variants have numbers of their own. */
  no = 0
  /** The suits in which a variant differs from the deal's own layout. */
  changedsuits = new Set<string>()

  /** One text per seat, in any form that a hand reads. Cards held twice are shown to the user. */
  constructor(
    private readonly host: LayoutHost,
    texts: readonly (string | undefined)[] = [],
    seats = texts.length,
  ) {
    this.maxplayers = seats
    if (seats === 0) return
    const hands = Array.from({ length: seats }, (_, seat) => new Cardset(host, seat, texts[seat]))
    this.hands = hands
    const doubled = cardsHeldTwice(hands)
    if (doubled.length > 0) host.alert(doubled.join('\n'))
    completeFourth(hands)
    this.noteStart()
    this.startPBN = this.PBN()
  }

  /** Reads the hands again, from seat 0 on, separated by commas or blanks. */
  importPBN(text: string): void {
    const parts = text.trim().split(/\s*,\s*|\s+/)
    this.hands.forEach((hand, seat) => {
      const part = parts[seat]
      if (part !== undefined) hand?.parse(part)
    })
  }

  get maxCardsInHand(): number {
    return Math.max(0, ...this.hands.map(hand => hand?.count ?? 0))
  }

  /**
   * Makes this empty layout another guess at the same deal: "N:akq.j..2+*+*+..." with the hands from the named seat on,
   * "*" for a hand as in the base layout and nothing for a seat without one.
   */
  variant(text: string, base: Cardlayout, no: number): this {
    this.no = no
    this.maxplayers = base.maxplayers
    this.hands = [undefined, undefined, undefined, undefined]
    if (!text) return this
    this.startPBN = text
    const [, first, hands = ''] = /^(?:(\w):)?(.*)$/s.exec(text) ?? []
    for (const [index, part] of hands.split(/[+\s]/).slice(0, 4).entries()) {
      const seat = (index + makeplno(first)) % 4
      const hand = part === '*' ? base.hands[seat]?.PBN : part
      if (hand) this.hands[seat] = new Cardset(this.host, seat, hand)
    }
    this.noteStart()
    this.changedsuits = new Set([...SUITS].filter(suit => this.differsIn(suit, base)))
    return this
  }

  /** The hands from a seat on, as "akq.j..2 ..." with "..." for a seat without one; such seats at the end are left out. */
  PBN(rotation = 0): string {
    const hands = [0, 1, 2, 3].map(place => this.hands[(place + rotation) % 4])
    const last = hands.findLastIndex(hand => hand !== undefined)
    return hands
      .slice(0, last + 1)
      .map(hand => hand?.PBN ?? '...')
      .join(' ')
  }

  redeal(): void {
    for (const hand of this.hands) hand?.redeal()
  }

  /** Makes the cards that the hands hold now those that they were dealt. */
  keepAsDealt(): void {
    for (const hand of this.hands) hand?.parse(hand.PBN, SUITS, true)
    this.noteStart()
    this.startPBN = this.PBN()
  }

  private noteStart(): void {
    this.startCards = this.maxCardsInHand
    this.knownHands = this.hands.filter(hand => hand && hand.count > 0).length
  }

  private differsIn(suit: string, base: Cardlayout): boolean {
    return this.hands.some((hand, seat) => {
      const other = base.hands[seat]
      return hand && other && hand.suits[suit] !== other.suits[suit]
    })
  }
}

/** One line for each card that two hands hold: "Multiple card Hk (E and N)". */
function cardsHeldTwice(hands: readonly Cardset[]): string[] {
  return hands.flatMap((hand, seat) =>
    hands.slice(0, seat).flatMap((other, otherSeat) =>
      hand
        .toArray()
        .filter(card => other.has(card))
        .map(card => {
          const name = `${card.charAt(0).toUpperCase()}${card.charAt(1)}`
          return `Multiple card ${name} (${seatLetter(seat)} and ${seatLetter(otherSeat)})`
        }),
    ),
  )
}

/** Three full hands leave no choice for an empty fourth. */
function completeFourth(hands: readonly Cardset[]): void {
  const empty = hands.find(hand => hand.count === 0)
  const missing = missingCards(hands)
  if (!empty || missing.length !== 13 || hands.some(hand => hand.count > 13)) return
  empty.parse(missing.join(''), SUITS, true)
}
