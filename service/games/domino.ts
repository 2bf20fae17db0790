/*
 * Runs domino for two to four seats or two pairs, both the classic count and muggins, over as many
 * deals as it takes to reach the goal. A move goes through `play`, which lays the bones, passes
 * the turn and scores, and then `proceed`, which either waits for the next seat, pauses, or ends
 * the deal. `resume` carries on after a pause: it draws one bone, passes, or deals again. Bones
 * are two characters, a pip each, and the table is a list of tails that grow outwards from the
 * first bone, which lies in tail 0.
 */
import type { Random } from '../../src/base/clock'
import { countBones, isDouble, openEnd, orient, type TailBones, writeTails } from '../../src/boardgames/domino/bones'
import { flagOf } from '../../src/gate/read'
import { type HostedGame, nameOf, type Records, type Referee, type Step, type Told } from './referee'

interface Rules {
  seats: number
  /** The highest pip. */
  size: number
  goal: number
  isPairs: boolean
  /** Open ends that add up to a multiple of five score, and a first double grows four tails. */
  isMuggins: boolean
  hasTwoDoubles: boolean
}

interface State {
  rules: Rules
  hands: readonly (readonly string[])[]
  boneyard: readonly string[]
  tails: TailBones
  turn: number
  /** By seat; partners have the same. */
  score: readonly number[]
  /**
   * Set by `count`: hands are then shown, nobody may move, and `resume` deals again unless there
   * is a winner.
   */
  isDealOver?: boolean
}

const HAND = 7
const THINK_MS = 700
const COUNT_MS = 3500

/**
 * A pip is one character even above 9, so a bone always has two. The largest set, up to 18, ends
 * at `i`.
 */
const pipsUpTo = (size: number) => [...'0123456789abcdefghij'.slice(0, size + 1)]
/**
 * The lower pip comes first and no bone is made twice: a size of 6 gives 28 bones.
 */
const setOf = (size: number) => pipsUpTo(size).flatMap((low, at, pips) => pips.slice(at).map(high => low + high))

/**
 * Pips are read as digits in base 20, so `a` counts 10 and `56` weighs 11.
 */
const weight = (bones: readonly string[]) => [...bones.join('')].reduce((sum, pip) => sum + Number.parseInt(pip, 20), 0)
/** By the lower pip: "...5.6.." is 35 and 46. */
const dotted = (hand: readonly string[], size: number) =>
  pipsUpTo(size)
    .map(low => hand.flatMap(bone => (bone[0] === low ? bone[1] : [])).join(''))
    .join('.')

/** Each bone of the seat to move that fits, with its tails. */
function choices({ hands, tails, turn }: State): { bone: string; tails: number[] }[] {
  // On an empty table every bone fits, and it goes to tail 0, where the other functions look for
  // the first bone.
  const fits = (bone: string) =>
    countBones(tails) ? [...tails.keys()].filter(tail => bone.includes(openEnd(tails, tail)!)) : [0]
  return hands[turn]!.map(bone => ({ bone, tails: fits(bone) })).filter(choice => choice.tails.length > 0)
}

/**
 * Two different doubles need ends with different pips, so the first tail of one is never the first
 * tail of the other.
 */
const doublesOf = (state: State) =>
  state.rules.hasTwoDoubles && countBones(state.tails) ? choices(state).filter(({ bone }) => isDouble(bone)) : []
/**
 * The threshold is the goal or the top score, whichever is higher. With a goal of 50, scores of 60
 * and 53 give one winner, 48 and 40 none, and equal scores above the goal win together.
 */
const winnersOf = ({ score, rules }: State) =>
  [...score.keys()].filter(seat => score[seat]! >= Math.max(rules.goal, ...score))
const sideOf = ({ rules }: State, seat: number) => (rules.isPairs ? seat % 2 : seat)
const nextSeat = (state: State): State => ({ ...state, turn: (state.turn + 1) % state.hands.length })

function deal(rules: Rules, score: readonly number[], turn: number, random: Random, given?: string[][]): Step<State> {
  // Given bones must have the lower pip first, as `setOf` writes them, or the filter below would
  // not find them and would leave them in the boneyard too.
  const all = setOf(rules.size)
  // A small set may not suffice for 7 each: a size of 3 has 10 bones, so four seats get 2.
  const perHand = Math.min(HAND, Math.floor(all.length / rules.seats))
  const rest = all.filter(bone => !given?.flat().includes(bone))
  const boneyard = rest
    .map(bone => ({ bone, lot: random() }))
    .sort((a, b) => a.lot - b.lot)
    .map(({ bone }) => bone)
  // `splice` takes the hands out of the boneyard itself, so what is left afterwards is the stock
  // to draw from.
  const hands = score.map((_, seat) => given?.[seat] ?? boneyard.splice(0, perHand))
  return { state: { hands, boneyard, tails: [[], []], turn, score, rules }, events: [['event', 'newdeal']] }
}

