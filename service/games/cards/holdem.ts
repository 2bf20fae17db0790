/*
 * Runs no-limit hold'em and Omaha on top of the betting functions of holdem-deal. A deal goes from
 * `newDeal` through `act` and `passTurn` until nobody must act; then each `resume` opens a street,
 * gives the pot, clears the table or starts the next deal, as `phase` tells. The inner functions
 * change the state in place, so `apply`, `aside` and `resume` clone it before calling them. Public
 * records hide the hands until a showdown, while private ones give a seat its own cards and
 * buttons.
 */
import type { Random } from '../../../src/base/clock'
import { esc } from '../../../src/base/markup'
import { clamp, sum } from '../../../src/base/numbers'
import type { HostedGame, Records, Referee, Step, Told } from '../referee'
import {
  type Betting,
  BIG,
  bank,
  bestHand,
  choices,
  highest,
  inCents,
  live,
  mustAct,
  nextSeat,
  payUpTo,
  type Seat,
  winnings,
} from './holdem-deal'
import { best, deal, type Hand } from './pack'

interface State extends Betting {
  /** "street": the bets are being gathered; "shown": the pot has been given; "collect": the table is bare. */
  phase: 'bet' | 'street' | 'shown' | 'collect' | 'over'
  /** Cards in a hand. */
  holes: number
  button: number
  dealsLeft: number
  pack: Hand
  names: readonly string[]
  players: string
  combines: string[]
  log: string[]
  tokens: string[]
  cashBefore: string
  dealproto: string
}

const BUY = { min: 400, max: 2000, value: 1000, precision: 1, avail: 5000, currsymbol: 'DEMO' }
const DEALS = 30

/**
 * One bit for each seat: seats 0 and 2 give 5.
 */
const mask = ({ seats }: State, isMeant: (seat: Seat) => boolean) =>
  sum(seats.map((seat, at) => (isMeant(seat) ? 1 << at : 0)))
/**
 * Hands also open before the board is complete, once fewer than two live seats have chips left and
 * no more betting is possible.
 */
const isShowdown = (state: State) =>
  live(state).length > 1 &&
  (state.phase === 'shown' || (state.phase === 'street' && live(state).filter(({ stack }) => stack).length < 2))
/**
 * Chips may be added only while they cannot change the betting: outside the deal, or once the pot
 * has been given.
 */
const mayBuy = (state: State, seat: Seat) =>
  seat.stack < BUY.max && (seat.cards.length === 0 || state.phase === 'shown')

/**
 * "Two Pair" becomes "{Poker_twopair}".
 */
const nameOf = (own: Hand, board: Hand) => `{Poker_${bestHand(own, board).name.toLowerCase().replaceAll(' ', '')}}`

function note(state: State, at: number, text: string, amount: number): void {
  state.log.push(`${esc(state.names[at] ?? '')}: ${text}${amount ? ` <b>${amount}</b>` : ''}`)
}

function newDeal(state: State, random: Random): Step<State> {
  const plays = ({ stack, sitsOut }: Seat) => stack > 0 && !sitsOut
  // Tested before it is lowered, so a count of 3 gives exactly three deals. Too few seats with
  // chips that are not sitting out also end the game.
  if (state.dealsLeft-- === 0 || state.seats.filter(plays).length < 2) return { state: { ...state, phase: 'over' } }
  const { hands, rest } = deal(random, 13, state.seats.length, state.holes)
  state.seats.forEach((seat, at) => (seat.cards = plays(seat) ? hands[at]! : []))
  state.button = nextSeat(state, state.button, plays)
  Object.assign(state, {
    pack: rest,
    log: [],
    tokens: [state.holes === 2 ? 'GNLNH' : `GNLO${state.holes}`],
    leastRaise: BIG,
  })
  // Has to be read before the blinds are paid, since the deal's protocol starts from these stacks.
  state.cashBefore = state.seats.map(({ stack }) => stack).join()
  // With two players the button itself pays the small blind.
  const small = live(state).length === 2 ? state.button : nextSeat(state, state.button, plays)
  // Pointing at the big blind makes `passTurn` begin with the seat after it. Blinds do not count
  // as acting, so the big blind can still raise when all others just call.
  state.turn = nextSeat(state, small, plays)
  state.tokens.push(
    `${small}B${payUpTo(state.seats[small]!, BIG / 2)}`,
    `${state.turn}B${payUpTo(state.seats[state.turn]!, BIG)}`,
  )
  return passTurn(state, [['event', 'newdeal']])
}

