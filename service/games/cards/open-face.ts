/*
 * Runs open-face poker in which every card is dealt at the start, and the round number alone tells
 * whose turn it is and which slice of a hand is in play. The seat on turn shifts its cards between
 * box and lines through `aside`, which changes only `placed`. `apply` then places what still has
 * to go, writes the cards into `lines` and advances the round. Once the turn has run out,
 * `outcome` compares the lines of each pair of seats.
 */
import solver from 'pokersolver'
import { sum } from '../../../src/base/numbers'
import type { HostedGame, Referee } from '../referee'
import { solve } from './holdem-deal'
import { deal, type Hand, heightOf, without } from './pack'

interface Rules {
  /** Cards in each line, the strongest first. */
  room: readonly number[]
  /** Cards of the first move. */
  first: number
  /** The middle line is won by the lower hand, which must be no more than ten high. */
  hasLowMiddle?: boolean
}

/** One deal: the first cards, then always three of which one is thrown away. Lines won count; bonuses only show. */
interface State extends Rules {
  /** Moves made. */
  round: number
  /**
   * Whole hands, with cards that are still to come, so records must go through `dealtOf`.
   */
  hands: readonly Hand[]
  /** By seat and line. */
  lines: readonly (readonly Hand[])[]
  /** The line of each card that the seat on turn has placed and not yet confirmed. */
  placed: Readonly<Record<string, number>>
}

/**
 * Each later lap adds two cards, so the room left after the first move must be even: (13 - 5) / 2
 * = 4 draws.
 */
const drawsOf = ({ room, first }: Rules) => (sum(room) - first) / 2
/** How often the turn has gone round. */
const lapOf = ({ round, hands }: State) => Math.floor(round / hands.length)
/**
 * Lap 0 is the first move, so laps 0 to 4 are played with four draws. With two seats round 10
 * starts lap 5 and gives -1: the deal is over.
 */
const turnOf = (state: State) => (lapOf(state) <= drawsOf(state) ? state.round % state.hands.length : -1)
const keepOf = (state: State) => Number(lapOf(state) > 0)

/**
 * With five first cards, lap 0 shows cards 0 to 4 and lap 1 cards 5 to 7. Without a turn the index
 * is -1, which finds no hand and gives an empty one.
 */
function dealtOf(state: State): Hand {
  const end = state.first + 3 * lapOf(state)
  return state.hands[turnOf(state)]?.slice(keepOf(state) ? end - 3 : 0, end) ?? []
}

const inBox = (state: State) => without(dealtOf(state), Object.keys(state.placed))

const linesOf = (state: State, seat: number): Hand[] =>
  state.lines[seat]!.map((line, index) => [
    ...line,
    ...(seat === turnOf(state) ? dealtOf(state).filter(card => state.placed[card] === index) : []),
  ])

/**
 * The card is lifted first, so that moving it within a full line does not count it twice. Without
 * a line it stays in the box; a full line gives undefined.
 */
function put(state: State, card: string, line: number | undefined): State | undefined {
  const { [card]: _, ...placed } = state.placed
  if (line === undefined) return { ...state, placed }
  const hasRoom = linesOf({ ...state, placed }, turnOf(state))[line]!.length < state.room[line]!
  return hasRoom ? { ...state, placed: { ...placed, [card]: line } } : undefined
}

/**
 * Puts the first boxed card into the first line with room and repeats until only the card to throw
 * away is left, or none in the first lap.
 */
function fill(state: State): State {
  const left = inBox(state)
  return left.length > keepOf(state)
    ? fill(state.room.flatMap((_, line) => put(state, left[0]!, line) ?? [])[0]!)
    : state
}

/**
 * Equal hands are both among the winners, so a tie beats nothing.
 */
function beats(one: Hand, other: Hand): boolean {
  const hands = [solve(one), solve(other)]
  return !solver.Hand.winners(hands).includes(hands[1]!)
}

function isFoul({ hasLowMiddle }: Rules, lines: readonly Hand[]): boolean {
  // After the slice, `above` is the index of the line before, so each line is held against its
  // stronger neighbour; equal lines are allowed.
  if (!hasLowMiddle) return lines.slice(1).some((line, above) => beats(line, lines[above]!))
  const [back = [], middle = [], front = []] = lines
  return beats(front, back) || solve(middle).name !== 'High Card' || middle.some(card => heightOf(card) > 10)
}

