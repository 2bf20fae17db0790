import { isClosedCount } from '../deck/code'

export interface HandUpdate {
  seat: number
  /** A hand string; a leading "?" makes it conditional: "closed, unless you know better". */
  value: string
  /** The private topic that it came on: a seat, or "kibi". */
  view: string | undefined
  /** The record is only told again, and knows nothing of what has been played since. */
  isOld?: boolean | undefined
}

interface Told {
  text: string
  /** What is left of it. */
  cards: string
  cond: boolean
}

/** A card that the user has put on the table. The records have not told of it yet. */
export interface OwnMove {
  readonly seat: number
  readonly code: string
  /** The line of a battle; none in a trick. */
  readonly line?: number | undefined
  /** The place in the line, where the offer has named one. */
  readonly place?: number | undefined
  /** It was made before the service asked for it. */
  readonly isAhead?: boolean
}

/** The service's view "s" is open to everybody. */
const isPrivate = (view: string | undefined): boolean => Boolean(view) && view !== 's'

/**
 * Where the cards lie: what the records tell, and over it the user's own moves that nobody has answered. Nobody gives a
 * card back: a move that is refused, or that the play has gone past, is struck out, and the card lies where it is told.
 */
export class Account {
  /** What everybody is told of a hand, and what this user alone is, by seat. */
  private readonly open = new Map<number, Told>()
  private readonly own = new Map<number, Told>()
  /** The running trick by seat, or the lines of a battle. */
  private readonly trick = new Map<number, readonly string[]>()
  private lines: readonly (readonly string[])[] = []
  private readonly moves = new Set<OwnMove>()

  /** `codesOf` reads a hand string; `struckOut` hears of a move that does not count, and whether its card is in the hand. */
  constructor(
    private readonly codesOf: (text: string) => readonly (string | null)[],
    private readonly struckOut: (move: OwnMove, isInHand: boolean) => void,
  ) {}

  // ---- Hands

  /** Gives the hand string to show; undefined when the hand stays as it is. */
  tellHand({ seat, value, view, isOld }: HandUpdate, mySeat: number): string | undefined {
    const cond = value.startsWith('?')
    const side = isPrivate(view) ? this.own : this.open
    const former = side.get(seat)
    const cards = isOld && former?.text === value ? former.cards : cond ? value.slice(1) : value
    if (side === this.own && !cards) side.delete(seat)
    else side.set(seat, { text: value, cards, cond })
    const open = this.open.get(seat)
    if (side === this.open) {
      const own = this.own.get(seat)
      if (!cond || !(own || seat === mySeat)) return this.shown(seat, cards)
      // The private hand counts again when an unconditional one has stood in its place.
      return own && former && !former.cond ? this.shown(seat, own.cards) : undefined
    }
    // Cards that come to an empty hand may be told to its owner first.
    return this.shown(seat, open && (!cards || (!open.cond && open.cards)) ? open.cards : cards)
  }

  newDeal(): void {
    this.own.clear()
    this.trick.clear()
    this.moves.clear()
    this.lines = []
    // What everybody saw of the last deal says nothing of the private hand, which may come first.
    this.open.clear()
  }

  /** Whether the card is told to be in the hand. */
  isTold(seat: number, code: string): boolean {
    return this.hands(seat).some(told => this.has(told, code))
  }

  // ---- The table

  /** A seat has played these cards, or the service has for it: to the trick, to a line of a battle, or away. */
  tellPlayed(seat: number, codes: readonly string[], to: 'trick' | 'away' | number): void {
    for (const told of this.hands(seat)) if (codes.some(code => this.has(told, code))) this.take(told, codes)
    if (to === 'trick') this.trick.set(seat, codes)
    else if (to !== 'away') this.lines = this.withCards(to, codes)
    this.settle(move => move.seat === seat)
  }

  /** The cards are in the hand again: taken back, or picked up. */
  tellReturned(seat: number, codes: readonly string[]): void {
    for (const told of this.hands(seat)) {
      const missing = codes.filter(code => !this.has(told, code))
      if (missing.length > 0 && !isClosedCount(told.cards))
        told.cards = [...this.codesOf(told.cards), ...missing].join('')
    }
    for (const [each, played] of this.trick) if (codes.some(code => played.includes(code))) this.trick.delete(each)
    this.settle(() => true)
  }