function act(state: State, move: string, events: Told[]): Step<State> {
  const { turn } = state
  const seat = state.seats[turn]!
  const before = highest(state)
  // "call" carries no number and so falls back to the highest bet; the stack caps either kind of
  // payment.
  const paid = move === 'fold' ? 0 : payUpTo(seat, Number(move.split(' ')[1]) || before)
  const action = move === 'fold' ? 'fold' : seat.bet > before ? 'raise' : paid ? 'call' : 'check'
  if (action === 'fold') seat.cards = []
  if (action === 'raise') {
    // An all-in below the full raise does not lower the minimum: after a raise from 12.5 to 50 it
    // stays 37.5, even if someone then goes all-in for 60.
    state.leastRaise = Math.max(state.leastRaise, seat.bet - before)
    // A raise changes the price, so calls and bets chosen ahead are dropped. "check" may stay, as
    // it turns into a fold.
    for (const other of state.seats) if (other.pre !== 'check') other.pre = ''
  }
  // Moves that cost nothing keep the old label, which still describes the bet lying in front of
  // the seat.
  Object.assign(seat, { hasActed: true, pre: '', action: paid ? action : seat.action })
  note(state, turn, `{poker_${action}}`, action === 'raise' ? seat.bet : paid)
  state.tokens.push(`${turn}${{ fold: 'F', raise: 'B', call: 'C', check: 'H' }[action]}${paid || ''}`)
  const word = action[0]!.toUpperCase() + action.slice(1)
  return passTurn(state, [...events, ['bet', turn % 2 ? `${turn} ${word}` : { plno: turn, text: word }]])
}

function passTurn(state: State, events: Told[]): Step<State> {
  state.turn = nextSeat(state, state.turn, seat => mustAct(state, seat))
  state.phase = state.turn < 0 ? 'street' : 'bet'
  if (state.turn < 0) return { state, events, pause: 1000 }
  // Reads the seat from `state.turn`, so the turn must have been set first.
  const { call, mayRaise, ofPot } = choices(state)
  const moves = { check: call ? 'fold' : 'call', call: 'call', bet: mayRaise ? `bet ${ofPot(1)}` : 'call' }
  const { pre } = state.seats[state.turn]!
  // May run through several seats that decided ahead, collecting their events into one step. It
  // comes to an end because `act` clears each choice it uses.
  return pre ? act(state, moves[pre as keyof typeof moves], events) : { state, events }
}

function nextStreet(state: State): Step<State> {
  state.tokens.push(`P${bank(state)}`)
  // The bets go back to 0 but `paid` stays, as the side pots are worked out from it.
  for (const seat of state.seats) Object.assign(seat, { bet: 0, hasActed: false, action: '', pre: '' })
  if (live(state).length === 1 || state.board.length === 5) return givePot(state)
  // The pack is not shortened; the board's length serves as the position in it. An empty board
  // takes cards 0 to 2, then come card 3 and card 4.
  const cards = state.pack.slice(state.board.length, Math.max(3, state.board.length + 1))
  state.tokens.push(`F${cards.join('')}`)
  // Starting from the button gives the first move to the next live seat. When all but one are
  // all-in nobody must act, so the streets follow each other with only pauses between.
  return passTurn({ ...state, board: [...state.board, ...cards], turn: state.button, leastRaise: BIG }, [])
}

function givePot(state: State): Step<State> {
  const won = winnings(state)
  // Must come before `isShowdown` is asked, which reads the phase.
  state.phase = 'shown'
  const shown = state.seats.map(({ cards }) => (isShowdown(state) ? cards : []))
  state.combines = state.seats.map((seat, at) => {
    seat.stack = inCents(seat.stack + won[at]!)
    if (won[at]) note(state, at, '{poker_wins}', won[at]!)
    const name = shown[at]!.length > 0 ? encodeURIComponent(nameOf(seat.cards, state.board)) : ''
    // A winner gets the name of its hand, or "+" and the amount, encoded, if no cards were shown;
    // a loser who showed has the name in brackets.
    return won[at] ? name || `%2B${won[at]}` : name && `[${name}]`
  })
  state.dealproto = new URLSearchParams({
    game: 'poker',
    plrs: state.players,
    cash: state.cashBefore,
    btn: String(state.button),
    bb: String(BIG),
    hands: shown.map(cards => cards.join('')).join(),
    p: [...state.tokens, `C${state.combines}`].join('-'),
  }).toString()
  return { state, pause: isShowdown(state) ? 5000 : 2000 }
}

