/*
 * Runs draughts on a square board of any width, with switches for the international and the
 * giveaway rules. Capital letters are White's, `s` is a man and `d` a king, and cells count from
 * White's side. `movesOf` is the one source of moves: offers and `apply` both go through it, so
 * the duty to capture holds in both. A capture of several men takes several calls of `apply`, with
 * `jumping` in the state and the turn unchanged until the last jump. An empty list of moves means
 * the end, which `outcome` reads as a draw or a win.
 */
import { DRAUGHTS_10 } from '../../src/lobby/play/previews'
import { arranged, type Color, colorOf, moveList, otherColor, seatOfColor, shifted, withFigure } from './board'
import { type HostedGame, nameOf, type Referee } from './referee'

interface Rules {
  /** The longest capture is a duty, and a man that only passes the last row stays a man. */
  isInternational?: boolean
  /** Who is left without a move has won. */
  isGiveaway?: boolean
}

interface State extends Rules {
  position: string
  turn: Color
  whiteSeat: number
  /** In the middle of a capture: the figure that goes on, and those that it has jumped, which stand until it is done. */
  jumping?: { cell: number; taken: readonly number[] }
  /** Moves of kings alone, without a capture. */
  idle: number
  /**
   * The cells of the latest move from its start through each landing, shown as markers.
   */
  path: readonly number[]
}

interface Move {
  from: number
  to: number
  /**
   * The cell of the jumped figure; undefined marks a move without capture.
   */
  over?: number
}

export const DRAUGHTS_START = 'S.S.S.S..S.S.S.SS.S.S.S..................s.s.s.ss.s.s.s..s.s.s.s'
const DIAGONALS = [
  [1, 1],
  [-1, 1],
  [1, -1],
  [-1, -1],
] as const
/**
 * Counted per turn of either side, so 15 each.
 */
const IDLE_DRAW = 30

const isKing = (figure: string | undefined) => figure?.toLowerCase() === 'd'
const textOf = ({ from, to }: Move) => `${from}-${to}`

/**
 * Nearest cell first, up to the edge. `reach` and `jumps` rely on this order to find what stands
 * in the way.
 */
function ray(position: string, from: number, columns: number, rows: number): number[] {
  const next = shifted(from, columns, rows, Math.sqrt(position.length))
  return next === undefined ? [] : [next, ...ray(position, next, columns, rows)]
}

/** The empty cells at the start of a ray that the figure can reach. */
function reach(position: string, figure: string | undefined, cells: readonly number[]): number[] {
  const blocked = cells.findIndex(cell => position[cell] !== '.')
  // With nothing in the way the index is -1, which as an end of `slice` would drop the last cell,
  // so undefined takes its place.
  return cells.slice(0, blocked < 0 ? undefined : blocked).slice(0, isKing(figure) ? undefined : 1)
}

const carried = (position: string, { from, to }: Move) =>
  withFigure(withFigure(position, from, '.'), to, position[from]!)

/** A man that reaches the last row is a king. */
function moved(position: string, move: Move): string {
  // On a width of 8, White's men are crowned from cell 56 on and Black's below cell 8.
  const [figure, width] = [position[move.from], Math.sqrt(position.length)]
  const king = figure === 'S' && move.to >= position.length - width ? 'D' : figure === 's' && move.to < width && 'd'
  return king ? withFigure(carried(position, move), move.to, king) : carried(position, move)
}

function jumps(position: string, from: number, taken: readonly number[]): Move[] {
  const figure = position[from]
  return DIAGONALS.flatMap(([columns, rows]) => {
    const cells = ray(position, from, columns, rows)
    // A king may run up to its victim, a man must stand next to it, hence 0.
    const at = isKing(figure) ? reach(position, figure, cells).length : 0
    const over = cells[at]
    // Jumped figures still stand on the board, so one of them ends the ray: it can be neither
    // taken twice nor passed.
    if (over === undefined || taken.includes(over) || colorOf(position[over]) !== otherColor(colorOf(figure)!))
      return []
    const moves = reach(position, figure, cells.slice(at + 1)).map(to => ({ from, to, over }))
    // A king must land where it can capture on, if there is such a cell.
    const onward =
      moves.length > 1 ? moves.filter(move => jumps(moved(position, move), move.to, [...taken, over]).length > 0) : []
    return onward.length > 0 ? onward : moves
  })
}

/** How many men a capture that begins with this jump can take. */
function mostTaken(position: string, move: Move, taken: readonly number[]): number {
  // `carried`, not `moved`: under the rules that ask for this count a man stays a man during the
  // capture.
  const [after, more] = [carried(position, move), [...taken, move.over!]]
  return 1 + Math.max(0, ...jumps(after, move.to, more).map(next => mostTaken(after, next, more)))
}

