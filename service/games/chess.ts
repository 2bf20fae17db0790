/*
 * Runs chess with chess.js as the source of the rules, on cells numbered 0 to 63 from a1, row by
 * row upwards. The state keeps a FEN rather than a `Chess` object, and after each move it is built
 * anew from the FEN that the move leads to. The list of moves made there drives the rest: offers,
 * checks and the robot all read it, and it is empty once the game is drawn or mated. `outcome`
 * then tells a mate from a draw. Moves travel as text and are matched against that list, so a text
 * counts only for the state it was made from.
 */
import { Chess, type Move, validateFen } from 'chess.js'
import { pick } from '../world/random'
import { arranged, moveList, otherColor, seatOfColor } from './board'
import type { HostedGame, Referee } from './referee'

interface State {
  fen: string
  whiteSeat: number
  moves: readonly Move[]
  /** Positions since the last capture or move of a pawn. */
  seen: readonly string[]
  markers?: string
  isCheck: boolean
}

const START = `RNBQKBNR${'P'.repeat(8)}${'.'.repeat(32)}${'p'.repeat(8)}rnbqkbnr`
const WORTH: Record<string, number> = { p: 1, n: 3, b: 3, r: 5, q: 9, k: 0 }
/** Each right to castle, with the cells of its king and rook. */
const CASTLINGS = [
  ['K', 4, 7],
  ['Q', 4, 0],
  ['k', 60, 63],
  ['q', 60, 56],
] as const

/**
 * `e2` is 4 + 1 * 8 = 12 and `e4` is 28.
 */
const cellOf = (square: string) => square.charCodeAt(0) - 97 + (Number(square[1]) - 1) * 8
const turnOf = (state: State) => (state.fen.includes(' w ') ? 'w' : 'b')
/**
 * The promotions of a pawn share both cells, so the figure must be in the text, as in `52-60!q`,
 * for `moveOf` to tell them apart.
 */
const textOf = ({ from, to, promotion }: Move) => `${cellOf(from)}-${cellOf(to)}${promotion ? `!${promotion}` : ''}`
/** The chooser of a promotion writes a colon for the dash. */
const moveOf = (state: State, text: string) => state.moves.find(move => textOf(move) === text.replace(':', '-'))
const isTurnOf = (state: State, seat: number) => seatOfColor(turnOf(state), state.whiteSeat) === seat

/**
 * FEN begins with row 8 and a position with row 1, so the rows are reversed, but not the cells
 * within them.
 */
const positionOf = (fen: string) =>
  fen
    .split(' ')[0]!
    .replace(/\d/g, count => '.'.repeat(Number(count)))
    .split('/')
    .reverse()
    .join('')

/** A position that cannot be played gives the usual one. */
function fenOf(position: string): string {
  // The slashes go in before the gaps are counted, so that a run of dots cannot reach across two
  // rows.
  const rows = position
    .match(/.{8}/g)!
    .reverse()
    .join('/')
    .replace(/\.+/g, gap => String(gap.length))
  // A bare position says nothing of castling, so a right is granted where king and rook both stand
  // as in `START`. With cell 7 empty the rights are `Qkq`.
  const rights = CASTLINGS.filter(([, ...cells]) => cells.every(cell => position[cell] === START[cell]))
  const fen = `${rows} w ${rights.map(([right]) => right).join('') || '-'} - 0 1`
  // White moves first, so Black must not stand in check already: the same rows are read with Black
  // to move. `validateFen` comes first because `Chess` throws on a bad FEN. `START` itself passes,
  // which ends the recursion.
  return validateFen(fen).ok && !new Chess(`${rows} b - - 0 1`).inCheck() ? fen : fenOf(START)
}

function stateOf(fen: string, whiteSeat: number, before: readonly string[]): State {
  const game = new Chess(fen)
  // Placement, side to move, castling and en passant make a position the same; the two counters
  // after them would make each one differ.
  const key = fen.split(' ').slice(0, 4).join(' ')
  // A zero in the fifth field means a capture or a pawn's move, after which no earlier position
  // can return.
  const seen = [...(fen.split(' ')[4] === '0' ? [] : before), key]
  // A game loaded from a FEN has no history, so chess.js cannot see a repetition here. `seen`
  // already includes the present position, so 3 is its third time.
  const isDrawn = game.isDraw() || seen.filter(other => other === key).length >= 3
  return { fen, whiteSeat, seen, moves: isDrawn ? [] : game.moves({ verbose: true }), isCheck: game.inCheck() }
}

