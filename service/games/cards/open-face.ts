import solver from 'pokersolver'
import type { HostedGame, Referee } from '../referee'
import { solve } from './holdem-deal'
import { deal, type Hand, without } from './pack'

/** One deal for two: five cards, then four times three of which one is thrown away. Lines won count; bonuses only show. */
interface State {
  /** Moves made. */
  round: number
  hands: readonly Hand[]
  /** By seat and line. */
  lines: readonly (readonly Hand[])[]
  /** The line of each card that the seat on turn has placed and not yet confirmed. */
  placed: Readonly<Record<string, number>>
}

const ROOM = [5, 5, 3]
const ROUNDS = 10

const turnOf = ({ round }: State) => (round < ROUNDS ? round % 2 : -1)
const keepOf = ({ round }: State) => Number(round > 1)

function dealtOf(state: State): Hand {
  const end = 5 + 3 * Math.floor(state.round / 2)
  return state.hands[turnOf(state)]?.slice(keepOf(state) ? end - 3 : 0, end) ?? []
}

const inBox = (state: State) => without(dealtOf(state), Object.keys(state.placed))

const linesOf = (state: State, seat: number): Hand[] =>
  state.lines[seat]!.map((line, index) => [
    ...line,
    ...(seat === turnOf(state) ? dealtOf(state).filter(card => state.placed[card] === index) : []),
  ])

function put(state: State, card: string, line: number | undefined): State | undefined {
  const { [card]: _, ...placed } = state.placed
  if (line === undefined) return { ...state, placed }
  const hasRoom = linesOf({ ...state, placed }, turnOf(state))[line]!.length < ROOM[line]!
  return hasRoom ? { ...state, placed: { ...placed, [card]: line } } : undefined
}

function fill(state: State): State {
  const left = inBox(state)
  return left.length > keepOf(state) ? fill(ROOM.flatMap((_, line) => put(state, left[0]!, line) ?? [])[0]!) : state
}

function beats(one: Hand, other: Hand): boolean {
  const hands = [solve(one), solve(other)]
  return !solver.Hand.winners(hands).includes(hands[1]!)
}

const isFoul = (lines: readonly Hand[]) => beats(lines[1]!, lines[0]!) || beats(lines[2]!, lines[1]!)

const referee: Referee<State> = {
  start: (_, random) => ({
    state: { round: 0, hands: deal(random, 13, 2, 17).hands, lines: [0, 1].map(() => ROOM.map(() => [])), placed: {} },
  }),
  legal: (state, seat) =>
    seat !== turnOf(state) ? [] : inBox(state).length === keepOf(state) ? ['done', 'auto'] : ['auto'],
  apply(before) {
    const state = fill(before)
    return { state: { ...state, round: state.round + 1, lines: [0, 1].map(seat => linesOf(state, seat)), placed: {} } }
  },
  aside(state, seat, move) {
    if (seat !== turnOf(state)) return undefined
    if (move === 'drop *') return { state: { ...state, placed: {} } }
    const [, card = '', line] = new RegExp(`^(..):(?:${seat}_([012])|movebox_${seat})$`).exec(move) ?? []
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
    return {
      chiohand_0: text(state.lines[0]!),
      chiohand_1: text(state.lines[1]!),
      chiomove: turn < 0 ? '' : `${turn},${dealtOf(state).length};${keepOf(state) ? '' : dealtOf(state)}`,
      chiomarkers: turn < 0 ? state.lines.map(lines => (isFoul(lines) ? 'x' : '')).join() : '',
    }
  },
  outcome({ lines }) {
    const [first, second] = lines.map((own, seat) =>
      isFoul(own) ? -1 : own.filter((line, at) => beats(line, lines[1 - seat]![at]!)).length,
    )
    return { winners: first === second ? [] : [Number(second! > first!)] }
  },
}

export const openFace: HostedGame = {
  name: 'openface',
  code: 'H',
  seats: 2,
  record: { id: 'CHIO_PINE', type: 'chio', chainid: 'chio-pine' },
  moveTime: 90,
  referee,
}