function award(state: State, side: number, points: number, events: Told[]): { state: State; events: Told[] } {
  // No points, no event: `play` calls this after each move, scoring or not.
  if (points === 0) return { state, events }
  // Both partners get the full points, which keeps their scores equal.
  const gains = state.score.map((_, seat) => (sideOf(state, seat) === side ? points : 0))
  const score = state.score.map((had, seat) => had + gains[seat]!)
  return { state: { ...state, score }, events: [...events, ['scoreupdate', gains.join()]] }
}

/** The side that went out, or in a blocked game the lightest, gets the pips that the others still hold. */
function count(state: State, events: Told[]): Step<State> {
  const { hands } = state
  const heldBy = (side: number) => weight(hands.filter((_, seat) => sideOf(state, seat) === side).flat())
  // Held by side but listed by seat, so that partners weigh together. When several are lightest,
  // `indexOf` takes the first seat.
  const held = hands.map((_, seat) => heldBy(sideOf(state, seat)))
  const out = hands.findIndex(hand => hand.length === 0)
  const side = sideOf(state, out >= 0 ? out : held.indexOf(Math.min(...held)))
  // The side's own pips are left out, a partner's too: 30 on all hands with 8 on the winning side
  // give 22.
  const points = weight(hands.flat()) - heldBy(side)
  return { ...award({ ...state, isDealOver: true }, side, points, events), pause: COUNT_MS }
}

/** Who has no move draws or passes without being asked. */
function proceed(state: State, events: Told[]): Step<State> {
  // Nobody is stuck for good while there is a bone to draw, so the boneyard must be empty as well.
  const isBlocked = state.boneyard.length === 0 && state.hands.every((_, turn) => !choices({ ...state, turn })[0])
  if (isBlocked || state.hands.some(hand => hand.length === 0)) return count(state, events)
  // A seat without a move gets a pause instead of an offer. `resume` then draws a single bone and
  // comes back here with the same turn, so a seat draws one by one until something fits.
  return choices(state)[0] ? { state, events } : { state, events, pause: THINK_MS }
}

/** A double at an end counts whole. */
function sumOfEnds(tails: TailBones): number {
  const root = tails[0]![0]!
  // A lone bone shows both its pips: `46` counts 10.
  if (countBones(tails) === 1) return weight([root])
  // A bone ends in its second pip. While tail 1 is empty its end is the other side of the first
  // bone, hence the swap; empty tails beyond it count nothing. After `46` and then `41` on tail 1
  // the ends are 6 and 1.
  const ends = tails.map((bones, tail) => bones.at(-1) ?? (tail === 1 ? root[1]! + root[0] : ''))
  return weight(ends.map(bone => (isDouble(bone) ? bone : bone.slice(1))))
}

function play(state: State, bones: readonly { bone: string; tail: number }[]): Step<State> {
  const { turn: plno, hands } = state
  let { tails } = state
  const moves = bones.map(({ bone, tail }) => {
    // `tails` is replaced inside the loop, so the second of two doubles is laid on a table that
    // already has the first.
    const lying = orient(tails, tail, bone)
    tails = tails.with(tail, [...tails[tail]!, lying])
    return { tail, bone: lying, length: 2 * tails[tail]!.length }
  })
  const hand = hands[plno]!.filter(held => !bones.some(({ bone }) => bone === held))
  const told = moves.length > 1 ? { plno, moves } : { plno, ...moves[0] }
  const { isMuggins } = state.rules
  // The two extra tails open once the first double has a bone on both sides. The check for two
  // tails keeps them from being added again.
  if (isMuggins && isDouble(tails[0]![0]) && tails.length === 2 && tails[0]![1] && tails[1]![0])
    tails = [...tails, [], []]
  const next = nextSeat({ ...state, tails, hands: hands.with(plno, hand) })
  const ends = isMuggins ? sumOfEnds(tails) : 0
  // The turn has passed already, so the points go by `plno`. Ends of 15 score 15, ends of 13
  // nothing.
  const step = award(next, sideOf(state, plno), ends % 5 ? 0 : ends, [['dominomove', told]])
  return proceed(step.state, step.events)
}

function records(state: State, seat?: number): Records {
  const { hands, boneyard, turn, isDealOver, rules } = state
  if (seat === undefined) {
    // Until the deal is over the others learn just the number of bones, as `?7`.
    const shown = hands.map((hand, at) => [`${at}_cardhand`, isDealOver ? dotted(hand, rules.size) : `?${hand.length}`])
    return {
      ...Object.fromEntries(shown),
      pack: boneyard.length > 0 ? `,?${boneyard.length}` : '',
      dominotails: writeTails(state.tails),
      score: state.score.join(),
      arrows: isDealOver ? '' : String(turn),
    }
  }
  const offered = seat === turn && !isDealOver ? choices(state) : []
  // A bone and the tails it fits, as `56:0+1`.
  const cards = offered.map(({ bone, tails }) => `${bone}:${tails.join('+')}`).join()
  return {
    [`${seat}_cardhand`]: dotted(hands[seat]!, rules.size),
    move: cards && { on: { plno: seat, cards }, doubles: doublesOf(state).length },
  }
}

