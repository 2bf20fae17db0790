import { messageOf } from '../../base/failure'
import { clamp } from '../../base/numbers'
import { type Failure, Refusal } from '../refusal'
import {
  countRanks,
  type Hand,
  listRanks,
  parseBoard,
  parseTrump,
  RANKS,
  SEATS,
  type Seat,
  type Strain,
  SUITS,
  type Suit,
} from './board'
import { Engine } from './engine'
import { type Card, type Position, playCards } from './play'

/** A card of the player to move, with those worth the same. */
export interface PlayValue {
  readonly suit: Suit
  readonly rank: string
  readonly equals: readonly string[]
  /** Tricks of the player's side from here to the end, the current one included. */
  readonly score: number
}

export interface NextPlays {
  readonly player: Seat
  readonly tricks: { readonly ns: number; readonly ew: number }
  /** Best first. */
  readonly plays: readonly PlayValue[]
}

/** The tricks of every declarer in every strain. */
export type DDTable = Record<Strain, Record<Seat, number>>

/** Which plays an answer names: the best card, all the best, or all. */
export const BEST = 1
export const ALL_BEST = 2
export const ALL = 3
export type Solutions = typeof BEST | typeof ALL_BEST | typeof ALL

/** Double-dummy answers for bridge. Its calls never throw: what cannot be solved comes back with `error`. */
export class DDSolver {
  /** Called with the reason when the engine breaks down. */
  onbroken: ((reason: string) => void) | undefined
  private engine: Engine | undefined
  private broken = ''

  /** Whether the faster build is in use. */
  get simd(): boolean {
    return this.engine?.simd ?? false
  }

  async load(): Promise<this> {
    return this.attach(await Engine.load())
  }

  attach(engine: Engine): this {
    this.engine = engine
    this.broken = ''
    return this
  }

  /** What the next player's cards are worth after `plays`. */
  nextPlays(board: unknown, trump: unknown, plays: unknown, solutions: Solutions): NextPlays | Failure {
    return this.answer(engine => {
      const parsed = parseBoard(board)
      const strain = parseTrump(trump)
      const position = playCards(parsed, strain, Array.isArray(plays) ? plays : [])
      return {
        player: SEATS[position.toPlay]!,
        tricks: position.won,
        plays: valuePlays(engine, position, strain, solutions),
      }
    })
  }

  /** The seat that a board names does not matter here. */
  ddTable(board: unknown): DDTable | Failure {
    return this.answer(engine => {
      const { hands, count } = parseBoard(board)
      const table: Partial<DDTable> = {}
      for (const strain of ['N', ...SUITS] as const) {
        engine.deal(hands, strain)
        const tricks = (declarer: number, expected: number) =>
          count - engine.count((declarer + 1) % 4, [], count, count - expected)
        // Partners mostly take as many tricks, and leave the rest to the others.
        const N = tricks(0, guessTricks(hands, strain, count))
        const S = tricks(2, N)
        const E = tricks(1, count - N)
        const W = tricks(3, E)
        table[strain] = { N, E, S, W }
      }
      return table as DDTable
    })
  }

  private answer<T>(solve: (engine: Engine) => T): T | Failure {
    if (this.broken) return { error: -98, message: `Solver failed: ${this.broken}` }
    if (!this.engine) return { error: -98, message: 'Solver is not loaded' }
    try {
      return solve(this.engine)
    } catch (error) {
      if (error instanceof Refusal) return error.failure
      this.broken = messageOf(error)
      this.onbroken?.(this.broken)
      return { error: -98, message: `Solver failed: ${this.broken}` }
    }
  }
}

/** What North and South will take, by points and trumps: a search is fast when it begins near the truth. */
function guessTricks(hands: readonly Hand[], strain: Strain, count: number): number {
  const trumps = strain === 'N' ? -1 : SUITS.indexOf(strain)
  let points = 0
  let length = 0
  hands.forEach((hand, seat) => {
    const side = seat % 2 ? -1 : 1
    length += side * countRanks(hand[trumps] ?? 0)
    for (const ranks of hand)
      for (let point = 1; point <= 4; point++) points += side * point * ((ranks >> (8 + point)) & 1)
  })
  const ahead = strain === 'N' ? points / 4 - 0.5 : points / 5 + length / 2
  return clamp(Math.round(count / 2 + ahead), 0, count)
}

function valuePlays(engine: Engine, position: Position, trump: Strain, solutions: Solutions): PlayValue[] {
  const { before, leader, trick, toPlay } = position
  const choices = listChoices(position)
  if (choices.length === 0) return []
  const tricksLeft = before[leader]!.reduce((sum, ranks) => sum + countRanks(ranks), 0)
  const isLeadersSide = (toPlay - leader) % 2 === 0
  /** Turns tricks of the leader's side into the player's, and back. */
  const side = (tricks: number) => (isLeadersSide ? tricks : tricksLeft - tricks)
  engine.deal(before, trump)

  const best = side(engine.count(leader, trick, tricksLeft, Math.ceil(tricksLeft / 2)))
  const reachesBest = ({ card }: Choice) =>
    isLeadersSide
      ? engine.takes(leader, [...trick, card], best)
      : !engine.takes(leader, [...trick, card], tricksLeft - best + 1)
  const value = (choice: Choice, score: number): PlayValue => ({
    suit: SUITS[choice.card.suit]!,
    rank: RANKS.charAt(choice.card.rank),
    equals: choice.equals.map(rank => RANKS.charAt(rank)),
    score,
  })

  if (solutions === BEST) return [value(choices.find(reachesBest) ?? choices[0]!, best)]
  if (solutions === ALL_BEST) return choices.filter(reachesBest).map(choice => value(choice, best))
  return choices
    .map(choice => value(choice, side(engine.count(leader, [...trick, choice.card], tricksLeft, side(best)))))
    .sort((one, other) => other.score - one.score)
}

/** A card and the lower ones that are worth the same. */
interface Choice {
  readonly card: Card
  readonly equals: number[]
}

/** What the next player may play: touching cards are one choice, unless a card on the table lies between them. */
function listChoices({ hands, trick, toPlay }: Position): Choice[] {
  const hand = hands[toPlay]!
  const led = trick[0]?.suit
  const suits = led !== undefined && hand[led] ? [led] : [0, 1, 2, 3]
  return suits.flatMap(suit => {
    const others = hands.reduce((all, each) => (each === hand ? all : all | each[suit]!), 0)
    const dividers = trick.reduce((all, card) => (card.suit === suit ? all | (1 << card.rank) : all), others)
    const choices: Choice[] = []
    let last = 13
    for (const rank of listRanks(hand[suit]!)) {
      const between = dividers & ((1 << last) - 1) & ~((1 << rank) - 1)
      if (choices.length > 0 && !between) choices.at(-1)!.equals.push(rank)
      else choices.push({ card: { suit, rank }, equals: [] })
      last = rank
    }
    return choices
  })
}
