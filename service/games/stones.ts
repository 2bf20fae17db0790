/*
 * Runs go, renju and reversi with one referee, which is handed what differs between them as a set
 * of rules. The board is a string with one character per cell, row by row, and a dot for an empty
 * cell; a move is a cell number as text, or `pass`. The rules' `place` gives the whole new
 * position or refuses, and serves both to list the legal cells and to play one, so `apply` counts
 * on a move that `legal` has offered. A state is not altered: each move builds a new one, from
 * which records, points and the robot's choice are worked out afresh.
 */
import type { GameCode } from '../world/games'
import { pick } from '../world/random'
import { arranged, type Color, colorOf, otherColor, seatOfColor, shifted, withFigure } from './board'
import { type HostedGame, nameOf, type Records, type Referee } from './referee'

interface State {
  position: string
  /**
   * The position before the latest move, a pass included; empty at the start, which equals no
   * board.
   */
  before: string
  turn: Color
  whiteSeat: number
  /**
   * Passes in a row: a stone sets this back to 0, and at 2 neither seat has the turn any more.
   */
  passes: number
  moves: number
  last?: number
}

/** What differs between the games in which stones are placed. */
interface Rules {
  width: number
  start?: string
  mayPass?: boolean
  /** The position with a stone on this empty cell; undefined where none may go. */
  place(state: State, cell: number): string | undefined
  /** What a side has; the one with more has won in the end. */
  points(position: string, color: Color): number
  /** The last stone has decided the game. */
  isDecided?(state: State): boolean
  /** How much a robot likes the cell; it passes rather than play one below zero. */
  worthForRobot(state: State, cell: number): number
  /** The seats show their stones' count. */
  showsCount?: boolean
}

const LINES = [
  [1, 0],
  [0, 1],
  [1, 1],
  [1, -1],
] as const
/**
 * Each line is followed at once by its opposite, so the first four ways are the straight ones.
 * `neighbours` relies on that order.
 */
const WAYS = LINES.flatMap(
  ([x, y]) =>
    [
      [x, y],
      [-x, -y],
    ] as const,
)

const stoneOf = (color: Color) => (color === 'w' ? 'O' : 'o')
const cellsOf = (position: string, figure: string) =>
  [...position].flatMap((other, cell) => (other === figure ? [cell] : []))
const filled = (position: string, cells: readonly number[], figure: string) =>
  cells.reduce((rest, cell) => withFigure(rest, cell, figure), position)

/** The stones of one kind in a row, from beside the cell on. */
function run(
  position: string,
  cell: number,
  [x, y]: readonly [number, number],
  stone: string,
  width: number,
): number[] {
  // Ends at the board's edge or at the first other figure. The cell itself is not looked at, so
  // the run from an empty cell can be asked for as well.
  const next = shifted(cell, x, y, width)
  return next !== undefined && position[next] === stone ? [next, ...run(position, next, [x, y], stone, width)] : []
}

const neighbours = (cell: number, width: number) =>
  WAYS.slice(0, 4).flatMap(([x, y]) => shifted(cell, x, y, width) ?? [])

/** The connected cells that hold the same as this one, and what stands around them. */
function region(position: string, cell: number, width: number): { cells: number[]; around: Set<string> } {
  const cells = new Set([cell])
  const around = new Set<string>()
  // The loop over a Set also visits what is added while it runs, and a Set takes nothing twice:
  // the region is flooded step by step and the loop still ends.
  for (const member of cells) {
    for (const next of neighbours(member, width)) {
      if (position[next] === position[cell]) cells.add(next)
      else around.add(position[next]!)
    }
  }
  return { cells: [...cells], around }
}

/**
 * Stones and land are whole numbers, so the half point rules out a tie.
 */
const KOMI = 6.5

