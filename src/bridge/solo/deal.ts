import { sum } from '../../base/numbers'
import { Auction } from '../../cards/deal/auction'
import { Cardlayout } from '../../cards/deal/cardlayout'
import { beats, type CardCode, readHand, seatLetter } from '../../cards/deal/cards'
import { Contract } from '../../cards/deal/contract'
import type { DealHost } from '../../cards/deal/host'
import { Trick } from '../../cards/deal/trick'
import type { Strategy } from '../strategy'
import type { Frames, Records } from './frames'
import { Layouts } from './layouts'
import type { Fields } from './start-data'

/** The viewer with its analysis, a puzzle against robots, a question of one move, or the building of a deal. */
export type Mode = 'view' | 'puzzle' | 'move' | 'build'

export const FULL_HAND = 13

/** One board on a solo table: who holds what, who is to move, and whom the user plays. `dealBoard` makes it. */
export class Deal implements DealHost {
  readonly auction: Auction
  readonly contract: Contract = new Contract(this)
  readonly trick: Trick = new Trick(this)
  layouts: Layouts = new Layouts(new Cardlayout(this))
  mode: Mode = 'view'
  next = 0
  /** Who leads to the first trick where the contract does not say it: in an ending, and at preferans. */
  leader = 0
  /** The preferans seat that sits out. */
  prefDummy: number | undefined
  /** "<user id>:<name>", ":<name>" or "", by seat. */
  players: readonly string[] = []
  /** The vulnerable seats as digits. */
  vulnerable: string | undefined
  /** The tricks that decide a puzzle, where they are not the contract's. */
  goal: number | undefined
  myplace: number | undefined
  /** The seats that the user acts for outside the viewer. */
  playfor: readonly number[] = []
  /** `p`: the cards with which a puzzle's robots begin. */
  boardData: { readonly p: string } = { p: '' }
  strategy: Strategy | undefined
  private readonly closed = new Set<number>()

  constructor(
    public board: Fields,
    readonly game: 'bridge' | 'pref',
    private readonly frames: Frames,
    readonly alert: (text: string) => void,
  ) {
    this.auction = new Auction({ solo: this })
  }

  get isbridge(): boolean {
    return this.game === 'bridge'
  }
  get ispref(): boolean {
    return this.game === 'pref'
  }
  get ispuzzle(): boolean {
    return this.mode === 'puzzle'
  }
  get isviewer(): boolean {
    return this.mode === 'view'
  }
  /** Robots cannot play on with hands that nobody knows. */
  get isonemove(): boolean {
    const isPartlyKnown = this.layouts.own.knownHands < this.seats.length
    return this.mode === 'move' || (this.ispuzzle && (isPartlyKnown || this.board.puzzle === 'one'))
  }

  get hands() {
    return this.layouts.current.hands
  }
  get maxplayers(): number {
    return this.layouts.own.maxplayers
  }
  get startCards(): number {
    return this.layouts.own.startCards || FULL_HAND
  }
  get trump(): string | undefined {
    return this.contract.trump || undefined
  }
  /** The seats that take part in the play. */
  get seats(): number[] {
    return [0, 1, 2, 3].filter(seat => seat < this.maxplayers && seat !== this.prefDummy)
  }
  get hasKnownCards(): boolean {
    return this.trick.cardsplayed > 0 || this.hands.some(hand => hand?.count)
  }
  /** Every card that is left is known, so a solver can be asked. */
  get isFullyKnown(): boolean {
    const counts = this.seats.map(seat => this.hands[seat]?.count ?? 0)
    const held = sum(counts)
    return held > 0 && Math.max(...counts) * counts.length === held + this.trick.count
  }
  /** The seats that hold thirteen known cards. */
  get fullSeats(): number[] {
    return this.seats.filter(seat => this.hands[seat]?.count === FULL_HAND)
  }

  /** All cards are known as they were dealt, whatever was played since. */
  get isFullDeal(): boolean {
    return this.layouts.own.startPBN.split(' ').every(hand => readHand(hand).cards.length === FULL_HAND)
  }

