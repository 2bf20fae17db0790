import type { Random } from '../../src/base/clock'
import { countBones, isDouble, openEnd, orient, type TailBones, writeTails } from '../../src/boardgames/domino/bones'
import type { HostedGame, Referee, Step, Told } from './referee'

interface State {
  hands: readonly (readonly string[])[]
  boneyard: readonly string[]
  tails: TailBones
  turn: number
  /** By seat; partners have the same. */
  score: readonly number[]
  goal: number
  isDealOver?: boolean
}

const PIPS = [...'0123456']
const HAND = 7
const GOAL = 50
const THINK_MS = 700
const COUNT_MS = 3500

const ALL_BONES = PIPS.flatMap(low => PIPS.filter(high => high >= low).map(high => low + high))

const weight = (bones: readonly string[]) => [...bones.join('')].reduce((sum, pip) => sum + Number(pip), 0)
/** By the lower pip: "...5.6.." is 35 and 46. */
const dotted = (hand: readonly string[]) =>
  PIPS.map(low => hand.flatMap(bone => (bone[0] === low ? bone[1] : [])).join('')).join('.')

/** Each bone of the seat to move that fits, with its tails. */
function choices({ hands, tails, turn }: State): { bone: string; tails: number[] }[] {
  const fits = (bone: string) => (countBones(tails) ? [0, 1].filter(tail => bone.includes(openEnd(tails, tail)!)) : [0])
  return hands[turn]!.map(bone => ({ bone, tails: fits(bone) })).filter(choice => choice.tails.length > 0)
}

const doublesOf = (state: State) => (countBones(state.tails) ? choices(state).filter(({ bone }) => isDouble(bone)) : [])
const isWon = ({ score, goal }: State) => score.some(points => points >= goal)
const nextSeat = (state: State): State => ({ ...state, turn: (state.turn + 1) % state.hands.length })

function deal(score: readonly number[], goal: number, turn: number, random: Random, given?: string[][]): Step<State> {
  const rest = ALL_BONES.filter(bone => !given?.flat().includes(bone))
  const boneyard = rest
    .map(bone => ({ bone, lot: random() }))
    .sort((a, b) => a.lot - b.lot)
    .map(({ bone }) => bone)
  const hands = score.map((_, seat) => given?.[seat] ?? boneyard.splice(0, HAND))
  return { state: { hands, boneyard, tails: [[], []], turn, score, goal }, events: [['event', 'newdeal']] }
}

/** The side that went out, or in a blocked game the lighter one, gets the pips that the other still holds. */
function count(state: State, events: Told[]): Step<State> {
  const held = [0, 1].map(side => weight(state.hands.filter((_, seat) => seat % 2 === side).flat()))
  const out = state.hands.findIndex(hand => hand.length === 0)
  const winner = out >= 0 ? out % 2 : Number(held[1]! < held[0]!)
  const gains = state.score.map((_, seat) => (seat % 2 === winner ? held[1 - winner]! : 0))
  const score = state.score.map((points, seat) => points + gains[seat]!)
  return {
    state: { ...state, score, isDealOver: true },
    events: [...events, ['scoreupdate', gains.join()]],
    pause: COUNT_MS,
  }
}

/** Who has no move draws or passes without being asked. */
function proceed(state: State, events: Told[]): Step<State> {
  const isBlocked = state.boneyard.length === 0 && state.hands.every((_, turn) => !choices({ ...state, turn })[0])
  if (isBlocked || state.hands.some(hand => hand.length === 0)) return count(state, events)
  return choices(state)[0] ? { state, events } : { state, events, pause: THINK_MS }
}

function play(state: State, bones: readonly { bone: string; tail: number }[]): Step<State> {
  const { turn: plno, hands } = state
  let { tails } = state
  const moves = bones.map(({ bone, tail }) => {
    const lying = orient(tails, tail, bone)
    tails = tails.with(tail, [...tails[tail]!, lying])
    return { tail, bone: lying, length: 2 * tails[tail]!.length }
  })
  const hand = hands[plno]!.filter(held => !bones.some(({ bone }) => bone === held))
  const told = moves.length > 1 ? { plno, moves } : { plno, ...moves[0] }
  return proceed(nextSeat({ ...state, tails, hands: hands.with(plno, hand) }), [['dominomove', told]])
}

/** `setup`: the first hands and the points to reach, "35,46 00,56 / 5". */
const referee: Referee<State> = {
  start(seats, random, { round, setup }) {
    const [hands, goal] = setup?.split('/').map(part => part.trim()) ?? []
    const given = hands ? hands.split(' ').map(hand => hand.split(',')) : undefined
    return deal(Array<number>(seats).fill(0), Number(goal) || GOAL, round % seats, random, given)
  },

  legal(state, seat) {
    if (seat !== state.turn || state.isDealOver) return []
    const moves = choices(state).flatMap(({ bone, tails }) => tails.map(tail => `${bone} ${tail}`))
    return doublesOf(state).length > 1 ? [...moves, 'twodoubles'] : moves
  },

  allows: (_state, _seat, move) => move === 'checkposition',

  apply(state, seat, move) {
    if (move === 'checkposition') return { state, events: [['dominotails', writeTails(state.tails), seat]] }
    if (move === 'twodoubles')
      return play(
        state,
        doublesOf(state).map(({ bone, tails }) => ({ bone, tail: tails[0]! })),
      )
    return play(state, [{ bone: move.slice(0, 2), tail: Number(move[3]) }])
  },

  resume(state, random) {
    const { turn: plno, hands, score, goal } = state
    if (state.isDealOver) return isWon(state) ? { state } : deal(score, goal, plno, random)
    const [drawn, ...boneyard] = state.boneyard
    if (!drawn) return proceed(nextSeat(state), [['dominopass', { plno }]])
    return proceed({ ...state, boneyard, hands: hands.with(plno, [...hands[plno]!, drawn]) }, [
      ['dominodraw', { plno }],
    ])
  },

  records(state, seat) {
    const { hands, boneyard, turn, isDealOver } = state
    if (seat === undefined) {
      const shown = hands.map((hand, at) => [`${at}_cardhand`, isDealOver ? dotted(hand) : `?${hand.length}`])
      return {
        ...Object.fromEntries(shown),
        pack: boneyard.length > 0 ? `,?${boneyard.length}` : '',
        dominotails: writeTails(state.tails),
        score: state.score.join(),
        arrows: isDealOver ? '' : String(turn),
      }
    }
    const offered = seat === turn && !isDealOver ? choices(state) : []
    const cards = offered.map(({ bone, tails }) => `${bone}:${tails.join('+')}`).join()
    return {
      [`${seat}_cardhand`]: dotted(hands[seat]!),
      move: cards && { on: { plno: seat, cards }, doubles: doublesOf(state).length },
    }
  },

  outcome: ({ score, goal }) => ({ winners: [...score.keys()].filter(seat => score[seat]! >= goal) }),

  /** The heaviest bone goes first. */
  robot(state) {
    const [best] = choices(state).sort((one, another) => weight([another.bone]) - weight([one.bone]))
    return doublesOf(state).length > 1
      ? 'twodoubles'
      : `${best!.bone} ${best!.tails[countBones(state.tails) % best!.tails.length]}`
  },
}

const common = { code: 'D', referee, moveTime: 60 } as const

export const DOMINO_GAMES: readonly HostedGame[] = [
  { ...common, name: 'domino4', record: { id: 'DOMINO4', chainid: 'domino-classic', pairs: 1 } },
  { ...common, name: 'domino', seats: 2, record: { id: 'DOMINO', chainid: 'domino-classic' } },
]