/** Area scoring: all stones on the board count as alive. */
const goRules = (width: number): Rules => ({
  width,
  mayPass: true,
  place({ position, before, turn }, cell) {
    let next = withFigure(position, cell, stoneOf(turn))
    // Captures come before the new stone's own freedom is checked, so it may go where it has no
    // empty neighbour if it takes something. A group met through two neighbours is already empty
    // the second time, and filling it again changes nothing.
    for (const other of neighbours(cell, width).filter(other => colorOf(position[other]) === otherColor(turn))) {
      const { cells, around } = region(next, other, width)
      if (!around.has('.')) next = filled(next, cells, '.')
    }
    // Refuses a position equal to the one before the opponent's move, so a single stone taken in a
    // ko cannot be taken back at once.
    return next !== before && region(next, cell, width).around.has('.') ? next : undefined
  },
  // Empty cells count only if the stones around their region are all of this colour. A region that
  // touches both colours, or a board without stones, belongs to nobody.
  points(position, color) {
    const isOwn = ({ around }: { around: Set<string> }) => around.size === 1 && around.has(stoneOf(color))
    const land = cellsOf(position, '.').filter(cell => isOwn(region(position, cell, width)))
    return cellsOf(position, stoneOf(color)).length + land.length + (color === 'w' ? KOMI : 0)
  },
  worthForRobot({ position, turn, passes, moves }, cell) {
    // Robots would take from each other for ever.
    if (moves > position.length * 1.5) return -1
    const near = neighbours(cell, width).map(other => colorOf(position[other]))
    // A robot leaves a cell alone if all its neighbours are its own, and answers a pass with a
    // pass once 40 or fewer of 81 cells are empty. Otherwise a corner is worth 2, an edge 3 and
    // the inside 4, plus 1 beside an opponent.
    const isFillingIn =
      near.every(color => color === turn) || (passes > 0 && cellsOf(position, '.').length < position.length / 2)
    return isFillingIn ? -1 : near.length + (near.includes(otherColor(turn)) ? 1 : 0)
  },
})

/**
 * Counts the cell as 1 whatever it holds, so it measures a stone that stands as well as one that
 * is only considered: two stones on either side give 5.
 */
const longestRow = (position: string, cell: number, stone: string) =>
  1 +
  Math.max(
    ...LINES.map(
      ([x, y]) => run(position, cell, [x, y], stone, 15).length + run(position, cell, [-x, -y], stone, 15).length,
    ),
  )

/** Five in a row, without forbidden moves. */
const renjuRules: Rules = {
  width: 15,
  place: ({ position, turn }, cell) => withFigure(position, cell, stoneOf(turn)),
  points: (position, color) =>
    Number(cellsOf(position, stoneOf(color)).some(cell => longestRow(position, cell, stoneOf(color)) >= 5)),
  // Only a row through the last stone can be new, so no other is looked at.
  isDecided: ({ position, last }) => last !== undefined && longestRow(position, last, position[last]!) >= 5,
  // The half point puts an own row before blocking an equally long one, yet stopping a five (5)
  // beats making a four (4.5). Cell 112 is the centre, 7 × 15 + 7: its 1.7 beats a lone stone's
  // 1.5, but not the 2 for a cell beside an opponent's stone.
  worthForRobot: ({ position, turn }, cell) =>
    Math.max(
      longestRow(position, cell, stoneOf(turn)) + 0.5,
      longestRow(position, cell, stoneOf(otherColor(turn))),
      cell === 112 ? 1.7 : 0,
    ),
}

const reversiRules: Rules = {
  width: 8,
  start: `${'.'.repeat(27)}oO......Oo${'.'.repeat(27)}`,
  showsCount: true,
  place({ position, turn }, cell) {
    const turned = WAYS.flatMap(([x, y]) => {
      // A row turns only if an own stone stands right behind it. At the start, black on 20 meets
      // white on 28 and black on 36, so 28 turns; from 19 the run over 28 ends at the empty 37,
      // and the cell is refused.
      const row = run(position, cell, [x, y], stoneOf(otherColor(turn)), 8)
      return position[shifted(row.at(-1) ?? cell, x, y, 8) ?? -1] === stoneOf(turn) ? row : []
    })
    return turned.length > 0 ? filled(position, [cell, ...turned], stoneOf(turn)) : undefined
  },
  points: (position, color) => cellsOf(position, stoneOf(color)).length,
  // The cells diagonal to the corners get 0, not less: they come last, but the robot still plays
  // them when it has nothing else.
  worthForRobot: (_state, cell) => ([0, 7, 56, 63].includes(cell) ? 2 : [9, 14, 49, 54].includes(cell) ? 0 : 1),
}

