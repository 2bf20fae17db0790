import { beats, type CardCode } from '../../../src/cards/deal/cards'
import type { HostedGame, Records, Referee, Step, Told } from '../referee'
import { best, deal, dotted, type Hand, heightOf, publicHands, suitOf, without } from './pack'

interface State {
  hands: readonly Hand[]
  /** Drawn from the front; its last card lies open and names the trumps. */
  pack: Hand
  trump: string
  attacker: number
  defender: number
  /** Each attacking card is answered before the next one is thrown in. */
  attack: Hand
  defence: Hand
  isTaking: boolean
  /** Seats that have nothing more to throw in. */
  passed: readonly number[]
}

const FULL_HAND = 6
const BATTLE_MS = 1100
const TAKE = 'bid beru'
const ENOUGH = 'bid hva'

/** All seats, clockwise from this one. */
const around = ({ hands }: Pick<State, 'hands'>, from: number) => hands.map((_, step) => (from + step) % hands.length)
const inGame = (state: Pick<State, 'hands'>, from: number) => around(state, from).filter(seat => state.hands[seat]![0])
const isOver = (state: State) => state.attack.length === 0 && inGame(state, 0).length < 2
const unbeaten = (state: State) => (state.isTaking ? undefined : state.attack[state.defence.length])

function newBattle(state: Pick<State, 'hands' | 'pack' | 'trump'>, from: number): State {
  const [attacker = 0, defender = attacker] = inGame(state, from)
  return { ...state, attacker, defender, attack: [], defence: [], isTaking: false, passed: [] }
}

/** What a seat could throw in: ranks that lie on the table, and no more than the defender can answer. */
function throwable(state: State, seat: number): Hand {
  const { attack, defence, hands, defender } = state
  const hasRoom = attack.length < FULL_HAND && attack.length - defence.length < hands[defender]!.length
  if (seat === defender || !hasRoom || state.passed.includes(seat)) return []
  const lying = [...attack, ...defence].map(heightOf)
  return hands[seat]!.filter(card => attack.length === 0 || lying.includes(heightOf(card)))
}

/** Who is to move; nobody when the battle is decided. */
function turnOf(state: State): number | undefined {
  if (isOver(state)) return undefined
  return unbeaten(state)
    ? state.defender
    : around(state, state.attacker).find(seat => throwable(state, seat).length > 0)
}

function cardsOf(state: State, seat: number): Hand {
  const card = unbeaten(state)
  return card ? state.hands[seat]!.filter(own => beats(own, card, state.trump)) : throwable(state, seat)
}

const refusalOf = (state: State) => (unbeaten(state) ? TAKE : state.attack.length > 0 ? ENOUGH : undefined)

function lay(state: State, seat: number, card: CardCode): Step<State> {
  const line = seat === state.defender ? 'defence' : 'attack'
  const hands = state.hands.with(seat, without(state.hands[seat]!, [card]))
  return {
    state: { ...state, hands, [line]: [...state[line], card], passed: line === 'defence' ? [] : state.passed },
    events: [['bmove', { cards: card, from: seat, line: line === 'attack' ? 0 : 1, on: [state[line].length] }]],
  }
}

/** The cards are taken or thrown away, and all draw, the defender last. */
function endBattle(state: State): Step<State> {
  const { defender, isTaking, trump } = state
  const hands = [...state.hands]
  const pack = [...state.pack]
  if (isTaking) hands[defender] = [...hands[defender]!, ...state.attack, ...state.defence]
  const events: Told[] = [
    ['bflop', { cards: [...state.attack, ...state.defence].join(''), ...(isTaking && { to: defender }) }],
  ]
  for (const seat of [...around(state, state.attacker).filter(each => each !== defender), defender]) {
    const drawn = pack.splice(0, Math.max(0, FULL_HAND - hands[seat]!.length))
    hands[seat] = [...hands[seat]!, ...drawn]
    if (drawn.length > 0) events.push(['bdraw', { cards: drawn.join(''), to: seat }, seat])
  }
  return { state: newBattle({ hands, pack, trump }, defender + (isTaking ? 1 : 0)), events }
}

function offer(state: State, plno: number): Records {
  const target = unbeaten(state) ? `B1${state.defence.length}` : `B0${state.attack.length}`
  const cards = cardsOf(state, plno).join('')
  const special = refusalOf(state) === TAKE ? 'beru' : refusalOf(state) && 'hvatit'
  return { on: { plno, ...(cards && { cards: `${cards}:${target}` }) }, ...(special && { special }) }
}

const costOf = (card: CardCode, trump: string) => heightOf(card) + (suitOf(card) === trump ? 20 : 0)

const referee: Referee<State> = {
  start(seats, random) {
    const { hands, rest } = deal(random, 9, seats, FULL_HAND)
    const trump = suitOf(rest.at(-1)!)
    const lowestTrump = best(hands.flat(), card => (suitOf(card) === trump ? -heightOf(card) : -99))
    const first = hands.findIndex(hand => hand.includes(lowestTrump))
    return { state: newBattle({ hands, pack: rest, trump }, first), events: [['event', 'newdeal']] }
  },
  legal(state, seat) {
    const refusal = refusalOf(state)
    return turnOf(state) === seat ? [...cardsOf(state, seat), ...(refusal ? [refusal] : [])] : []
  },
  apply(state, seat, move) {
    const refused = move === TAKE ? { ...state, isTaking: true } : { ...state, passed: [...state.passed, seat] }
    const step = move.startsWith('bid ') ? { state: refused } : lay(state, seat, move)
    return turnOf(step.state) === undefined ? { ...step, pause: BATTLE_MS } : step
  },
  resume: endBattle,
  records(state, seat) {
    const { hands, pack, defender } = state
    if (seat !== undefined) {
      return { [`${seat}_cardhand`]: dotted(hands[seat]!), move: turnOf(state) === seat ? offer(state, seat) : '' }
    }
    return {
      state: 'cardplay',
      trump: state.trump,
      pack: pack.length > 1 ? `${pack.at(-1)},${pack.length}` : pack[0],
      battle: { except: defender, lines: [state.attack.join(''), state.defence.join('')] },
      hands: publicHands(hands, () => isOver(state)),
      bids: hands.map((_, each) => (state.isTaking && each === defender ? '{Itake}' : '')).join(),
    }
  },
  outcome: state => ({
    winners: inGame(state, 0).length === 0 ? [] : around(state, 0).filter(seat => !state.hands[seat]![0]),
  }),
  /** Plays its cheapest card, and keeps trumps and high cards while there is something to draw. */
  robot(state, seat, random) {
    const cards = cardsOf(state, seat)
    const refusal = refusalOf(state)
    if (cards.length === 0) return TAKE
    // A little chance keeps three robots from handing the same cards round for ever.
    const costs = new Map(cards.map(card => [card, costOf(card, state.trump) + 3 * random()]))
    const card = best(cards, each => -costs.get(each)!)
    return refusal === ENOUGH && state.pack.length > 0 && costOf(card, state.trump) > 12 ? ENOUGH : card
  },
}

export const durak: HostedGame = {
  name: 'durak',
  code: 'RF',
  record: { id: 'DURAK' },
  referee,
  standing: { conventions: '{Durak}; {Durak_throwin}' },
}