function dueCaptures({ position, jumping, isInternational }: State, captures: Move[]): Move[] {
  if (!isInternational) return captures
  // What was taken earlier in the same capture is handed on, as those figures still block the way.
  const hauls = captures.map(move => mostTaken(position, move, jumping?.taken ?? []))
  return captures.filter((_, at) => hauls[at] === Math.max(...hauls))
}

function movesOf(state: State): Move[] {
  const { position, turn, jumping, idle } = state
  // In the middle of a capture no other figure may move, so the rest of the board is not looked
  // at.
  if (jumping) return dueCaptures(state, jumps(position, jumping.cell, jumping.taken))
  if (idle >= IDLE_DRAW) return []
  const own = [...position].flatMap((figure, cell) => (colorOf(figure) === turn ? [cell] : []))
  // All four directions are tried, so men capture backwards too, though below they step just
  // forwards.
  const captures = own.flatMap(cell => jumps(position, cell, []))
  if (captures.length > 0) return dueCaptures(state, captures)
  return own.flatMap(from =>
    DIAGONALS.filter(([, rows]) => isKing(position[from]) || rows > 0 === (turn === 'w'))
      .flatMap(([columns, rows]) => reach(position, position[from], ray(position, from, columns, rows)))
      .map(to => ({ from, to })),
  )
}

const movesFor = (state: State, seat: number) =>
  seatOfColor(state.turn, state.whiteSeat) === seat ? movesOf(state) : []

/** Russian draughts, unless the rules differ. A capture of several men is made jump by jump. */
const refereeOf = (start: string, rules: Rules): Referee<State> => ({
  // The rules are copied into the state because `dueCaptures` reads them there.
  start: (_seats, _random, { round, setup = start }) => ({
    state: { ...rules, position: setup, turn: 'w', whiteSeat: round % 2, idle: 0, path: [] },
  }),
  legal: (state, seat) => movesFor(state, seat).map(textOf),
  // `jumping` is taken out of the state here, so the states returned below lack it unless the
  // capture goes on.
  apply({ jumping, ...state }, seat, text) {
    const move = movesFor({ ...state, ...(jumping && { jumping }) }, seat).find(move => textOf(move) === text)!
    const taken = move.over === undefined ? [] : [...(jumping?.taken ?? []), move.over]
    // By the usual rules a man that jumps onto the last row goes on at once as a king; by the
    // international ones it goes on as a man.
    const passing = (rules.isInternational ? carried : moved)(state.position, move)
    const goesOn = taken.length > 0 && jumps(passing, move.to, taken).length > 0
    // A capture that stops on the last row crowns the man under both rules.
    const position = goesOn ? passing : moved(state.position, move)
    const path = [...(jumping ? state.path : [move.from]), move.to]
    // A new king is told by its letter, as `50-59-D`.
    const told = position[move.to] === state.position[move.from] ? text : `${text}-${position[move.to]}`
    if (goesOn) {
      return { state: { ...state, position, path, jumping: { cell: move.to, taken } }, events: [['figmove', told]] }
    }
    // A capture or a man's move cannot be undone, so the count starts again.
    const idle = taken.length === 0 && isKing(state.position[move.from]) ? state.idle + 1 : 0
    // Only now do the jumped men leave the board. A jump from 18 to 36 over 27 is told as
    // `18-36;27-`.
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
  // Without the draw by idle kings, the side to move is the one that is stuck or has no men left;
  // it loses, or wins at giveaway.
  outcome: ({ idle, turn, whiteSeat }) =>
    idle >= IDLE_DRAW
      ? { winners: [] }
      : { winners: [seatOfColor(rules.isGiveaway ? turn : otherColor(turn), whiteSeat)], reason: '{Game_nomoves}' },
  preview: (position = start) => ({ whiteside: 0, position }),
  arrange: (position = start, change) => arranged(position, change, 'sd'),
})

/**
 * The width for the record comes from the start position, so a larger board needs no further
 * setting.
 */
const gameOf = (name: string, id: string, chain: string, rules: Rules, start = DRAUGHTS_START): HostedGame => ({
  name,
  code: 'XD',
  record: { id, chainid: `draughts-${chain}`, board: `s${Math.sqrt(start.length)}` },
  referee: refereeOf(start, rules),
  time: { total: 600, addon: 5 },
  resignBy: 'resign',
  hasDraws: true,
  standing: { conventions: `${nameOf(id)}; 10 + 5` },
})

export const draughts = gameOf('draughts', 'DRAUGHTS', 'russian', {})

export const OTHER_DRAUGHTS = [
  gameOf('brazilian', 'BRASIL', 'brasil', { isInternational: true }),
  gameOf('international', 'CH100', '100', { isInternational: true }, DRAUGHTS_10),
  gameOf('poddavki', 'PODDAVKI', 'giveaway', { isGiveaway: true }),
].map(game => ({ ...game, isHidden: true }))
