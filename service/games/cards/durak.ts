/*
 * Referees durak for two to four seats, with or without passing an attack on. Whose turn it is is
 * not stored: `turnOf` derives it from the cards on the table, the hands and the seats that have
 * passed. A move goes through `apply`, which lays a card or notes a refusal; once nobody can move,
 * it asks for a pause, after which `endBattle` clears the table, deals out new cards and opens the
 * next battle. States are copied, not changed in place, so an earlier step stays valid.
 */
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
  /**
   * Matched to `attack` by position: the card at index 1 here beats the attacking card at index 1.
   */
  defence: Hand
  /**
   * Set once the defender gives up; from then on nothing counts as unbeaten, and the others may go
   * on throwing in.
   */
  isTaking: boolean
  /** Seats that have nothing more to throw in. */
  passed: readonly number[]
  /** The defender may hand an attack on with a card of its rank. */
  mayPassOn: boolean
}

const FULL_HAND = 6
const BATTLE_MS = 1100
const TAKE = 'bid beru'
const ENOUGH = 'bid hva'

/** All seats, clockwise from this one. */
const around = ({ hands }: Pick<State, 'hands'>, from: number) => hands.map((_, step) => (from + step) % hands.length)
/**
 * A seat with an empty hand is out. Between battles this can only mean that the pack is empty too,
 * since hands are filled up first.
 */
const inGame = (state: Pick<State, 'hands'>, from: number) => around(state, from).filter(seat => state.hands[seat]![0])
/**
 * An empty hand in the middle of a battle does not end the game; the table has to be cleared
 * first.
 */
const isOver = (state: State) => state.attack.length === 0 && inGame(state, 0).length < 2
const unbeaten = (state: State) => (state.isTaking ? undefined : state.attack[state.defence.length])

/**
 * The first two seats with cards, counted from `from`, attack and defend. With one seat left both
 * roles fall to it, and with none to seat 0, so the fields stay valid when the game is over.
 */
function newBattle(state: Pick<State, 'hands' | 'pack' | 'trump' | 'mayPassOn'>, from: number): State {
  const [attacker = 0, defender = attacker] = inGame(state, from)
  return { ...state, attacker, defender, attack: [], defence: [], isTaking: false, passed: [] }
}

/** What a seat could throw in: ranks that lie on the table, and no more than the defender can answer. */
function throwable(state: State, seat: number): Hand {
  const { attack, defence, hands, defender } = state
  // Counts only cards still to be answered: with two attacks, one of them beaten, a defender
  // holding a single card gets no third.
  const hasRoom = attack.length < FULL_HAND && attack.length - defence.length < hands[defender]!.length
  if (seat === defender || !hasRoom || state.passed.includes(seat)) return []
  const lying = [...attack, ...defence].map(heightOf)
  return hands[seat]!.filter(card => attack.length === 0 || lying.includes(heightOf(card)))
}

/** Who is to move; nobody when the battle is decided. */
function turnOf(state: State): number | undefined {
  if (isOver(state)) return undefined
  // The defender answers first. Otherwise the attacker has priority, then the others clockwise;
  // seats with nothing to throw in are skipped without being asked.
  return unbeaten(state)
    ? state.defender
    : around(state, state.attacker).find(seat => throwable(state, seat).length > 0)
}

const nextDefender = (state: State) => inGame(state, state.defender + 1)[0]!

/** Only before anything is beaten, and to somebody who has cards enough. A trump that could do either beats. */
function passable(state: State): Hand {
  const { attack, defence, hands, defender, trump } = state
  const card = unbeaten(state)
  // The next seat must be able to answer the whole attack including the added card, so against one
  // card on the table it needs at least two.
  if (!state.mayPassOn || !card || defence.length > 0 || hands[nextDefender(state)]!.length <= attack.length) return []
  return hands[defender]!.filter(own => heightOf(own) === heightOf(card) && !beats(own, card, trump))
}

function cardsOf(state: State, seat: number): Hand {
  const card = unbeaten(state)
  return card ? state.hands[seat]!.filter(own => beats(own, card, state.trump)) : throwable(state, seat)
}

/**
 * The opening attack cannot be refused, so there it gives nothing.
 */
const refusalOf = (state: State) => (unbeaten(state) ? TAKE : state.attack.length > 0 ? ENOUGH : undefined)

function lay(before: State, seat: number, card: CardCode): Step<State> {
  // Passing on changes the roles before the line is chosen, so the former defender's card lands
  // among the attacks.
  const state = passable(before).includes(card) ? { ...before, attacker: seat, defender: nextDefender(before) } : before
  const line = seat === state.defender ? 'defence' : 'attack'
  const hands = state.hands.with(seat, without(state.hands[seat]!, [card]))
  // A beaten card brings a new rank to the table, so seats that had passed are asked again. The
  // event's `on` is the card's index in its line, read before the card is added.
  return {
    state: { ...state, hands, [line]: [...state[line], card], passed: line === 'defence' ? [] : state.passed },
    events: [['bmove', { cards: card, from: seat, line: line === 'attack' ? 0 : 1, on: [state[line].length] }]],
  }
}