/** The lines that one hand wins from another. */
function linesWon(rules: Rules, own: readonly Hand[], other: readonly Hand[]): number {
  // Own foul is tested first: when both are foul, neither wins a line.
  if (isFoul(rules, own)) return 0
  if (isFoul(rules, other)) return own.length
  const wins = (line: Hand, at: number) =>
    rules.hasLowMiddle && at === 1 ? beats(other[at]!, line) : beats(line, other[at]!)
  return own.filter(wins).length
}

const referee = (rules: Rules): Referee<State> => ({
  start(seats, random) {
    const { hands } = deal(random, 13, seats, rules.first + 3 * drawsOf(rules))
    return { state: { ...rules, round: 0, hands, lines: hands.map(() => rules.room.map(() => [])), placed: {} } }
  },
  // "done" needs exactly the right number of cards left in the box. Both moves end in `apply`,
  // where `fill` has nothing to do after "done".
  legal: (state, seat) =>
    seat !== turnOf(state) ? [] : inBox(state).length === keepOf(state) ? ['done', 'auto'] : ['auto'],
  apply(before) {
    const state = fill(before)
    return {
      state: {
        ...state,
        round: state.round + 1,
        lines: state.hands.map((_, seat) => linesOf(state, seat)),
        placed: {},
      },
    }
  },
  aside(state, seat, move) {
    if (seat !== turnOf(state)) return undefined
    if (move === 'drop *') return { state: { ...state, placed: {} } }
    const [, card = '', line] =
      new RegExp(`^(..):(?:${seat}_([0-${rules.room.length - 1}])|movebox_${seat})$`).exec(move) ?? []
    const after = dealtOf(state).includes(card) ? put(state, card, line ? Number(line) : undefined) : undefined
    return after && { state: after }
  },
  records(state, seat) {
    const text = (lines: readonly Hand[]) => lines.map(line => line.join('')).join(';')
    const turn = turnOf(state)
    if (seat !== undefined) {
      const on = { hand: seat, cards: dealtOf(state).join(), keep: keepOf(state) }
      return { [`chiohand_${seat}`]: text(linesOf(state, seat)), move: seat === turn ? { on } : '' }
    }
    // Others see confirmed lines only. The cards in play are named in the first lap; later just
    // their number is given, as one will be thrown away unseen.
    return {
      ...Object.fromEntries(state.lines.map((lines, at) => [`chiohand_${at}`, text(lines)])),
      chiomove: turn < 0 ? '' : `${turn},${dealtOf(state).length};${keepOf(state) ? '' : dealtOf(state)}`,
      chiomarkers: turn < 0 ? state.lines.map(lines => (isFoul(rules, lines) ? 'x' : '')).join() : '',
    }
  },
  outcome({ lines }) {
    const scores = lines.map(own => sum(lines.map(other => linesWon(rules, own, other) - linesWon(rules, other, own))))
    const leaders = [...scores.keys()].filter(seat => scores[seat] === Math.max(...scores))
    // A shared lead has no winner.
    return { winners: leaders.length === 1 ? leaders : [] }
  },
})

/**
 * `isHidden` compares by identity, so this very object has to be passed on; a copy with equal
 * values would count as hidden.
 */
const PINEAPPLE = { room: [5, 5, 3], first: 5 }

function table(name: string, id: string, rules: Rules, seats = 2): HostedGame {
  return {
    name,
    code: 'H',
    seats,
    isHidden: rules !== PINEAPPLE,
    record: { id: `CHIO_${id}`, type: 'chio', chainid: `chio-${id.toLowerCase()}` },
    moveTime: 90,
    referee: referee(rules),
    // One pack is not enough for three with four lines each.
    withSettings: ({ mp }) => table(name, id, rules, mp === '3' && rules.room.length === 3 ? 3 : 2),
  }
}

export const OPEN_FACE_GAMES = [
  table('openface', 'PINE', PINEAPPLE),
  table('openfacelow', 'PINE7', { ...PINEAPPLE, hasLowMiddle: true }),
  table('openfacebig', '4PINE', { room: [5, 5, 5, 3], first: 6 }),
]