  tellTrick(trick: readonly { place: number; cards: string }[]): void {
    this.trick.clear()
    for (const { place, cards } of trick) this.trick.set(place, this.codes(cards))
    this.settle(({ seat }) => this.trick.has(seat))
  }

  /** Whether this is the trick that was told. */
  isRunning(trick: readonly { place: number; cards: string }[]): boolean {
    return (
      trick.length === this.trick.size &&
      trick.every(({ place, cards }) => this.codes(cards).join() === this.trick.get(place)?.join())
    )
  }

  trickEnded(): void {
    this.trick.clear()
  }

  /** The lines of a battle as they stand. Undefined entries stay as they are. */
  tellLines(lines: readonly (string | undefined)[]): void {
    const before = this.lines
    this.lines = Array.from({ length: Math.max(lines.length, before.length) }, (_, line) =>
      lines[line] === undefined ? (before[line] ?? []) : this.codes(lines[line]),
    )
    const isSameBattle = (before[0] ?? []).every(code => this.lines.flat().includes(code))
    this.settle(() => !isSameBattle)
  }

  /** These cards have left the battle; all, unless they are named. A trick knows nothing of battles. */
  tellBattleLeft(codes?: readonly string[]): void {
    this.lines = this.lines.map(line => (codes ? line.filter(code => !codes.includes(code)) : []))
    this.settle(({ line }) => line !== undefined && this.lines.flat().length === 0)
  }

  // ---- What the user has done

  put(move: OwnMove): OwnMove {
    this.moves.add(move)
    return move
  }

  /** What the user has put there, and still counts. */
  putAt({ seat, line }: { seat?: number; line?: number }): OwnMove[] {
    return [...this.moves].filter(
      move => move.line === line && (seat === undefined || move.seat === seat) && this.holds(move),
    )
  }

  get isWaiting(): boolean {
    return this.moves.size > 0
  }

  /** The records tell of the move from now on. */
  answered(move: OwnMove): void {
    this.moves.delete(move)
  }

  /** The move does not count. False when the records have told already what became of it. */
  strikeOut(move: OwnMove): boolean {
    if (!this.moves.delete(move)) return false
    this.struckOut(move, this.holds(move))
    return true
  }

  strikeOutAll(isMeant: (move: OwnMove) => boolean = () => true): void {
    for (const move of [...this.moves]) if (isMeant(move)) this.strikeOut(move)
  }

  /** What is told now confirms some moves, and has gone past others. */
  private settle(isOver: (move: OwnMove) => boolean): void {
    const told = [...this.trick.values(), ...this.lines].flat()
    for (const move of [...this.moves]) {
      if (told.includes(move.code)) this.moves.delete(move)
      else if (isOver(move)) this.strikeOut(move)
    }
  }

  /** A hand of which nothing is known may hold anything. */
  private holds({ seat, code }: OwnMove): boolean {
    const hands = this.hands(seat).filter(({ cards }) => !isClosedCount(cards))
    return hands.length === 0 || hands.some(told => this.has(told, code))
  }

  /** The told hand, less what the user has put on the table. */
  private shown(seat: number, cards: string): string {
    const put = [...this.moves].filter(move => move.seat === seat).map(({ code }) => code)
    const told = { text: '', cards, cond: false }
    if (put.some(code => this.has(told, code))) this.take(told, put)
    return told.cards
  }

  private hands(seat: number): Told[] {
    return [this.own.get(seat), this.open.get(seat)].filter(told => told !== undefined)
  }

  private has({ cards }: Told, code: string): boolean {
    return !isClosedCount(cards) && this.codesOf(cards).includes(code)
  }

  private take(told: Told, codes: readonly string[]): void {
    const [cards = '', badge] = told.cards.split(/\?(?=\d*$)/)
    const left = this.codesOf(cards).filter(code => !code || !codes.includes(code))
    told.cards = left.map(code => code ?? '0').join('') + (badge === undefined ? '' : `?${badge}`)
  }

  private codes(text: string): string[] {
    return this.codesOf(text).filter(code => code !== null)
  }

  private withCards(line: number, codes: readonly string[]): string[][] {
    const lines = Array.from({ length: Math.max(this.lines.length, line + 1) }, (_, at) => [...(this.lines[at] ?? [])])
    lines[line]!.push(...codes)
    return lines
  }
}
