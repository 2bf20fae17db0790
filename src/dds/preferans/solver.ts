import { messageOf } from '../../base/failure'
import { type Failure, Refusal } from '../refusal'
import { parseBoard, playersOf, SEATS, type Seat, STRAINS, type Strain } from './board'
import { BYTESUIT, byteOf, countCards, exchangeTrumps, highest, legalCards, rankOf, withoutEquals } from './cards'
import { type Position, readPosition } from './position'
import { Search } from './search'
import { PositionTable, TT_BUDGET } from './table'

/** What callers ask; every field is checked when it is read. */
export interface Question {
  /** "nextPlays" for the worth of each card, anything else for the table of all strains. */
  readonly action?: unknown
  /** "<leader's seat>:<hand> <hand> <hand>[ <hand>]", the cards of the current trick still in their hands. */
  readonly board?: unknown
  /** S, H, D, C, N or, for misère, M. */
  readonly trump?: unknown
  /** The current trick so far: "7H" is the seven of hearts. */
  readonly plays?: unknown
  /** A seat's letter or index. */
  readonly declarer?: unknown
}

/** A card of the player to move, with those worth the same. */
export interface PlayValue {
  readonly suit: string
  readonly rank: string
  readonly equals: readonly string[]
  /** Tricks of the player's side from here to the end. */
  readonly score: number
  readonly declarerTricks: number
}

export interface NextPlays {
  readonly player: Seat
  readonly declarer: Seat
  readonly misere: boolean
  /** What was won before is not in a question. */
  readonly tricks: { readonly ns: 0; readonly ew: 0 }
  /** Best first. */
  readonly plays: readonly PlayValue[]
}

/** The declarer's tricks by strain and declarer. */
export type DDTable = Record<Strain, Partial<Record<Seat, number>>>

const MAX_ANSWERS = 2000

/** Answers for preferans with open hands; what it learns of a deal it keeps until the next deal. */
export class PreferansSolver {
  private readonly table = new PositionTable()
  private readonly answers = new Map<string, NextPlays>()
  private universe = 0

  handle({ action, board, trump, plays, declarer }: Question): NextPlays | DDTable | Failure {
    try {
      return action === 'nextPlays' ? this.nextPlays(board, trump, plays, declarer) : this.calcDDTable(board)
    } catch (failure) {
      const code = failure instanceof Refusal ? failure.code : -1
      return { error: code, message: messageOf(failure) }
    }
  }

  nextPlays(board: unknown, trump: unknown, plays: unknown, declarer: unknown): NextPlays {
    const key = JSON.stringify([board, trump, plays, declarer])
    const known = this.answers.get(key)
    if (known) return known
    const answer = this.valueCards(readPosition(board, trump, plays, declarer))
    if (this.answers.size > MAX_ANSWERS) this.answers.clear()
    this.answers.set(key, answer)
    return answer
  }

  calcDDTable(board: unknown): DDTable {
    const players = playersOf(parseBoard(board))
    const declarers = SEATS.filter((_, seat) => players.includes(seat))
    const table = Object.fromEntries(
      STRAINS.map(strain => [
        strain,
        Object.fromEntries(declarers.map(seat => [seat, this.solvePosition(board, strain, [], seat)])),
      ]),
    )
    return table as DDTable
  }

  /** The declarer's tricks from the current one to the end. */
  solvePosition(board: unknown, trump: unknown, plays: unknown, declarer: unknown): number {
    const position = readPosition(board, trump, plays, declarer)
    return this.searchOf(position).declarerTricks(position.trick)
  }

  stats(): { entries: number; budget: number; levels: number[] } {
    return { entries: this.table.entries, budget: TT_BUDGET, levels: [...this.table.levels] }
  }

  private valueCards(position: Position): NextPlays {
    const { trick, rules, seats } = position
    const search = this.searchOf(position)
    const place = trick.played.length
    const isDeclarer = place === trick.declarer
    const plays = moveGroups(position).map(([top = 0, ...equals]): PlayValue => {
      const declarerTricks = search.declarerTricks({ ...trick, played: [...trick.played, top] })
      return {
        suit: BYTESUIT.charAt(byteOf(exchangeTrumps(top, position.trumpByte))),
        rank: rankOf(top),
        equals: equals.map(rankOf),
        score: isDeclarer ? declarerTricks : countCards(trick.hands[0]) - declarerTricks,
        declarerTricks,
      }
    })
    plays.sort((one, other) => (rules.misere ? one.score - other.score : other.score - one.score))
    return {
      player: seats[place]!,
      declarer: seats[trick.declarer]!,
      misere: rules.misere,
      tricks: { ns: 0, ew: 0 },
      plays,
    }
  }

  private searchOf({ rules, universe }: Position): Search {
    if (universe & ~this.universe) this.table.clear()
    this.universe = universe
    return new Search(this.table, rules)
  }
}

/** The legal cards of the player to move, from the highest; cards that are worth the same stand together. */
function moveGroups({ trick, rules }: Position): number[][] {
  const [a, b, c] = trick.hands
  const hand = trick.hands[trick.played.length]!
  const [led] = trick.played
  const legal = led ? legalCards(hand, led, rules.trumps) : hand
  const tops = withoutEquals(legal, a | b | c)
  const groups: number[][] = []
  for (let rest = legal; rest; rest ^= highest(rest)) {
    const card = highest(rest)
    if (card & tops) groups.push([card])
    else groups.at(-1)!.push(card)
  }
  return groups
}
