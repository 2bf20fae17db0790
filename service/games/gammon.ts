/*
 * Referees the gammon games on top of `GammonLogic`, which knows the rules for single steps. A
 * turn goes from a roll through `movenode` moves, which rewrite `current` alone, to `domove`,
 * where `endTurn` settles the position and passes the turn. Until then `pos` stays as it was
 * before the first step, and `replay` works out the board anew from `pos`, `dices` and `current`.
 * An offered double holds all this up until the other seat has answered.
 */
import type { Random } from '../../src/base/clock'
import { courseOf, pipsOf } from '../../src/boardgames/gammon/geometry'
import { GammonLogic } from '../../src/boardgames/gammon/logic'
import { type Colour, letterOf, other, parsePos, startPosition, writePos } from '../../src/boardgames/gammon/position'
import { CELL_LETTERS } from '../../src/boardgames/gammon/server-tree'
import { flagOf } from '../../src/gate/read'
import { between, pick } from '../world/random'
import { type HostedGame, nameOf, type Referee, type Step } from './referee'

interface State {
  /**
   * The position at the start of the turn; steps taken since are found in `current` alone.
   */
  pos: string
  turn: Colour
  /**
   * Kept for the whole game, since the last roll of `hasDraw` depends on who began.
   */
  first: Colour
  /** Empty until the roll. */
  dices: string
  /**
   * The colour's letter, the dice and the text of `writeTree`; empty until the roll, like `dices`.
   */
  mtree: string
  /** The steps so far: "12-18-18-23". */
  current: string
  cube: number
  /**
   * Who accepted the last double and alone may offer the next; undefined while either side may.
   */
  owner?: Colour
  /**
   * While this is set, `turn` is still the side that offered, and the other seat has to answer.
   */
  isDoubling?: boolean
  hasDropped?: boolean
  /** Once the game is over; empty for a draw. */
  winners?: readonly Colour[]
}

interface Variant {
  bgtype: string
  rules: string
  hasCube: boolean
  /** Who moved second has the last roll, and may draw by it. */
  hasDraw?: boolean
}

/** The names of these steps would be brackets. */
const UNNAMED = [36, 37, 38]

/** All full moves of a started turn, as the text of a tree without its head. */
function writeTree(logic: GammonLogic): string {
  // Steps in the order in which they were first met, two characters each. The index of a step is
  // its name in the tree, so nothing here may be moved or removed later.
  const alphabet: string[] = []
  const known = new Map<string, string>()
  const nameOf = (step: string) => {
    if (!alphabet.includes(step)) {
      // Fills the places whose names would break the brackets of the tree, so that the steps after
      // them keep the right index.
      while (UNNAMED.includes(alphabet.length)) alphabet.push('AA')
      alphabet.push(step)
    }
    const index = alphabet.indexOf(step)
    // Indexes 0 to 9 become digits and 10 to 35 the letters A to Z; 39 becomes "^", the first one
    // after the gap.
    return String.fromCharCode(index + (index < 10 ? 48 : 55))
  }
  const below = (): string => {
    // Different orders of steps often lead to the same position, whose text is then written once.
    // The dice left and the restriction belong to the key because the same cells can go on
    // differently with others.
    const key = `${writePos(logic.cells)} ${logic.left} ${logic.restrict}`
    const text = known.get(key) ?? (logic.complete ? '' : `[${logic.singles().map(branch).join('')}]`)
    known.set(key, text)
    return text
  }
  const branch = ({ from, to, die, kill }: ReturnType<GammonLogic['singles']>[number]): string => {
    // A small second letter marks a hit, so a step that hits has another name than the same step
    // without one.
    const name = nameOf(CELL_LETTERS[from]! + (kill ? CELL_LETTERS[to]!.toLowerCase() : CELL_LETTERS[to]))
    // The whole walk shares one `logic`, so each step played has to be undone before the next
    // branch is tried.
    logic.play(from, to, [die])
    const text = name + below()
    logic.undo()
    return text
  }
  const tree = below() || '[]'
  return alphabet.join('') + tree
}

const rollOf = (random: Random) =>
  [0, 1]
    .map(() => between(random, 1, 6))
    .sort((a, b) => b - a)
    .join('')

const isShort = ({ bgtype }: Variant) => bgtype.includes('short')

/** The turn after these steps; undefined when they are not legal. */
function replay(variant: Variant, { pos, turn, dices }: State, id: string): GammonLogic | undefined {
  const logic = new GammonLogic(variant.rules)
  logic.start(pos, turn, dices)
  // The text is read in pairs: "12-18-18-23" gives 12 to 18, then 18 to 23. Each step is looked up
  // among those that are legal after the one before.
  for (const [, from, to] of id.matchAll(/(\d+)-(\d+)/g)) {
    const step = logic.singles().find(single => single.from === Number(from) && single.to === Number(to))
    if (!step || !logic.play(step.from, step.to, [step.die])) return undefined
  }
  // The pattern skips whatever is not a pair, so the path has to match the whole text; this turns
  // down anything extra in it.
  return logic.path === id ? logic : undefined
}