function offer(state: State): Records {
  // With blinds of 6.25 and 12.5 and the next seat to act, the call is 12.5 and the least raise
  // 25. A pot raise goes to 12.5 + round(18.75 + 12.5) = 43.5.
  const { call, min, max, ofPot, mayRaise } = choices(state)
  const buttons = [
    [min, 'min'],
    [ofPot(0.5), '½'],
    [ofPot(1), 'Pot'],
    [max, 'All-In'],
  ]
  // With only an all-in possible, `min` equals `max` and there is nothing to slide.
  const raising = min < max ? { slider: { min, max, value: min, precision: 1 }, buttons } : {}
  return { fold: 1, callcheck: call || '{Poker_check}', ...(mayRaise && { raise: min, ...raising }) }
}

function publicRecords(state: State): Records {
  const { seats, board, phase, holes } = state
  // `paid` includes the bets of this round, which are listed apart, so they are taken off here.
  const pot = bank(state) - sum(seats.map(({ bet }) => bet))
  const hands = seats.map(({ cards }, seat) => [
    `${seat}_cardhand`,
    isShowdown(state) || cards.length === 0 ? cards.join('') : `?${holes}`,
  ])
  return {
    poker: { phase: phase === 'street' && isShowdown(state) ? 'allins' : phase },
    pokerstate: phase === 'shown' ? 'pausedeal' : phase,
    dealerbutton: state.button,
    indeal:
      phase === 'shown'
        ? mask(state, ({ cards, stack }) => cards.length * stack > 0)
        : mask(state, ({ cards }) => cards.length > 0),
    outs: mask(state, ({ sitsOut }) => sitsOut),
    cash: seats.map(({ stack }) => stack).join(),
    bets: seats
      .map(({ bet, stack, action }) => (bet ? `${action || 'blind'}${stack ? '' : ' All-In'} ${bet}` : ''))
      .join(),
    pot: pot ? { bank: pot } : '',
    flops: board.length > 0 ? [board.join('')] : '',
    ...Object.fromEntries(hands),
    combines: state.combines.join(),
    deallog: state.log.join('<br>'),
    dealproto: state.dealproto,
  }
}

function privateRecords(state: State, at: number): Records {
  const seat = state.seats[at]!
  // A capital marks the choice made ahead: "kCp" means that the seat will call.
  const letters = [
    ['k', 'check'],
    ['c', 'call'],
    ['p', 'bet'],
  ].map(([letter, pre]) => (seat.pre === pre ? letter!.toUpperCase() : letter))
  const isWaiting = state.phase === 'bet' && state.turn !== at && seat.cards.length > 0 && seat.stack > 0
  return {
    [`${at}_cardhand`]: seat.cards.join(''),
    prebuttons: isWaiting ? letters.join('') : '',
    move: state.phase === 'bet' && state.turn === at ? offer(state) : '',
  }
}