function stonesReferee(rules: Rules): Referee<State> {
  const { start = '.'.repeat(rules.width ** 2) } = rules
  const isTurnOf = (state: State, seat: number) =>
    seatOfColor(state.turn, state.whiteSeat) === seat && state.passes < 2 && !rules.isDecided?.(state)
  const freeCells = (state: State) => cellsOf(state.position, '.').filter(cell => rules.place(state, cell))
  const pointsBySeat = ({ position, whiteSeat }: State) =>
    [0, 1].map(seat => rules.points(position, seat === whiteSeat ? 'w' : 'b'))
  return {
    // Black begins, and the colours change with the round: seat 0 has black in even rounds, white
    // in odd ones.
    start: (_seats, _random, { round, setup = start }) => ({
      state: { position: setup, before: '', turn: 'b', whiteSeat: 1 - (round % 2), passes: 0, moves: 0 },
    }),
    legal: (state, seat) =>
      isTurnOf(state, seat) ? [...freeCells(state).map(String), ...(rules.mayPass ? ['pass'] : [])] : [],
    apply(state, seat, move) {
      const passed = {
        ...state,
        before: state.position,
        turn: otherColor(state.turn),
        passes: state.passes + 1,
        moves: state.moves + 1,
      }
      if (move === 'pass') return { state: passed, events: [['toast', '{Game_passed}', 1 - seat]] }
      const last = Number(move)
      const next = { ...passed, position: rules.place(state, last)!, passes: 0, last }
      const changed = [...next.position].flatMap((figure, cell) =>
        cell !== last && figure !== state.position[cell] ? [cell] : [],
      )
      // Lists the changed cells with the placed stone last; a captured stone leaves nothing after
      // the hyphen. Black's opening on 20 in reversi gives `28-o;20-o`.
      const told = [...changed, last].map(cell => `${cell}-${next.position[cell]!.replace('.', '')}`).join(';')
      // Whoever cannot place a stone is passed over.
      const isPassedOver = !rules.mayPass && freeCells(next).length === 0
      // If neither side can place a stone, the turn stays here too, and `legal` then has no move
      // for either seat.
      return { state: isPassedOver ? { ...next, turn: state.turn } : next, events: [['figmove', told]] }
    },
    records(state, seat) {
      const { whiteSeat, position, last, turn } = state
      if (seat === undefined)
        return {
          whiteside: whiteSeat,
          position,
          markers: last,
          ...(rules.showsCount && { figcount: { ...pointsBySeat(state) } }),
        }
      if (!isTurnOf(state, seat)) return { move: '' }
      const cells = freeCells(state)
      const denycells = cellsOf(position, '.').filter(cell => !cells.includes(cell))
      // Sends the shorter list, of allowed or of refused cells. Reversi starts with 4 allowed
      // against 56 refused, so `cells` goes out; on an empty go board nothing is refused and
      // `empty` stands for any empty cell.
      const offer =
        cells.length < denycells.length ? { cells } : denycells.length > 0 ? { denycells } : { moves: 'empty' }
      return { move: { on: { ...offer, color: turn, ...(rules.mayPass && { pass: '1' }) } } }
    },
    outcome(state) {
      const points = pointsBySeat(state)
      const winners = [0, 1].filter(seat => points[seat]! > points[1 - seat]!)
      const reason = `⚫\uFE0F ${points[1 - state.whiteSeat]} ⚪\uFE0F ${points[state.whiteSeat]}`
      return { winners, ...(!rules.isDecided && { reason }) }
    },
    robot(state, _seat, random) {
      const liked = freeCells(state).map(cell => ({ cell, worthForRobot: rules.worthForRobot(state, cell) }))
      // The floor of 0 makes the robot pass: if every cell is below zero, none equals the best and
      // the choice is empty.
      const best = Math.max(0, ...liked.map(({ worthForRobot }) => worthForRobot))
      return String(
        pick(
          random,
          liked.filter(({ worthForRobot }) => worthForRobot === best),
        )?.cell ?? 'pass',
      )
    },
    preview: (position = start) => ({ whiteside: 1, position }),
    arrange: (position = start, change) => arranged(position, change, 'o'),
  }
}

const stonesGame = (name: string, code: GameCode, rules: Rules, record: Records): HostedGame => ({
  name,
  code,
  record: { chainid: `${record.type}-${rules.width}`, ...record },
  referee: stonesReferee(rules),
  time: { total: 900, addon: 5 },
  resignBy: 'resign',
  standing: { conventions: `${nameOf(String(record.id))}; 15 + 5` },
})

export const STONE_GAMES: readonly HostedGame[] = [
  stonesGame('go', 'XX', goRules(9), { id: 'GO', type: 'go', board: 'g9' }),
  stonesGame('renju', 'XX', renjuRules, { id: 'RENJU', type: 'renju', board: 'r15' }),
  stonesGame('reversi', 'XO', reversiRules, { id: 'OTHELLO', type: 'othello', board: 'o8' }),
]