/** Hits and points are good, lone checkers bad, checkers that are off best. */
function worth(variant: Variant, { cells, wn }: GammonLogic): number {
  // A cell belongs to the colour on top of its stack. Hits need no term of their own: they show in
  // the pips that the opponent has still to go.
  const held = cells.slice(0, 24).filter(stack => stack.at(-1) === wn)
  const lone = isShort(variant) ? held.filter(stack => stack.length === 1).length : 0
  return (
    pipsOf(isShort(variant), cells, other(wn)) +
    3 * held.length -
    6 * lone +
    20 * cells[courseOf(isShort(variant), wn).off]!.length
  )
}

/**
 * Without an owner either side may double on its own turn. The last double goes from 32 to 64.
 */
const mayDouble = (variant: Variant, state: State) =>
  variant.hasCube && state.cube < 64 && (state.owner ?? state.turn) === state.turn
const fresh = (state: State): Step<State> => ({ state, isFresh: true })

function rolled(variant: Variant, state: State, dices: string): State {
  const next = { ...state, dices, current: '' }
  return { ...next, mtree: letterOf(state.turn) + dices + writeTree(replay(variant, next, '')!) }
}

function endTurn(variant: Variant, state: State): State {
  const { cells } = replay(variant, state, state.current)!
  const next = { ...state, pos: writePos(cells), turn: other(state.turn), dices: '', mtree: '', current: '' }
  const done = ([0, 1] as const).filter(colour => pipsOf(isShort(variant), cells, colour) === 0)
  // When the first player is off, the other still gets a turn. If that one gets off too, both are
  // in `done` and the empty list means a draw.
  if (done.length === 0 || (variant.hasDraw && state.turn === state.first)) return next
  return { ...next, winners: done.length === 1 ? done : [] }
}

function moveRecords(variant: Variant, state: State) {
  const { bgtype, rules } = variant
  const { turn: plno, dices, pos, mtree } = state
  if (state.winners || state.isDoubling) return { move: '', openmove: '' }
  if (!dices) return { move: { plno, waitdrop: 1 }, openmove: '' }
  const move = { plno, dices, pos, bgtype, nocube: 'afterdice' }
  // A double is played four times: 33 becomes 3333.
  const all = dices[0] === dices[1] ? dices + dices : dices
  // Each edition takes the form that it reads.
  return { move: { ...move, mtree }, openmove: { ...move, rules, all, fromhead: 0 } }
}

function privateRecords({ isDoubling, turn, cube }: State, seat: number) {
  return isDoubling && seat !== turn ? { inquiry: { code: 'double', cube: cube * 2 } } : {}
}

function publicRecords(variant: Variant, state: State) {
  const { pos, turn, dices, cube, owner, isDoubling } = state
  const cells = parsePos(pos)
  return {
    bgpos: pos,
    bgpips: `${pipsOf(isShort(variant), cells, 0)} ${pipsOf(isShort(variant), cells, 1)}`,
    bgfirstmove: state.first,
    bgdices: dices && letterOf(turn) + dices,
    bgcurrent: state.current,
    ...(variant.hasCube && { cube: isDoubling ? `${cube * 2}:${turn}:?` : `${cube}:${owner ?? -1}` }),
    ...moveRecords(variant, state),
  }
}

/**
 * Called anew for each move: it answers a double, rolls or doubles, sends all its steps at once,
 * and then finds the turn complete and ends it. A roll that allows no step is complete from the
 * start.
 */
function robotMove(variant: Variant, state: State, random: Random): string {
  if (state.isDoubling) return 'dialog agree'
  const cells = parsePos(state.pos)
  const isFarAhead =
    pipsOf(isShort(variant), cells, other(state.turn)) - pipsOf(isShort(variant), cells, state.turn) > 40
  if (!state.dices) return mayDouble(variant, state) && isFarAhead ? 'cube' : 'dropit'
  if (replay(variant, state, state.current)!.complete) return 'domove'
  // Eight random ways to play out the turn, of which `worth` picks the best; better ones may be
  // missed.
  const tries = Array.from({ length: 8 }, () => {
    const logic = replay(variant, state, '')!
    while (!logic.complete) {
      const { from, to, die } = pick(random, logic.singles())
      logic.play(from, to, [die])
    }
    return logic
  })
  return `movenode ${tries.sort((one, another) => worth(variant, another) - worth(variant, one))[0]!.path}`
}

