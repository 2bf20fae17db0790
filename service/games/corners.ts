/*
 * Plays corners on a square board, with or without diagonal ways, for a start position that
 * `ugolkiPreview` supplies. One closure per start position holds the width and the ways, while the
 * state holds just the board, the first seat and a count of moves. Whose turn it is and whether
 * the game is over both follow from that count. The distance to the far corner serves twice:
 * summed, it decides who has won, and move by move it guides the robot.
 */
import { ugolkiPreview } from '../../src/lobby/play/previews'
import { pick } from '../world/random'
import { type Color, colorOf, moveList, otherColor, seatOfColor, shifted, withFigure } from './board'
import { type HostedGame, nameOf, type Referee } from './referee'

interface State {
  position: string
  whiteSeat: number
  played: number
  markers?: string
}

/** Somebody who never leaves home would block the game for ever: after so many moves the shorter way left wins. */
const LAST_MOVE = 160
const COLORS: readonly Color[] = ['w', 'b']

/**
 * An even count is White's turn. `apply` must therefore add exactly one for each move.
 */
const turnOf = ({ played }: State) => COLORS[played % 2]!
const cellsOf = (position: string, color: Color) =>
  [...position].flatMap((figure, cell) => (colorOf(figure) === color ? [cell] : []))

/** Corners: the men step or jump, over any others, into the opposite camp. */
function refereeOf(start: string, isDiagonal: boolean): Referee<State> {
  const width = Math.sqrt(start.length)
  const ways = [-1, 0, 1]
    .flatMap(columns => [-1, 0, 1].map(rows => [columns, rows] as const))
    .filter(([columns, rows]) => (columns || rows) && (isDiagonal || !(columns && rows)))

  // A `Set` also visits what is added during the loop, so each landing is searched for further
  // jumps and a circle ends by itself. Jumps shift a man by even numbers and steps by an odd one,
  // so the two lists share no cell, and the cell jumped over cannot be the man's own start.
  function targets(position: string, from: number): number[] {
    const free = (cell: number | undefined) => (cell !== undefined && position[cell] === '.' ? [cell] : [])
    const jumped = new Set([from])
    for (const cell of jumped)
      for (const [columns, rows] of ways)
        for (const to of free(shifted(cell, 2 * columns, 2 * rows, width)))
          if (position[(cell + to) / 2] !== '.') jumped.add(to)
    // The first of `jumped` is the start itself, which is no move.
    return [...ways.flatMap(way => free(shifted(from, ...way, width))), ...[...jumped].slice(1)]
  }

  const isHome = (position: string, color: Color) =>
    cellsOf(start, otherColor(color)).every(cell => colorOf(position[cell]) === color)
  /** Squared, so that those who lag behind count most. */
  const distance = (cell: number, color: Color) => {
    // White heads for the last cell and Black for cell 0. On a width of 8, White at cell 0 has 49
    // + 49 = 98 to go, and at cell 63 nothing.
    const mirrored = color === 'w' ? start.length - 1 - cell : cell
    return (mirrored % width) ** 2 + Math.floor(mirrored / width) ** 2
  }
  // A full camp still has a sum above zero, as one man at most stands in the corner. It is set to
  // 0 so that two sides at home come out level.
  const wayLeft = (position: string, color: Color) =>
    isHome(position, color) ? 0 : cellsOf(position, color).reduce((sum, cell) => sum + distance(cell, color), 0)

  function movesOf(state: State, seat: number) {
    const { position, played, whiteSeat } = state
    // Black answers White's last move, and may still draw level.
    const isOver = played % 2 === 0 && (played >= LAST_MOVE || COLORS.some(color => isHome(position, color)))
    // With no moves for either seat the game stands still, and `outcome` can be read.
    if (isOver || seatOfColor(turnOf(state), whiteSeat) !== seat) return []
    return cellsOf(position, turnOf(state)).flatMap(from => targets(position, from).map(to => ({ from, to })))
  }

  return {
    start: (_seats, _random, { round }) => ({ state: { position: start, whiteSeat: round % 2, played: 0 } }),
    legal: (state, seat) => movesOf(state, seat).map(({ from, to }) => `${from}-${to}`),
    apply(state, _seat, move) {
      // A move is `from-to` even after several jumps: the cells between are not told.
      const [from = 0, to = 0] = move.split('-').map(Number)
      const position = withFigure(withFigure(state.position, from, '.'), to, state.position[from]!)
      return {
        state: { ...state, position, played: state.played + 1, markers: `${from},${to}` },
        events: [['figmove', move]],
      }
    },
    records(state, seat) {
      if (seat === undefined) return { whiteside: state.whiteSeat, position: state.position, markers: state.markers }
      const moves = moveList(movesOf(state, seat))
      return { move: moves && { on: { moves, color: turnOf(state) } } }
    },
    // Less way left wins, so equal ways give no winner. The limit is named as the reason just when
    // neither side is home.
    outcome: ({ position, whiteSeat }) => ({
      winners: COLORS.filter(color => wayLeft(position, color) < wayLeft(position, otherColor(color))).map(color =>
        seatOfColor(color, whiteSeat),
      ),
      ...(!COLORS.some(color => isHome(position, color)) && { reason: '{Game_movelimit}' }),
    }),
    robot(state, seat, random) {
      const moves = movesOf(state, seat)
      // Through the squares, a step from 7 to 6 gains 13 and one from 1 to 0 gains 1, so the robot
      // brings up its rear first.
      const gains = moves.map(({ from, to }) => distance(from, turnOf(state)) - distance(to, turnOf(state)))
      const { from, to } = pick(
        random,
        moves.filter((_, at) => gains[at] === Math.max(...gains)),
      )
      return `${from}-${to}`
    },
    preview: () => ({ whiteside: 0, position: start }),
  }
}

function gameOf(id: string, standing = '3x4'): HostedGame {
  const { board, position } = ugolkiPreview({ board: id.includes('10') ? '10' : '8', standing, standing10: standing })
  return {
    name: id.toLowerCase().replace('ugolki', 'corners'),
    code: 'XO',
    record: { id, type: 'ugolki', chainid: 'ugolki-base', board },
    referee: refereeOf(position, id.endsWith('_DIAG')),
    isHidden: true,
    time: { total: 600, addon: 5 },
    resignBy: 'resign',
    standing: { conventions: `${nameOf(id)}; 10 + 5` },
    // The id fixes board and ways, so a setting changes the camp alone; without one the default
    // `3x4` applies.
    withSettings: settings => gameOf(id, settings.standing),
  }
}

/**
 * The arrow keeps the index that `map` passes from being taken for `standing`.
 */
export const CORNER_GAMES = ['UGOLKI', 'UGOLKI_DIAG', 'UGOLKI10', 'UGOLKI10_DIAG'].map(id => gameOf(id))
