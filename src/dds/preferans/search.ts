import { above, countCards, highest, legalCards, lowest, type Rules, suitOf, withoutEquals } from './cards'
import type { PositionTable } from './table'

/** A trick under way. Hands and places count from its leader; a card on the table is still in its hand. */
export interface Trick {
  readonly hands: readonly [number, number, number]
  readonly declarer: number
  /** The cards played so far, in order: up to three. */
  readonly played: readonly number[]
}

/**
 * Best play by all with open hands. Every question is a yes or no, "does the declarer take at least `goal` of the
 * tricks left?", which cuts far more than a search for the number itself.
 *
 * The hands `a`, `b`, `c` and the cards `x`, `y`, `z` follow each other from the trick's leader; a card that is
 * not played yet is 0, and `declarer` is the declarer's place among the three.
 */
export class Search {
  private readonly trumps: number
  private readonly misere: boolean

  constructor(
    private readonly table: PositionTable,
    private readonly rules: Rules,
  ) {
    this.trumps = rules.trumps
    this.misere = rules.misere
  }

  /** The declarer's tricks from this one to the end. */
  declarerTricks({ hands: [a, b, c], declarer, played: [x = 0, y = 0, z = 0] }: Trick): number {
    let least = 0
    let most = countCards(a)
    while (least < most) {
      const goal = (least + most + 1) >> 1
      const isTaken = z ? this.close(a, b, c, declarer, goal, x, y, z) : this.play(a, b, c, declarer, goal, x, y)
      if (isTaken) least = goal
      else most = goal - 1
    }
    return least
  }

  /** The next card of the trick. */
  private play(a: number, b: number, c: number, declarer: number, goal: number, x: number, y: number): boolean {
    const place = y ? 2 : x ? 1 : 0
    const hand = y ? c : x ? b : a
    const isWanted = (place === declarer) !== this.misere
    let moves = withoutEquals(x ? legalCards(hand, x, this.trumps) : hand, a | b | c)
    const isSecondAhead = this.beats(y, x)
    const winners = this.winners(moves, isSecondAhead ? y : x)
    const isRivalAhead = place < 2 || place === declarer || declarer === (isSecondAhead ? 1 : 0)
    while (moves) {
      const card = x ? this.choose(moves, winners, isRivalAhead) : highest(moves)
      const isTaken = y
        ? this.close(a, b, c, declarer, goal, x, y, card)
        : this.play(a, b, c, declarer, goal, x || card, x && card)
      if (isTaken === isWanted) return isTaken
      moves ^= card
    }
    return !isWanted
  }

  /** Takes the trick off the table; its winner leads on. */
  private close(
    a: number,
    b: number,
    c: number,
    declarer: number,
    goal: number,
    x: number,
    y: number,
    z: number,
  ): boolean {
    const winner = this.winner(x, y, z)
    const rest = winner === declarer ? goal - 1 : goal
    if (winner === 0) return this.goOn(a ^ x, b ^ y, c ^ z, declarer, rest)
    if (winner === 1) return this.goOn(b ^ y, c ^ z, a ^ x, (declarer + 2) % 3, rest)
    return this.goOn(c ^ z, a ^ x, b ^ y, (declarer + 1) % 3, rest)
  }

  /** Between two tricks: decided at once, known from before, or played on. */
  private goOn(a: number, b: number, c: number, declarer: number, goal: number): boolean {
    const tricks = countCards(a)
    if (goal <= 0) return true
    if (goal > tricks) return false
    if (tricks === 1) return this.winner(a, b, c) === declarer
    if (this.trumps) {
      const own = declarer === 0 ? a : declarer === 1 ? b : c
      const one = declarer === 0 ? b : a
      const other = declarer === 2 ? b : c
      if (this.topTrumps(own, one | other) >= goal) return true
      if (tricks - Math.max(this.topTrumps(one, own), this.topTrumps(other, own)) < goal) return false
    }
    const { table } = this
    const slot = table.slotOf(a, b, c, declarer, this.rules, tricks)
    if (table.least(slot) >= goal) return true
    if (table.most(slot) < goal) return false
    const { age } = table
    const isTaken = this.play(a, b, c, declarer, goal, 0, 0)
    if (age === table.age) {
      if (isTaken) table.learn(slot, goal, table.most(slot))
      else table.learn(slot, table.least(slot), goal - 1)
    }
    return isTaken
  }

  /** Trumps above all that the other side holds: each takes a trick, whatever happens. */
  private topTrumps(hand: number, rivals: number): number {
    const theirs = rivals & this.trumps
    return countCards(hand & this.trumps & (theirs ? above(highest(theirs)) : -1))
  }

  private beats(card: number, best: number): boolean {
    return card & suitOf(best) ? card >>> 0 > best >>> 0 : (card & this.trumps) !== 0
  }

  private winner(x: number, y: number, z: number): number {
    const isSecondAhead = this.beats(y, x)
    if (this.beats(z, isSecondAhead ? y : x)) return 2
    return isSecondAhead ? 1 : 0
  }

  private winners(moves: number, best: number): number {
    const suit = suitOf(best)
    const higher = moves & suit & above(best)
    return suit === this.trumps ? higher : higher | (moves & this.trumps)
  }

  /** The likeliest move first: the cheapest winner to take the trick from a rival, else a card that loses it. */
  private choose(moves: number, winners: number, isRivalAhead: boolean): number {
    const winning = moves & winners
    if (isRivalAhead && !this.misere) return lowest(winning || moves)
    const losing = moves & ~winners
    if (!losing) return lowest(winning)
    return this.misere ? highest(losing) : lowest(losing)
  }
}