/** No-limit hold'em and Omaha for play money. A setup gives the stacks and the number of deals: "1000,0,500 / 3". */
const referee = (holes: number): Referee<State> => ({
  start(count, random, { round, setup = '', names = [], players = '' }) {
    // "1000,0,500 / 3" gives three stacks and three deals. An empty setup leaves both to the
    // defaults; a stack of 0 is kept, and only absent ones become 1000.
    const [stacks = [], [deals = DEALS] = []] = setup
      .split('/')
      .filter(Boolean)
      .map(part => part.split(',').map(Number))
    const seats = Array.from({ length: count }, (_, at) => ({
      stack: stacks[at] ?? BUY.value,
      bet: 0,
      paid: 0,
      cards: [],
      hasActed: false,
      action: '',
      pre: '',
      sitsOut: false,
    }))
    // The button starts one seat early because `newDeal` moves it on: in round 0 it lands on seat
    // 0, if that seat plays.
    const table = {
      seats,
      holes,
      names,
      players,
      dealsLeft: deals,
      button: (round + count - 1) % count,
      turn: -1,
      leastRaise: BIG,
    }
    const records = { board: [], pack: [], combines: [], log: [], tokens: [], cashBefore: '', dealproto: '' }
    return newDeal({ ...table, ...records, phase: 'collect' }, random)
  },
  verbs: ['iamback'],
  // Bets are not listed, since their amounts vary; `allows` checks them instead.
  legal: (state, seat) => (state.phase === 'bet' && state.turn === seat ? ['call', 'fold'] : []),
  allows(state, seat, move) {
    if (state.phase !== 'bet' || state.turn !== seat || !/^bet \d+(?:\.\d\d?)?$/.test(move)) return false
    // Both ends count, so a stack too short for a full raise can still go all-in, as `min` is then
    // equal to `max`.
    const { min, max, mayRaise } = choices(state)
    return mayRaise && Number(move.slice(4)) >= min && Number(move.slice(4)) <= max
  },
  apply: (state, _, move) => act(structuredClone(state), move, []),
  aside(before, at, move) {
    const state = structuredClone(before)
    const seat = state.seats[at]!
    // Both signs part the words: "pre call.1" sets a call ahead, and any other ending clears it.
    const [verb, what = '', on] = move.split(/[ .]/)
    if (verb === 'webaskbuy') return { state, reply: mayBuy(state, seat) ? BUY : { ok: true } }
    // Takes effect with the next deal, when `newDeal` looks at it; a bare "iamback" ends the
    // sitting out.
    if (verb === 'sitoutnexthand' || verb === 'iamback') seat.sitsOut = what === '1'
    else if (verb === 'pre' && /^(check|call|bet)$/.test(what) && state.turn !== at) seat.pre = on === '1' ? what : ''
    else if (verb === 'webbuy' && mayBuy(state, seat) && Number(what) >= BUY.min && Number(what) <= BUY.max)
      seat.stack += Number(what)
    else return undefined
    return { state }
  },
  resume(before, random) {
    const state = structuredClone(before)
    if (state.phase === 'street') return nextStreet(state)
    if (state.phase === 'collect') return newDeal(state, random)
    // Reached after the pot is given. Clearing `paid` empties the bank, and the bare table stays
    // for a moment before the next resume deals.
    for (const seat of state.seats) Object.assign(seat, { cards: [], paid: 0 })
    return { state: { ...state, phase: 'collect', board: [], combines: [] }, pause: 900 }
  },
  records: (state, at) => (at === undefined ? publicRecords(state) : privateRecords(state, at)),
  robot(state, _, random) {
    const { call, mayRaise, ofPot } = choices(state)
    const lot = random()
    // One draw decides everything: below 0.14 it raises if calling is cheap. Facing a bet it folds
    // above 0.75, or above 0.45 when the call is over 37.5; a free check is never folded.
    if (mayRaise && lot < 0.14 && call <= BIG) return `bet ${ofPot(0.5)}`
    return call > 0 && lot > (call > 3 * BIG ? 0.45 : 0.75) ? 'fold' : 'call'
  },
  // Names a single seat, even when the largest stacks are equal.
  outcome: ({ seats }) => ({ winners: [seats.indexOf(best(seats, ({ stack }) => stack))] }),
})

/** Cards in a hand, by the rule that the form of a new table names. */
const HOLES = new Map(Object.entries({ TEXAS: 2, OMAHA4: 4, OMAHA5: 5 }))

function table(name: string, seats: number, holes = 2): HostedGame {
  const ptype = holes === 2 ? 'NLH' : `OMAHA${holes}`
  return {
    name,
    code: 'P',
    seats,
    referee: referee(holes),
    moveTime: 40,
    record: { chainid: `poker-${ptype.toLowerCase()}`, pokermoney: 'cash', currsymbol: 'DEMO' },
    standing: { rules: { ptype }, blinds: { big: BIG }, ...(holes > 2 && { title: '{Omaha}' }) },
    withSettings({ pokerrule = 'TEXAS', mp }) {
      const asked = HOLES.get(pokerrule)
      // Ten hands of five would leave no cards for the board.
      const most = asked === 5 ? 9 : 10
      // An unknown rule gives no table. "1x1" means two seats, a missing or unreadable number
      // keeps this table's own count, and others are brought into range.
      return asked ? table(name, mp === '1x1' ? 2 : clamp(Number(mp) || seats, 2, most), asked) : undefined
    },
  }
}

export const HOLDEM_GAMES = [
  table('poker', 6),
  table('poker9', 9),
  ...[table('poker2', 2), table('poker10', 10), table('omaha', 6, 4)].map(game => ({ ...game, isHidden: true })),
]