  isUserSeat(seat: number): boolean {
    return this.isviewer || this.playfor.includes(seat)
  }

  isDeclarerSide(seat: number): boolean {
    const { declarer } = this.contract
    return this.ispref ? seat === declarer : seat % 2 === declarer % 2
  }

  get declarerplay(): boolean {
    return this.playfor.includes(this.contract.declarer)
  }
  get declarertricks(): number {
    return this.trick.tricks.reduce((sum, count, seat) => sum + (this.isDeclarerSide(seat) ? count : 0), 0)
  }
  get whistertricks(): number {
    return this.trick.alltricks.length - this.declarertricks
  }
  get targettricks(): number {
    return this.goal || this.contract.level || this.startCards
  }
  get openingLeader(): number {
    const { contract } = this
    const followsDeclarer = this.isbridge && contract.isvalid && this.startCards === FULL_HAND
    return followsDeclarer ? this.nextMover(contract.declarer) : this.leader
  }

  nextMover(seat = this.next): number {
    const next = (seat + 1) % this.maxplayers
    return next === this.prefDummy ? (next + 1) % this.maxplayers : next
  }

  gettop(a: CardCode, b: CardCode): boolean {
    return beats(b, a, this.trump)
  }

  /** A solver starts at the trick's leader, with the cards of the trick back in their hands. */
  ddsPBN(layout = this.layouts.current): string {
    const cards = this.trick.isdone ? [] : this.trick.current.cards
    const leader = cards[0]?.plno ?? this.next
    const hands = [0, 1, 2, 3].map(place => {
      const seat = (leader + place) % 4
      const hand = seat === this.prefDummy ? undefined : layout.hands[seat]
      const played = cards.find(({ plno }) => plno === seat)
      return (played ? hand?.PBNwithcard(played.card) : hand?.PBN) ?? '...'
    })
    return `${seatLetter(leader)}:${hands.join(' ')}`
  }

  holds(seat: number, card: CardCode): boolean {
    return this.layouts.live.some(({ hands }) => hands[seat]?.has(card))
  }

  pullCard(card: CardCode, seat: number): void {
    this.layouts.pullCard(card, seat, this.trick.trickLead)
  }

  unplayCard(seat: number, card: CardCode): void {
    this.layouts.unplayCard(seat, card)
    this.frames.set({ undocardmove: `${seat}${card}`, cardmoves: this.trick.web_str, ...this.handRecords([seat]) })
  }

  /** Reads the calls made so far; a complete auction gives the contract. */
  readAuction(text: string): void {
    const { auction, contract } = this
    auction.parse(text)
    if (auction.isEmpty) return
    contract.parse(auction.isdone ? auction.analyze.contract : '')
    this.next = auction.getNext ?? this.next
  }

  /** Every card goes back to the hand that it was dealt to. */
  redeal(): void {
    this.layouts.redeal()
    this.trick.init(this.next)
    this.strategy?.start()
  }

  isOpened(seat: number): boolean {
    return this.layouts.shown !== undefined || !this.closed.has(seat)
  }

  /** Whether that is a change. */
  setOpened(seat: number, on: boolean): boolean {
    if (!this.hands[seat] || this.closed.has(seat) !== on) return false
    if (on) this.closed.delete(seat)
    else this.closed.add(seat)
    return true
  }

  handRecords(seats = [0, 1, 2, 3].slice(0, this.maxplayers)): Records {
    return Object.fromEntries(
      seats.map(seat => {
        const hand = this.hands[seat]
        return [`${seat}_hand`, hand?.closedCount || (hand?.count ? hand.web_str : '')]
      }),
    )
  }

  sendHands(seats?: number[]): void {
    this.frames.set(this.handRecords(seats))
  }

  send(lines: string): void {
    this.frames.send(lines)
  }
  mute(): void {
    this.frames.mute()
  }
  unmute(): void {
    this.frames.unmute()
  }
}
