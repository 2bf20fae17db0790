/*
 * Gives the tests a table held in memory and random deals that repeat from run to run. The table
 * builds a layout and a trick on itself, and the trick calls back for the turn, the hands and the
 * trump, so each played card leaves the layout's hands. Record lines collect in `sent` unless the
 * table is muted, and messages in `alerts`. Tests set fields such as `next` and `trump` directly
 * before play.
 */
import { Cardlayout } from './cardlayout'
import { beats, type CardCode, RANKS, SEATS, SUITS } from './cards'
import type { DealHost } from './host'
import { Trick } from './trick'

/** A table for tests: one layout, its play, and every record line that was sent. */
export class TestTable implements DealHost {
  ispuzzle = false
  startCards = 13
  boardData: { p?: string } | undefined
  trump: string | undefined
  next = 0
  sent: string[] = []
  alerts: string[] = []
  opened = [true, true, true, true]
  strategy: DealHost['strategy']
  private muted = false
  readonly layout: Cardlayout
  readonly trick: Trick

  constructor(
    hands: string[],
    readonly game: 'bridge' | 'pref' = 'bridge',
    readonly prefDummy = -1,
  ) {
    this.layout = new Cardlayout(this, hands)
    this.trick = new Trick(this)
  }

  get isbridge() {
    return this.game === 'bridge'
  }
  get ispref() {
    return this.game === 'pref'
  }
  get maxplayers() {
    return this.hands.length
  }
  get hands() {
    // `layout` is still undefined while the constructor builds it, so a call made from there gets
    // an empty list.
    return this.layout?.hands ?? []
  }
  isOpened(seat: number) {
    return this.opened[seat] ?? false
  }
  setOpened(seat: number, opened: boolean) {
    this.opened[seat] = opened
  }
  /**
   * Steps over the dummy's seat: with four hands and dummy 3, seat 2 is followed by 0. The default
   * dummy of -1 matches no seat.
   */
  nextMover(seat = this.next): number {
    const next = (seat + 1) % this.maxplayers
    return next === this.prefDummy ? this.nextMover(next) : next
  }
  gettop(a: CardCode, b: CardCode) {
    return beats(b, a, this.trump)
  }
  ddsPBN() {
    const { cards, leader } = this.trick.current
    // An unfinished trick is told from its leader's seat; before a lead or after the last card,
    // the seat to move comes first.
    const first = cards.length > 0 && !this.trick.isdone ? (leader ?? this.next) : this.next
    const hands = [0, 1, 2, 3].map(place => {
      const seat = (place + first) % 4
      const played = cards.find(({ plno }) => plno === seat)?.card
      const hand = this.hands[seat]
      // Cards on the table have left their hands, so each is added back to show the position
      // before the trick.
      return seat === this.prefDummy || !hand ? '...' : played ? hand.PBNwithcard(played) : hand.PBN
    })
    return `${SEATS[first]}:${hands.join(' ')}`
  }
  holds(seat: number, card: CardCode) {
    return this.hands[seat]?.has(card) ?? false
  }
  pullCard(card: CardCode, seat: number) {
    this.hands[seat]?.remove(card)
  }
  unplayCard(seat: number, card: CardCode) {
    this.hands[seat]?.add(card)
  }
  send(lines: string) {
    if (!this.muted) this.sent.push(...lines.split('\n'))
  }
  mute() {
    this.muted = true
  }
  unmute() {
    this.muted = false
  }
  alert(text: string) {
    this.alerts.push(text)
  }
}

/** The same numbers from 0 up to 1 in every run. */
export function testRandom(seed: number): () => number {
  let state = seed
  return () => {
    // `Math.imul` keeps the low 32 bits exact, and the shift makes them unsigned, so the quotient
    // stays below 1.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

/** Four dotted hands of 13 cards. */
export function randomDeal(random: () => number): string[] {
  const pack = [...SUITS].flatMap(suit => [...RANKS].map(rank => suit + rank))
  const hands = Array.from({ length: 4 }, () => ({ s: '', h: '', d: '', c: '' }) as Record<string, string>)
  // Shuffling seat numbers instead of cards leaves 13 for each seat and keeps every hand's ranks
  // in pack order.
  const places = pack.map((_, index) => index % 4)
  for (let last = places.length - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1))
    ;[places[last], places[other]] = [places[other] ?? 0, places[last] ?? 0]
  }
  pack.forEach((card, index) => {
    const hand = hands[places[index] ?? 0]
    if (hand) hand[card.charAt(0)] += card.charAt(1)
  })
  return hands.map(hand => [...SUITS].map(suit => hand[suit]).join('.'))
}