/** `setup` is a position, perhaps followed by a blank and white's first roll. */
function refereeOf(variant: Variant): Referee<State> {
  const { bgtype } = variant
  return {
    verbs: ['cube'],
    // A step is no new question.
    quiet: ['move', 'openmove'],
    preview: setup => ({ bgpos: setup?.split(' ')[0] || startPosition(bgtype), bgfirstmove: -1 }),

    start(_, random, { setup }) {
      const [pos, dices] = setup?.split(' ') ?? []
      const turn = setup ? 0 : pick<Colour>(random, [0, 1])
      const state = { pos: pos || startPosition(bgtype), turn, first: turn, dices: '', mtree: '', current: '', cube: 1 }
      let roll = dices ?? rollOf(random)
      // The short games do not open with a double, so it is rolled again; a roll given in `setup`
      // stands.
      while (!dices && isShort(variant) && roll[0] === roll[1]) roll = rollOf(random)
      return { state: rolled(variant, state, roll) }
    },

    legal(state, seat) {
      // Turns away the side that offered while a double is open, and the side not on turn
      // otherwise.
      if (state.winners || (seat === state.turn) === !!state.isDoubling) return []
      if (state.isDoubling) return ['dialog agree', 'dialog resign']
      if (!state.dices) return ['dropit', 'dropit notree', ...(mayDouble(variant, state) ? ['cube'] : [])]
      const logic = replay(variant, state, state.current)!
      const before = state.current && `${state.current}-`
      // Each move carries the whole path so far plus one step, as `apply` puts it in place of
      // `current`.
      return logic.complete ? ['domove'] : logic.singles().map(({ from, to }) => `movenode ${before}${from}-${to}`)
    },

    // Takes paths that `legal` does not list: several steps at once, or a shorter path, which
    // takes steps back. `notree` is open to any seat and changes nothing.
    allows(state, seat, move) {
      if (move === 'notree') return true
      return (
        seat === state.turn && !!state.dices && move.startsWith('movenode') && !!replay(variant, state, move.slice(9))
      )
    },

    apply(state, seat, move, random) {
      if (move === 'notree') return { state }
      if (move.startsWith('movenode')) return { state: { ...state, current: move.slice(9) } }
      if (move.startsWith('dropit')) return fresh(rolled(variant, state, rollOf(random)))
      if (move === 'domove') return fresh(endTurn(variant, state))
      if (move === 'cube') return fresh({ ...state, isDoubling: true })
      // Only the answer to a double is left here. Whoever accepts owns the cube at twice its
      // value, and the turn stays with the side that offered; a refusal makes that side the
      // winner.
      const answer =
        move === 'dialog agree'
          ? { cube: state.cube * 2, owner: seat as Colour }
          : { winners: [state.turn], hasDropped: true }
      return fresh({ ...state, isDoubling: false, ...answer })
    },

    records: (state, seat) => (seat === undefined ? publicRecords(variant, state) : privateRecords(state, seat)),

    outcome: ({ winners = [], hasDropped }) => ({ winners, ...(hasDropped && { reason: '{Gammon_dropped}' }) }),

    robot: (state, _, random) => robotMove(variant, state, random),
  }
}

function gameOf(name: string, id: string, variant: Variant, isHidden = false): HostedGame {
  const { bgtype, hasCube: cube } = variant
  return {
    name,
    code: 'G',
    record: { id, chainid: `bg-${bgtype}`, bgtype, cube },
    referee: refereeOf(variant),
    time: { total: 900, addon: 1 },
    resignBy: 'giveup',
    standing: { conventions: `${nameOf(id)}; 15 + 1` },
    isHidden,
    // An order that does not mention the cube keeps the one of the variant.
    withSettings: settings =>
      gameOf(name, id, {
        ...variant,
        hasCube: settings.cube === undefined ? cube : flagOf(settings.cube),
        hasDraw: flagOf(settings.bgdraw),
      }),
  }
}

export const GAMMON_GAMES: readonly HostedGame[] = [
  gameOf('backgammon', 'SBG', { bgtype: 'short', rules: 'short', hasCube: true }),
  gameOf('narde', 'LBG', { bgtype: 'long', rules: 'long', hasCube: false }),
  gameOf('nackgammon', 'NG', { bgtype: 'short_nack', rules: 'nack', hasCube: true }),
  gameOf('hypergammon', 'HYPERBG', { bgtype: 'short_hyper', rules: 'hyper', hasCube: true }),
  gameOf('crazynarde', 'CRAZYBG', { bgtype: 'long_crazy', rules: 'crazy', hasCube: false }, true),
  gameOf('nardegammon', 'NLBG', { bgtype: 'long_nard', rules: 'long', hasCube: true }, true),
]
