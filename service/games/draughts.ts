import { arranged, type Color, colorOf, moveList, otherColor, seatOfColor, shifted, withFigure } from './board'
import type { HostedGame, Referee } from './referee'

interface State {
  position: string
  turn: Color
  whiteSeat: number
  /** In the middle of a capture: the figure that goes on, and those that it has jumped, which stand until it is done. */
  jumping?: { cell: number; taken: readonly number[] }
  /** Moves of kings alone, without a capture. */
  idle: number
  path: readonly number[]
}

interface Move {
  from: number
  to: number
  over?: number
}

export const DRAUGHTS_START = 'S.S.S.S..S.S.S.SS.S.S.S..................s.s.s.ss.s.s.s..s.s.s.s'
const WIDTH = 8
const DIAGONALS = [
  [1, 1],
  [-1, 1],
  [1, -1],
  [-1, -1],
] as const
const IDLE_DRAW = 30

const isKing = (figure: string | undefined) => figure?.toLowerCase() === 'd'
const textOf = ({ from, to }: Move) => `${from}-${to}`

function ray(from: number, columns: number, rows: number): number[] {
  const next = shifted(from, columns, rows, WIDTH)
  return next === undefined ? [] : [next, ...ray(next, columns, rows)]
}

/** The empty cells at the start of a ray that the figure can reach. */
function reach(position: string, figure: string | undefined, cells: readonly number[]): number[] {
  const blocked = cells.findIndex(cell => position[cell] !== '.')
  return cells.slice(0, blocked < 0 ? undefined : blocked).slice(0, isKing(figure) ? undefined : 1)
}

/** A man that reaches the last row is a king at once, also in the middle of a capture. */
function moved(position: string, { from, to }: Move): string {
  const figure = position[from]!
  const crowned = figure === 'S' && to >= 56 ? 'D' : figure === 's' && to < 8 ? 'd' : figure
  return withFigure(withFigure(position, from, '.'), to, crowned)
}

function jumps(position: string, from: number, taken: readonly number[]): Move[] {
  const figure = position[from]
  return DIAGONALS.flatMap(([columns, rows]) => {
    const cells = ray(from, columns, rows)
    const at = isKing(figure) ? reach(position, figure, cells).length : 0
    const over = cells[at]
    if (over === undefined || taken.includes(over) || colorOf(position[over]) !== otherColor(colorOf(figure)!))
      return []
    const moves = reach(position, figure, cells.slice(at + 1)).map(to => ({ from, to, over }))
    // A king must land where it can capture on, if there is such a cell.
    const onward =
      moves.length > 1 ? moves.filter(move => jumps(moved(position, move), move.to, [...taken, over]).length > 0) : []
    return onward.length > 0 ? onward : moves
  })
}

function movesOf({ position, turn, jumping, idle }: State): Move[] {
  if (jumping) return jumps(position, jumping.cell, jumping.taken)
  if (idle >= IDLE_DRAW) return []
  const own = [...position].flatMap((figure, cell) => (colorOf(figure) === turn ? [cell] : []))
  const captures = own.flatMap(cell => jumps(position, cell, []))
  if (captures.length > 0) return captures
  return own.flatMap(from =>
    DIAGONALS.filter(([, rows]) => isKing(position[from]) || rows > 0 === (turn === 'w'))
      .flatMap(([columns, rows]) => reach(position, position[from], ray(from, columns, rows)))
      .map(to => ({ from, to })),
  )
}

const movesFor = (state: State, seat: number) =>
  seatOfColor(state.turn, state.whiteSeat) === seat ? movesOf(state) : []

/** Russian draughts. A capture of several men is made jump by jump. */
const referee: Referee<State> = {
  start: (_seats, _random, { round, setup = DRAUGHTS_START }) => ({
    state: { position: setup, turn: 'w', whiteSeat: round % 2, idle: 0, path: [] },
  }),
  legal: (state, seat) => movesFor(state, seat).map(textOf),
  apply({ jumping, ...state }, seat, text) {
    const move = movesFor({ ...state, ...(jumping && { jumping }) }, seat).find(move => textOf(move) === text)!
    const position = moved(state.position, move)
    const taken = move.over === undefined ? [] : [...(jumping?.taken ?? []), move.over]
    const path = [...(jumping ? state.path : [move.from]), move.to]
    const told = position[move.to] === state.position[move.from] ? text : `${text}-${position[move.to]}`
    if (taken.length > 0 && jumps(position, move.to, taken).length > 0) {
      return { state: { ...state, position, path, jumping: { cell: move.to, taken } }, events: [['figmove', told]] }
    }
    const idle = taken.length === 0 && isKing(state.position[move.from]) ? state.idle + 1 : 0
    const left = taken.reduce((rest, cell) => withFigure(rest, cell, '.'), position)
    return {
      state: { ...state, position: left, path, idle, turn: otherColor(state.turn) },
      events: [['figmove', [told, ...taken.map(cell => `${cell}-`)].join(';')]],
    }
  },
  records(state, seat) {
    if (seat === undefined)
      return { whiteside: state.whiteSeat, position: state.position, markers: state.path.join(',') }
    const moves = moveList(movesFor(state, seat))
    return { move: moves && { on: { moves, color: state.turn } } }
  },
  outcome: ({ idle, turn, whiteSeat }) =>
    idle >= IDLE_DRAW
      ? { winners: [] }
      : { winners: [seatOfColor(otherColor(turn), whiteSeat)], reason: '{Game_nomoves}' },
  preview: (position = DRAUGHTS_START) => ({ whiteside: 0, position }),
  arrange: (position = DRAUGHTS_START, change) => arranged(position, change, 'sd'),
}

export const draughts: HostedGame = {
  name: 'draughts',
  code: 'XD',
  record: { id: 'DRAUGHTS', chainid: 'draughts-russian', board: 's8' },
  referee,
  time: { total: 600, addon: 5 },
  resignBy: 'resign',
  hasDraws: true,
  standing: { conventions: '{_draughts}; 10 + 5' },
}