/** `setup`: the first hands and the points to reach, "35,46 00,56 / 5". */
const refereeOf = (rules: Rules): Referee<State> => ({
  start(seats, random, { round, setup }) {
    // Either half may be missing: without hands all bones are dealt by lot, without a number the
    // goal of the rules stands.
    const [hands, goal] = setup?.split('/').map(part => part.trim()) ?? []
    const given = hands ? hands.split(' ').map(hand => hand.split(',')) : undefined
    return deal(
      { ...rules, goal: Number(goal) || rules.goal },
      Array<number>(seats).fill(0),
      round % seats,
      random,
      given,
    )
  },

  legal(state, seat) {
    if (seat !== state.turn || state.isDealOver) return []
    // `56 1` is a bone and its tail. `apply` reads the tail from the fourth character, which is
    // enough as there are four tails at most.
    const moves = choices(state).flatMap(({ bone, tails }) => tails.map(tail => `${bone} ${tail}`))
    return doublesOf(state).length > 1 ? [...moves, 'twodoubles'] : moves
  },

  allows: (_state, _seat, move) => move === 'checkposition',

  apply(state, seat, move) {
    // Leaves the state alone and tells the table again, so it does no harm out of turn.
    if (move === 'checkposition') return { state, events: [['dominotails', writeTails(state.tails), seat]] }
    if (move === 'twodoubles')
      return play(
        state,
        doublesOf(state).map(({ bone, tails }) => ({ bone, tail: tails[0]! })),
      )
    return play(state, [{ bone: move.slice(0, 2), tail: Number(move[3]) }])
  },

  resume(state, random) {
    const { turn: plno, hands, score, rules } = state
    // With a winner the state stays as it is, and as `legal` offers nothing after a deal, play
    // ends there. Otherwise the scores are kept, and the seat whose turn it was opens the next
    // deal.
    if (state.isDealOver) return winnersOf(state).length > 0 ? { state } : deal(rules, score, plno, random)
    const [drawn, ...boneyard] = state.boneyard
    if (!drawn) return proceed(nextSeat(state), [['dominopass', { plno }]])
    return proceed({ ...state, boneyard, hands: hands.with(plno, [...hands[plno]!, drawn]) }, [
      ['dominodraw', { plno }],
    ])
  },

  records,

  outcome: state => ({
    winners: winnersOf(state),
    ...(rules.isPairs || rules.seats === 2
      ? { details: { total: { score: state.score.slice(0, 2) } } }
      : { points: state.score }),
  }),

  /** The heaviest bone goes first. */
  robot(state) {
    // When the bone fits several tails, the number of bones on the table picks one, so the choice
    // varies without chance.
    const [best] = choices(state).sort((one, another) => weight([another.bone]) - weight([one.bone]))
    return doublesOf(state).length > 1
      ? 'twodoubles'
      : `${best!.bone} ${best!.tails[countBones(state.tails) % best!.tails.length]}`
  },
})

const USUAL: Rules = { seats: 2, size: 6, goal: 50, isPairs: false, isMuggins: false, hasTwoDoubles: true }
const PAIRS = { seats: 4, isPairs: true }

function gameOf(name: string, id: string, rules: Rules): HostedGame {
  const { seats, isPairs, isMuggins } = rules
  // A setting that is missing or not in the list gives undefined, and the caller falls back on its
  // own rule.
  const among = (text: string | undefined, allowed: number[]) => allowed.find(each => each === Number(text))
  return {
    name,
    code: 'D',
    seats,
    record: { id, chainid: isMuggins ? 'domino-5' : 'domino-classic', ...(isPairs && { pairs: 1 }) },
    referee: refereeOf(rules),
    moveTime: 60,
    standing: { conventions: `${nameOf(id)}; {upto} ${rules.goal}` },
    isHidden: isMuggins,
    withSettings: ({ mp, dominosize, glen, twodoubles }) =>
      gameOf(name, id, {
        ...rules,
        seats: (!isPairs && among(mp, [2, 3, 4])) || seats,
        size: among(dominosize, [3, 6, 9, 12, 15, 18]) ?? rules.size,
        goal: Number(glen) || rules.goal,
        hasTwoDoubles: flagOf(twodoubles),
      }),
  }
}

export const DOMINO_GAMES: readonly HostedGame[] = [
  gameOf('domino4', 'DOMINO4', { ...USUAL, ...PAIRS }),
  gameOf('domino', 'DOMINO', USUAL),
  gameOf('muggins', 'DOMINO5', { ...USUAL, isMuggins: true }),
  gameOf('muggins4', 'DOMINO5P', { ...USUAL, ...PAIRS, isMuggins: true }),
]
