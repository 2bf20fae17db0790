import { slot } from '../../base/slots'
import { type CardCode, RANKS, readHand, SUITS, sortSuit } from './cards'
import type { HandHost } from './host'

export type Suits = Record<string, string>

const noCards = (): Suits => ({ s: '', h: '', d: '', c: '' })

/** One hand: the ranks held in each suit, from high to low, or only the number of its cards. */
export class Cardset {
  suits = noCards()
  /** The number of cards of a hand that is known only by its size, else 0. */
  closedCount = 0
  initialSuits = noCards()
  initialCount = 0
  private lastRead = ''

  constructor(
    readonly solo: HandHost,
    readonly myplno: number,
    text = '',
  ) {
    if (text) this.parse(text, SUITS, true)
  }

  /**
   * Reads "akq.jt9..2", "sakqhjt9c2" or a number of unknown cards. A leading "?", "*" or "-" marks a closed hand.
   * With `initial` the cards become those that the hand was dealt.
   */
  parse(text: string, order = SUITS, initial = false): void {
    const hand = text.trim().replace(/^(?:[?*]|-(?!\.))/, '')
    this.clear()
    if (/^\d{0,2}$/.test(hand)) {
      this.closedCount = Number(hand)
      return
    }
    const dots = hand.split('.').length - 1
    if (dots >= order.length) slot('bugReport')?.(`Zero suit in cardparser${order.length}`)
    this.add(readHand(hand, order, dots > 0 ? 0 : -1).cards)
    this.lastRead = this.PBN
    if (!initial) return
    this.initialSuits = { ...this.suits }
    this.initialCount = this.count
  }

  clear(): void {
    this.suits = noCards()
    this.closedCount = 0
  }

  /** The cards as they were dealt. */
  redeal(): void {
    if (this.initialCount === 0 && this.closedCount > 0) return
    this.clear()
    this.suits = { ...this.initialSuits }
  }

  add(cards: CardCode | readonly CardCode[]): void {
    for (const card of typeof cards === 'string' ? [cards] : cards) {
      if (!this.has(card)) this.suits[card.charAt(0)] = sortSuit(this.ranks(card) + card.charAt(1))
    }
  }

  remove(card: CardCode): void {
    this.suits[card.charAt(0)] = this.ranks(card).replace(card.charAt(1), '')
  }

  has(card: CardCode): boolean {
    return card.length === 2 && this.ranks(card).includes(card.charAt(1))
  }

  /** The ranks held in the suit of a card. */
  private ranks(card: CardCode): string {
    return this.suits[card.charAt(0)] ?? ''
  }

  /** The number of known cards. */
  get count(): number {
    return this.toArray().length
  }

  get isOpened(): boolean {
    return this.count > 0 && this.solo.isOpened(this.myplno)
  }

  toArray(): CardCode[] {
    return [...SUITS].flatMap(suit => [...this.ranks(suit)].map(rank => suit + rank))
  }

  /** As runs of the suits that hold cards: "sakh2". */
  get serialized(): string {
    return [...SUITS].map(suit => this.ranks(suit) && suit + this.ranks(suit)).join('')
  }

  /** "akq.jt9..2", or the number of unknown cards. */
  get PBN(): string {
    return this.closedCount > 0 ? String(this.closedCount) : dotted(this.suits)
  }

  /** The hand as if it also held the card. */
  PBNwithcard(card: CardCode): string {
    if (this.closedCount > 0 || this.has(card)) return this.PBN
    return dotted({ ...this.suits, [card.charAt(0)]: sortSuit(this.ranks(card) + card.charAt(1)) })
  }

  /** For the table: a hidden hand tells only how many cards it holds. */
  get web_str(): string {
    return this.solo.isOpened(this.myplno) ? this.PBN : String(this.count)
  }

  /** For a link: the cards as last read; a hidden hand gives them only with `reveal`, and then after a "?". */
  url_str(reveal = false): string {
    if (this.closedCount > 0) return String(this.closedCount)
    if (this.solo.isOpened(this.myplno)) return this.lastRead
    return reveal ? `?${this.lastRead}` : String(this.count)
  }

  /** The cards that may be played to the led one: "akq.jt9..2" for a lead, else runs such as "hkd2c". */
  getLegalMoves(lead?: CardCode): string {
    if (!lead) return this.count === 1 ? this.serialized : this.PBN
    const led = lead.charAt(0)
    if (this.ranks(led)) return led + this.ranks(led)
    const trump = this.solo.trump
    if (this.solo.ispref && trump && this.ranks(trump)) return trump + this.ranks(trump)
    return [...SUITS]
      .filter(suit => suit !== led)
      .map(suit => suit + this.ranks(suit))
      .join('')
  }
}

const dotted = (suits: Suits): string => [...SUITS].map(suit => suits[suit]).join('.')

/** The cards of a full pack that none of the hands holds. */
export function missingCards(hands: readonly Cardset[]): CardCode[] {
  return [...SUITS].flatMap(suit => [...RANKS].map(rank => suit + rank)).filter(card => !hands.some(h => h.has(card)))
}