/** `12-28`; castling `4-6;7-5`, en passant `36-43;35-`, promotion `52-60-Q`. */
function figmove(move: Move): string {
  const [from, to] = [cellOf(move.from), cellOf(move.to)]
  if (move.isKingsideCastle()) return `${from}-${to};${to + 1}-${to - 1}`
  if (move.isQueensideCastle()) return `${from}-${to};${to - 2}-${to + 1}`
  // The captured pawn stands in the column of the target and the row of the start: from 36 to 43
  // it is 35 that is cleared.
  if (move.isEnPassant()) return `${from}-${to};${cellOf(move.to[0]! + move.from[1])}-`
  const promoted = move.color === 'w' ? move.promotion?.toUpperCase() : move.promotion
  return `${from}-${to}${promoted ? `-${promoted}` : ''}`
}

const referee: Referee<State> = {
  start: (_seats, _random, { round, setup = START }) => ({ state: stateOf(fenOf(setup), round % 2, []) }),
  legal: (state, seat) => (isTurnOf(state, seat) ? state.moves.map(textOf) : []),
  allows: (state, seat, text) => isTurnOf(state, seat) && !!moveOf(state, text),
  apply(state, _seat, text) {
    const move = moveOf(state, text)!
    const next = {
      ...stateOf(move.after, state.whiteSeat, state.seen),
      markers: `${cellOf(move.from)},${cellOf(move.to)}`,
    }
    return { state: next, events: [['figmove', figmove(move)]] }
  },
  records(state, seat) {
    const color = turnOf(state)
    if (seat === undefined) {
      return {
        whiteside: state.whiteSeat,
        position: positionOf(state.fen),
        markers: state.markers,
        check: state.isCheck ? color : '',
      }
    }
    const moves = moveList(state.moves.map(({ from, to }) => ({ from: cellOf(from), to: cellOf(to) })))
    return { move: isTurnOf(state, seat) && moves ? { on: { cells: null, denycells: [], moves, color } } : '' }
  },
  outcome(state) {
    const game = new Chess(state.fen)
    // The side to move is the one that is mated, so the other colour wins.
    if (game.isCheckmate())
      return { winners: [seatOfColor(otherColor(turnOf(state)), state.whiteSeat)], reason: '{Game_checkmate}' }
    return { winners: [], ...(game.isStalemate() && { reason: '{Game_stalemate}' }) }
  },
  /** Mates when it can, takes what is worth taking, and does not put a figure where it is taken for nothing. */
  robot(state, _seat, random) {
    const game = new Chess(state.fen)
    // `k` is worth 0 and so stands in for no capture and no promotion. A pawn that takes a guarded
    // queen gets 9 - 1 = 8, a queen that takes a guarded pawn 1 - 9 = -8. Plain king moves lose
    // half a point, so that they yield to other moves of equal worth.
    const worth = (move: Move) =>
      (move.san.endsWith('#') ? 100 : 0) +
      (WORTH[move.captured ?? 'k']! + WORTH[move.promotion ?? 'k']!) -
      (game.isAttacked(move.to, otherColor(move.color)) ? WORTH[move.piece]! : 0) -
      (move.piece === 'k' && !move.san.startsWith('O') ? 0.5 : 0)
    const worths = state.moves.map(worth)
    const best = Math.max(...worths)
    return textOf(
      pick(
        random,
        state.moves.filter((_, at) => worths[at] === best),
      ),
    )
  },
  preview: (position = START) => ({ whiteside: 0, position }),
  arrange: (position = START, change) => arranged(position, change, 'pnbrqk'),
}

export const chess: HostedGame = {
  name: 'chess',
  code: 'XC',
  record: { id: 'CHESS', chainid: 'chess-rapid', board: 's8' },
  referee,
  time: { total: 600, addon: 5 },
  resignBy: 'resign',
  hasDraws: true,
  standing: { conventions: '{Chess}; 10 + 5' },
}