/** The cards are taken or thrown away, and all draw, the defender last. */
function endBattle(state: State): Step<State> {
  const { defender, isTaking, trump, mayPassOn } = state
  const hands = [...state.hands]
  const pack = [...state.pack]
  if (isTaking) hands[defender] = [...hands[defender]!, ...state.attack, ...state.defence]
  const events: Told[] = [
    ['bflop', { cards: [...state.attack, ...state.defence].join(''), ...(isTaking && { to: defender }) }],
  ]
  for (const seat of [...around(state, state.attacker).filter(each => each !== defender), defender]) {
    // A hand of four draws two; a taker with six or more draws none. A short pack simply gives
    // what is left, the open trump last.
    const drawn = pack.splice(0, Math.max(0, FULL_HAND - hands[seat]!.length))
    hands[seat] = [...hands[seat]!, ...drawn]
    // The third element addresses the event to the drawing seat, so the others do not learn its
    // cards.
    if (drawn.length > 0) events.push(['bdraw', { cards: drawn.join(''), to: seat }, seat])
  }
  // A defender who has beaten everything attacks next; one who took is skipped.
  return { state: newBattle({ hands, pack, trump, mayPassOn }, defender + (isTaking ? 1 : 0)), events }
}

function offer(state: State, plno: number): Records {
  // A target is the line, 1 for defence and 0 for attack, then the index in it. With hearts as
  // trumps, s7 on the table and s9, d7 and h8 in hand, a passing game can offer "s9h8:B10,d7:B01".
  const target = unbeaten(state) ? `B1${state.defence.length}` : `B0${state.attack.length}`
  const cards = [
    [cardsOf(state, plno).join(''), target],
    [passable(state).join(''), `B0${state.attack.length}`],
  ]
    .flatMap(([codes, place]) => (codes ? `${codes}:${place}` : []))
    .join()
  const special = refusalOf(state) === TAKE ? 'beru' : refusalOf(state) && 'hvatit'
  return { on: { plno, ...(cards && { cards }) }, ...(special && { special }) }
}

const costOf = (card: CardCode, trump: string) => heightOf(card) + (suitOf(card) === trump ? 20 : 0)

const refereeOf = (mayPassOn: boolean): Referee<State> => ({
  start(seats, random) {
    const { hands, rest } = deal(random, 9, seats, FULL_HAND)
    const trump = suitOf(rest.at(-1)!)
    // The holder of the lowest trump starts. If no trump was dealt, all cards score -99 and one of
    // them is still picked, so a first seat is found.
    const lowestTrump = best(hands.flat(), card => (suitOf(card) === trump ? -heightOf(card) : -99))
    const first = hands.findIndex(hand => hand.includes(lowestTrump))
    return { state: newBattle({ hands, pack: rest, trump, mayPassOn }, first), events: [['event', 'newdeal']] }
  },
  legal(state, seat) {
    const refusal = refusalOf(state)
    return turnOf(state) === seat ? [...cardsOf(state, seat), ...passable(state), ...(refusal ? [refusal] : [])] : []
  },
  apply(state, seat, move) {
    const refused = move === TAKE ? { ...state, isTaking: true } : { ...state, passed: [...state.passed, seat] }
    const step = move.startsWith('bid ') ? { state: refused } : lay(state, seat, move)
    // With nobody to move the battle is decided; the pause leaves the cards in view until `resume`
    // clears them.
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
  // If the last hands emptied together nobody wins; otherwise all win but the seat still holding
  // cards.
  outcome: state => ({
    winners: inGame(state, 0).length === 0 ? [] : around(state, 0).filter(seat => !state.hands[seat]![0]),
  }),
  /** Plays its cheapest card, and keeps trumps and high cards while there is something to draw. */
  robot(state, seat, random) {
    const cards = [...cardsOf(state, seat), ...passable(state)]
    const refusal = refusalOf(state)
    // Only a defender can get here, as other seats are on turn only with a card to throw in.
    if (cards.length === 0) return TAKE
    // A little chance keeps three robots from handing the same cards round for ever.
    const costs = new Map(cards.map(card => [card, costOf(card, state.trump) + 3 * random()]))
    const card = best(cards, each => -costs.get(each)!)
    // The limit of 12 is tested without the random part, and only when throwing in: a defender who
    // can play a card never takes.
    return refusal === ENOUGH && state.pack.length > 0 && costOf(card, state.trump) > 12 ? ENOUGH : card
  },
})

const gameOf = (name: string, id: string, mayPassOn: boolean): HostedGame => ({
  name,
  code: 'RF',
  record: { id },
  referee: refereeOf(mayPassOn),
  standing: { conventions: `{Durak}; ${mayPassOn ? '{Perevodnoy}' : '{Durak_throwin}'}` },
  // Any `mp` but 2, 3 or 4, or none at all, gives three seats.
  withSettings: ({ mp }) => ({
    ...gameOf(name, id, mayPassOn),
    seats: [2, 3, 4].find(seats => seats === Number(mp)) ?? 3,
  }),
})

export const durak = gameOf('durak', 'DURAK', false)
export const passingDurak: HostedGame = { ...gameOf('passingdurak', 'DURAKP', true), isHidden: true }
