import { type CardCode, cardCodes, rankFirst } from './cards'
import type { DealHost } from './host'

export interface PlayedCard {
  card: CardCode
  /** Nobody's when a position gives a card without its seat. */
  plno: number | undefined
}

export interface PlayedTrick {
  /** From 1. */
  no: number
  /** Open until the first card of the deal is led. */
  leader: number | undefined
  cards: PlayedCard[]
  /** The position at the start of the trick, for a solver. */
  ddsPBN: string
  /** The cards as a solver writes them: "AS". */
  ddsPlays: string[]
  /** How many cards were played before this trick. */
  prevcards: number
  /** Who took it, once it is swept. */
  owner?: number | undefined
}

/** "0sa,1s2": seat and card of each card of a trick. */
const trickString = (trick: PlayedTrick | undefined): string =>
  trick?.cards.map(({ plno, card }) => `${plno ?? ''}${card}`).join(',') ?? ''

/** The play of a deal, trick by trick. It writes the records that the game service writes for a live table. */
export class Trick {
  current: PlayedTrick = newTrick(1, undefined, 0)
  /** The finished tricks. */
  alltricks: PlayedTrick[] = []
  /** Tricks won by each seat. */
  tricks = [0, 0, 0, 0]
  /** The leader of the trick that followed the last sweep. */
  next: number | undefined

  constructor(private readonly solo: DealHost) {}

  /** Forgets the play; `leader` will lead to the first trick. */
  init(leader?: number): void {
    this.alltricks = []
    this.tricks = [0, 0, 0, 0]
    this.clear(1, leader, 0)
  }

  clear(no: number, leader: number | undefined, cardsBefore: number): void {
    this.current = newTrick(no, leader, cardsBefore)
  }

  get count(): number {
    return this.current.cards.length
  }

  get needCount(): number {
    return this.solo.ispref ? 3 : 4
  }

  get isdone(): boolean {
    return this.count >= this.needCount
  }

  get no(): number {
    return this.current.no
  }

  get cardsplayed(): number {
    return this.current.prevcards + this.count
  }

  get trickLead(): CardCode | undefined {
    return this.current.cards[0]?.card
  }

  get lastplno(): number | undefined {
    return this.current.cards.at(-1)?.plno
  }

  /** The seat whose card is best so far. */
  get owner(): number | undefined {
    const [first, ...others] = this.current.cards
    return others.reduce((best, next) => (best && this.solo.gettop(best.card, next.card) ? next : best), first)?.plno
  }

  /** The position that belongs to `ddsPlays`. */
  get ddsPBN(): string {
    return this.isdone || this.count === 0 ? this.solo.ddsPBN() : this.current.ddsPBN
  }

  get ddsPlays(): string[] {
    return this.isdone ? [] : this.current.ddsPlays
  }

  get knownCards(): CardCode[] {
    return [...this.alltricks, this.current].flatMap(trick => trick.cards.map(({ card }) => card))
  }

  /** Every card played, one code after another. */
  get history_str(): string {
    return this.knownCards.join('')
  }

  get web_str(): string {
    return trickString(this.current)
  }

  get web_prev(): string {
    return trickString(this.alltricks.at(-1))
  }

  /** Tricks won by each seat; at a bridge table by North-South and East-West. */
  get web_tricks(): string {
    const [n = 0, e = 0, s = 0, w = 0] = this.tricks
    return (this.solo.isbridge ? [n + s, e + w, 0, 0] : [n, e, s, w]).join(',')
  }

  /** Puts a card on the table. */
  add(seat: number, card: CardCode): void {
    if (this.count === 0) {
      this.current.ddsPBN = this.solo.ddsPBN()
      this.current.leader ??= seat
    }
    this.current.cards.push({ card, plno: seat })
    this.current.ddsPlays.push(rankFirst(card))
    if (this.isdone) this.solo.send(`.trickdone ${this.owner}`)
  }

  /** Plays a card of the seat to move and passes the turn on. Gives the winner when the trick is complete. */
  playCard(card: CardCode, live = false): number | undefined {
    if (this.isdone) this.flop()
    const { solo } = this
    const seat = solo.next
    const led = this.trickLead
    this.add(seat, card)
    solo.pullCard(card, seat)
    solo.strategy?.played(card, seat, led, live)
    const winner = this.isdone ? this.owner : undefined
    if (this.isdone) this.flop()
    else solo.next = solo.nextMover()
    if (solo.isbridge && this.cardsplayed === 1) solo.setOpened(solo.next, true)
    return winner
  }

  /** Replays a run of cards such as "sas2s3s4" without telling the table, up to the first that cannot be played. */
  playCardsBBO(run: string): void {
    if (!run) return
    this.solo.mute()
    try {
      for (const card of cardCodes(run)) {
        if (this.isdone) this.flop()
        if (!this.mayHold(this.solo.next, card)) break
        this.playCard(card)
      }
    } finally {
      this.solo.unmute()
    }
  }

  /** A hand that is not known may hold any card that is nowhere else. */
  private mayHold(seat: number, card: CardCode): boolean {
    const { hands } = this.solo
    const hand = hands[seat]
    if (this.solo.holds(seat, card)) return true
    const isUnknown = !hand || hand.closedCount > 0 || hand.count + hand.initialCount === 0
    return isUnknown && !this.knownCards.includes(card) && !hands.some(other => other?.has(card))
  }

  /** Sweeps the current trick; its winner leads to the next one unless another leader is given. */
  flop(winner = this.owner, leader = winner): void {
    this.current.owner = winner
    this.alltricks.push(this.current)
    this.countTrick(winner, 1)
    this.clear(this.no + 1, leader, this.cardsplayed)
    this.sendTricks()
    this.next = leader
    if (leader !== undefined) this.solo.next = leader
  }

  /** Takes the last card back, from a swept trick too. Gives the seat that moves again. */
  undo(): number {
    if (this.count === 0) this.unflop()
    const last = this.current.cards.pop()
    if (!last) return this.solo.next
    this.current.ddsPlays.pop()
    const seat = last.plno ?? this.solo.next
    this.solo.unplayCard(seat, last.card)
    this.solo.strategy?.undo(last.card, seat)
    return seat
  }

  /** The cards that a puzzle's author played stay on the table. */
  get canUndo(): boolean {
    if (this.cardsplayed === 0) return false
    const given = this.solo.ispuzzle ? cardCodes(this.solo.boardData?.p ?? '').at(-1) : undefined
    return this.knownCards.at(-1) !== given
  }

  /** Makes the cards of "0sa,1s2" the current trick and takes them out of the hands. Gives their number. */
  parse(text: string): number {
    const cards = text
      .toLowerCase()
      .split(',')
      .map(entry => /^\*?([0-3])?([shdc][akqjt98765432])$/.exec(entry.trim()))
      .flatMap(entry => (entry?.[2] ? [{ card: entry[2], plno: entry[1] ? Number(entry[1]) : undefined }] : []))
    const trick = this.current
    trick.cards = cards
    trick.ddsPlays = cards.map(({ card }) => rankFirst(card))
    trick.leader = cards[0]?.plno ?? trick.leader
    for (const { card, plno } of cards) if (plno !== undefined) this.solo.hands[plno]?.remove(card)
    if (cards.length > 0) trick.ddsPBN = this.solo.ddsPBN()
    return cards.length
  }

  send(): void {
    this.solo.send(`.cardmoves ${this.web_str}\n.tricklast ${this.web_prev}\n.tricks ${this.web_tricks}`)
  }

  sendTricks(): void {
    this.solo.send(`.tricks ${this.web_tricks}`)
  }

  /** Puts the last swept trick back on the table. */
  private unflop(): void {
    const trick = this.alltricks.pop()
    if (!trick) return
    this.current = trick
    this.countTrick(trick.owner, -1)
    this.solo.send(`.unflop { plno: ${trick.owner}, cards: '${this.web_str}' }\n.tricklast ${this.web_prev}`)
    this.sendTricks()
  }

  private countTrick(winner: number | undefined, change: number): void {
    if (winner !== undefined) this.tricks[winner] = (this.tricks[winner] ?? 0) + change
  }
}

function newTrick(no: number, leader: number | undefined, prevcards: number): PlayedTrick {
  return { no, leader, cards: [], ddsPBN: '', ddsPlays: [], prevcards }
}
