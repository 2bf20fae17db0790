/*
 * Referees preferans for three seats, deal after deal, until the pools are full. A deal runs from
 * the auction through talon, discard and final contract to the defenders' answers and the card
 * play; a misère goes from the discard straight to play, and a deal that all pass goes there from
 * the auction. `legal` lists the moves of a phase and `apply` makes them, while `resume` carries
 * on from the phases in which nobody has a move. `count` closes each deal by writing it to the
 * sheet. States are replaced and not changed, so `playedOut` can try out the rest of a deal
 * without touching the real one.
 */
import type { Random } from '../../../src/base/clock'
import { cardCodes, readHand } from '../../../src/cards/deal/cards'
import type { HostedGame, Records, Referee, Step } from '../referee'
import { deal, dotted, type Hand, publicHands, without } from './pack'
import { balances, EMPTY_SHEET, FULL_POOL, poolText, poolTotal, type Sheet, writeDeal } from './pool'
import { dangers, discard, likelyTricks, trumpOf } from './preferans-robot'
import {
  cardOffer,
  cardToLose,
  cardToWin,
  isPlayedOut,
  type Play,
  playable,
  playCard,
  playRecords,
  startPlay,
  tricksLeft,
} from './tricks'

/**
 * Nobody moves in "talon" and "dealcompleted"; only `resume` leads out of them.
 */
type Phase = 'bidding' | 'talon' | 'discard' | 'bidfinal' | 'whist' | 'whisttype' | 'cardplay' | 'dealcompleted'

interface State {
  phase: Phase
  number: number
  /**
   * Carried from deal to deal with the number and the last deal; all else starts afresh.
   */
  sheet: Sheet
  /** Speaks and leads first. */
  eldest: number
  /**
   * Not kept up during card play, where `play.turn` counts.
   */
  turn: number
  /**
   * Stays at the ten cards of each seat while `play.hands` shrinks, so that the finished deal can
   * be shown whole.
   */
  hands: readonly Hand[]
  talon: Hand
  calls: readonly { seat: number; code: string }[]
  /** The highest bid, and later the contract. */
  bid?: { seat: number; code: string }
  /** "whist" or "pass", by seat. */
  answers: readonly string[]
  /** The defenders' cards lie on the table. */
  isOpen: boolean
  /**
   * Missing until the cards are played, and so also when nobody whists.
   */
  play?: Play
  lastdeal?: Records | undefined
}

const MISERE = 'miser'
/**
 * Strains rise within a level, so the ladder runs s6, c6, d6, h6, n6, s7 and so on. Comparing bids
 * means comparing places in it.
 */
const levelsOf = (...levels: number[]) => levels.flatMap(level => [...'scdhn'].map(strain => strain + level))
/** The misère stands between the games of eight and of nine. */
const LADDER = [...levelsOf(6, 7, 8), MISERE, ...levelsOf(9, 10)]
const TALON_MS = 2500
const LAST_TRICK_MS = 1500
const RESULT_MS = 4000

const after = (seat: number) => (seat + 1) % 3
/**
 * NaN for "pass" and "miser", so any comparison with a number fails for them.
 */
const levelOf = (code: string) => Number(code.slice(1))
/** Records write the ten as 0. */
const onWire = (code: string) => code.replace('10', '0')
const lastCall = (state: State, seat: number) => state.calls.findLast(call => call.seat === seat)?.code
const whistersOf = (state: State) => [0, 1, 2].filter(seat => state.answers[seat] === 'whist')
const isMisere = (state: State) => state.bid?.code === MISERE

/** A lone whister who plays openly plays both hands. */
function playerOf(state: State, hand: number): number {
  // With two whisters, or none as at a misère, each seat plays its own cards.
  const [whister, other] = whistersOf(state)
  return state.isOpen && whister !== undefined && other === undefined && hand !== state.bid?.seat ? whister : hand
}

/**
 * A setup counts only if it has exactly ten, ten, ten and two cards; otherwise 32 cards are
 * shuffled. The state is built from nothing but the number, sheet and last deal, which drops the
 * old bid and play.
 */
function newDeal(before: Pick<State, 'number' | 'sheet' | 'lastdeal'>, random: Random, setup = ''): Step<State> {
  const given = setup.split(' ').map(text => readHand(text).cards)
  const isWhole = given.map(hand => hand.length).join() === '10,10,10,2'
  const { hands, rest } = isWhole ? { hands: given.slice(0, 3), rest: given[3]! } : deal(random, 8, 3, 10)
  const eldest = before.number % 3
  const { sheet, lastdeal } = before
  const fresh = { hands, talon: rest, calls: [], answers: ['', '', ''], isOpen: false }
  const state: State = { ...fresh, phase: 'bidding', number: before.number + 1, sheet, lastdeal, eldest, turn: eldest }
  return { state, events: [['event', 'newdeal']], isFresh: true }
}

/** Bids go up one step at a time. A misère can only be a seat's first call, and its last. */
function legalCalls(state: State): string[] {
  const before = lastCall(state, state.turn)
  // Without a bid the index is -1 and the whole ladder is open. After n8 the next contract is s9,
  // with the misère in between for a seat that has not called yet.
  const higher = LADDER.slice(LADDER.indexOf(state.bid?.code ?? '') + 1)
  const next = before === MISERE ? undefined : higher.find(code => code !== MISERE)
  return [...(next ? [next] : []), ...(!before && higher.includes(MISERE) ? [MISERE] : []), 'pass']
}

function call(before: State, code: string): Step<State> {
  const made = { seat: before.turn, code }
  const state = { ...before, calls: [...before.calls, made], ...(code !== 'pass' && { bid: made }) }
  // The turn skips seats that have passed and the highest bidder. If nobody is left the auction is
  // over, and without any bid the deal is played with the talon left aside.
  const turn = [after(made.seat), after(after(made.seat))].find(
    seat => lastCall(state, seat) !== 'pass' && seat !== state.bid?.seat,
  )
  if (turn !== undefined) return { state: { ...state, turn } }
  return state.bid ? { state: { ...state, phase: 'talon', turn: state.bid.seat }, pause: TALON_MS } : toPlay(state)
}

function toPlay(state: State): Step<State> {
  // The first letter is the trump suit; "n", the "m" of a misère and the empty text of a passed
  // deal name no suit.
  const play = startPlay(state.hands, state.eldest, state.bid?.code.charAt(0) ?? '', true)
  return { state: { ...state, phase: 'cardplay', play }, events: [['event', 'startplay']] }
}

function answerWhist(before: State, answer: string): Step<State> {
  const state = { ...before, answers: before.answers.with(before.turn, answer), turn: after(before.turn) }
  // The answers start to the left of the declarer, so both defenders have spoken when the turn is
  // back at the declarer. Two whisters play closed without being asked.
  if (state.turn !== state.bid!.seat) return { state }
  const [whister, other] = whistersOf(state)
  if (whister === undefined) return count(state)
  return other === undefined ? { state: { ...state, phase: 'whisttype', turn: whister } } : toPlay(state)
}

/**
 * Must run once for a deal, as the sheet adds up; the change of phase sees to that.
 */
function count(state: State): Step<State> {
  const { bid, play, number, hands } = state
  const level: number | typeof MISERE | undefined = bid && (isMisere(state) ? MISERE : levelOf(bid.code))
  const game = bid && level ? { declarer: bid.seat, level, whisters: whistersOf(state) } : undefined
  const sheet = writeDeal(state.sheet, number, { game, won: play?.won })
  const taken = bid && play?.won[bid.seat]
  // Eight bid and seven taken gives -1; a misère with two tricks gives -2. If the cards were not
  // played the contract counts as just made.
  const over = taken === undefined ? 0 : level === MISERE ? -taken : taken - Number(level)
  const lastdeal = {
    deal: hands.map(dotted).join(' '),
    number,
    contract: bid ? bid.seat + onWire(bid.code) : 'pass',
    ...(bid && { declarer: bid.seat, result: over === 0 ? '=' : over > 0 ? `+${over}` : String(over) }),
  }
  const events = [['event', 'findeal'] as const]
  return { state: { ...state, phase: 'dealcompleted', sheet, lastdeal }, events, isFresh: true, pause: RESULT_MS }
}

/** The totals that the declarer may claim, from the second trick on. */
function claimable({ phase, play, bid }: State, seat: number): number[] {
  // With three tricks won and four to come the totals are 3 to 7. The declarer need not be on
  // turn.
  if (phase !== 'cardplay' || seat !== bid?.seat || !play?.lastTrick.length || isPlayedOut(play)) return []
  return Array.from({ length: tricksLeft(play) + 1 }, (_, more) => play.won[seat]! + more)
}

/**
 * Lets the robot play all hands to the end, one card for each call.
 */
function playedOut(state: State): Play {
  const play = state.play!
  return isPlayedOut(play)
    ? play
    : playedOut({ ...state, play: playCard(play, robot(state, playerOf(state, play.turn))).play })
}

/** Nobody is asked: a claim stands when robots would do no worse with the declarer's cards. */
function soundClaims(state: State, seat: number): number[] {
  // If robots would end with five tricks out of 3 to 7, then 3, 4 and 5 are sound, but at a misère
  // 5, 6 and 7. Without claimable totals nothing is played out.
  const totals = claimable(state, seat)
  const taken = totals.length > 0 ? playedOut(state).won[seat]! : 0
  return totals.filter(total => (isMisere(state) ? total >= taken : total <= taken))
}

function claim(state: State, seat: number, tricks: number): Step<State> {
  if (!soundClaims(state, seat).includes(tricks)) return { state, events: [['toast', '{Bridge_claimdeclined}', seat]] }
  const play = state.play!
  const defender = whistersOf(state)[0] ?? after(seat)
  // Tricks not claimed go to the first whister, or to the next seat when there is none, so that
  // the sum stays ten. With three won and four left, a claim of five gives two away.
  const rest = claimable(state, seat).at(-1)! - tricks
  const won = play.won.with(seat, tricks).with(defender, play.won[defender]! + rest)
  const step = count({ ...state, play: { ...play, won } })
  return { ...step, events: [['claimaccepted', { tricks }], ...(step.events ?? [])] }
}

/** "2..!??": the lowest total, then a mark for each: sound, the best sound one, doubtful. */
function claimText(state: State, seat: number): string {
  const [totals, sound] = [claimable(state, seat), soundClaims(state, seat)]
  // The best claim is the highest sound one, at a misère the lowest: totals 3 to 7 with five
  // expected read "3..!??" or "3??!..".
  const best = sound.at(isMisere(state) ? 0 : -1)
  return (totals[0] ?? '') + totals.map(total => (total === best ? '!' : sound.includes(total) ? '.' : '?')).join('')
}

function legal(state: State, seat: number): readonly string[] {
  const { phase, play, bid } = state
  // Comes before the check of `state.turn`, which is out of date here, and asks who plays the
  // hand, since one whister may hold two.
  if (phase === 'cardplay') return playerOf(state, play!.turn) === seat ? playable(play!) : []
  if (seat !== state.turn) return []
  if (phase === 'bidding') return legalCalls(state).map(code => `bid ${code}`)
  if (phase === 'whist') return ['dialog whist', 'dialog pass']
  if (phase === 'whisttype') return ['dialog light', 'dialog dark']
  if (phase === 'bidfinal') {
    // The contract may be the bid itself or anything higher except the misère.
    return LADDER.slice(LADDER.indexOf(bid!.code)).flatMap(code => (code === MISERE ? [] : `bid ${code}`))
  }
  const hand = phase === 'discard' ? state.hands[seat]! : []
  // Both orders of a pair are listed, so twelve cards give 132 moves. The comma at the end belongs
  // to the move.
  return hand.flatMap(one => without(hand, [one]).map(other => `${one},${other},`))
}

function apply(state: State, seat: number, move: string): Step<State> {
  const word = move.split(' ')[1] ?? ''
  // Comes before the phases, where it would be taken for a card.
  if (move.startsWith('claim ')) return claim(state, seat, Number(word))
  switch (state.phase) {
    case 'bidding':
      return call(state, word)
    case 'discard': {
      const hands = state.hands.with(seat, without(state.hands[seat]!, cardCodes(move)))
      // A misère has no final bid and no whist, and its defenders always play openly.
      return isMisere(state)
        ? toPlay({ ...state, hands, isOpen: true })
        : { state: { ...state, hands, phase: 'bidfinal' } }
    }
    case 'bidfinal':
      return { state: { ...state, bid: { seat, code: word }, phase: 'whist', turn: after(seat) } }
    case 'whist':
      return answerWhist(state, word)
    case 'whisttype':
      return toPlay({ ...state, isOpen: word === 'light' })
    default: {
      const { play, events } = playCard(state.play!, move, hand => playerOf(state, hand))
      // The finished play stays in the state, so the last trick can be seen until `resume` counts
      // the deal.
      return { state: { ...state, play }, events, ...(isPlayedOut(play) && { pause: LAST_TRICK_MS }) }
    }
  }
}

const STATES: Partial<Record<Phase, string>> = { talon: 'widow', discard: 'drop', whisttype: 'whist' }

function publicRecords(state: State): Records {
  const { phase, play, bid, calls, eldest } = state
  const isDone = phase === 'dealcompleted'
  const isBidding = phase === 'bidding'
  // Until then the highest bid may still be raised, so it is not given out as the contract.
  const isDeclared = !['bidding', 'talon', 'discard', 'bidfinal'].includes(phase)
  // A declarer who leads does so before the defenders open their cards.
  const hasLed = !!play && (eldest !== bid?.seat || play.hands.flat().length < 30)
  // The declarer's cards stay closed until the deal is done.
  const isShown = (seat: number) => isDone || (state.isOpen && hasLed && seat !== bid?.seat)
  const said = (seat: number) => (isBidding && seat === state.turn ? '' : onWire(lastCall(state, seat) ?? ''))
  const ordered = (seat: number) =>
    ['discard', 'bidfinal', 'whist'].includes(phase) && seat === bid?.seat ? onWire(bid.code) : ''
  // The declarer's is the contract.
  const role = (seat: number) => (bid ? state.answers[seat] : 'pass')
  return {
    state: STATES[phase] ?? phase,
    deal: { number: state.number, dealer: (eldest + 2) % 3 },
    contract: isDeclared && bid ? bid.seat + onWire(bid.code) : '',
    dealinitial: isDeclared && !bid ? 'pass/1' : '',
    cardmoves: '',
    ...(play && !isDone && playRecords(play)),
    hands: publicHands(isDone ? state.hands : (play?.hands ?? state.hands), isShown),
    talon: phase === 'talon' ? state.talon.join('') : isBidding ? String(state.talon.length) : '',
    // Seats that have passed are skipped, so every call names its seat.
    auction: calls.map(({ seat, code }) => seat + onWire(code)).join() + (isBidding && calls[0] ? ',' : ''),
    bids: [0, 1, 2].map(isBidding || phase === 'talon' ? said : ordered).join(),
    ...Object.fromEntries([0, 1, 2].map(seat => [`plrstate${seat}`, isDeclared ? role(seat) : ''])),
    tricks: play?.won.join(),
    score: balances(state.sheet).join(),
    pool: poolText(state.sheet),
    lastdeal: state.lastdeal,
  }
}

function questionOf(state: State, plno: number): Records {
  const { phase, bid } = state
  if (phase === 'cardplay') return { move: cardOffer(state.play!) }
  if (phase === 'discard')
    return { move: { on: { plno, cards: state.hands[plno]!.join(''), multi: 2, text: '{Pref_discard}' } } }
  if (phase === 'bidfinal') return { bidbox: { type: 'pref', subtype: 'final', plno, first: bid!.code, last: 'n10' } }
  if (phase !== 'bidding') return { dialog: phase === 'whist' ? 'whistpass' : 'selectwhisttype' }
  const calls = legalCalls(state)
  // The misère gives NaN and is passed over, so `first` is a contract and the misère and the pass
  // go into `spec`.
  const first = calls.find(code => levelOf(code) > 0)
  const spec = calls.filter(code => code !== first).join()
  return { bidbox: { type: 'pref', subtype: 'auction', plno, spec, ...(first ? { first } : { bids: [] }) } }
}

function robot(state: State, seat: number): string {
  const { phase, play, bid } = state
  const hand = state.hands[seat]!
  const trump = trumpOf(hand)
  const moves = legal(state, seat)
  switch (phase) {
    case 'bidding': {
      // One dangerous card is accepted, as the discard can still lay it away.
      if (dangers(hand).length <= 1 && moves.includes(`bid ${MISERE}`)) return `bid ${MISERE}`
      // The talon is good for about one trick.
      const limit = LADDER.indexOf(trump + Math.min(10, likelyTricks(hand, trump) + 1))
      // Six likely tricks in hearts allow bids up to h7. Below level six the limit is -1, and when
      // only a pass is left `next` is -1; both end in a pass.
      const next = LADDER.indexOf(legalCalls(state)[0]!)
      return next >= 0 && next <= limit ? moves[0]! : 'bid pass'
    }
    case 'discard':
      return `${discard(hand, isMisere(state)).join()},`
    case 'bidfinal': {
      const inTrumps = moves.filter(move => move.startsWith(`bid ${trump}`))
      // Moves rise, so this is the lowest contract in the own trumps that covers the likely
      // tricks. If there is none, the bid stands as it is.
      return inTrumps.find(move => levelOf(move.slice(4)) >= likelyTricks(hand, trump)) ?? moves[0]!
    }
    case 'whist':
      return `dialog ${likelyTricks(hand, bid!.code.charAt(0)) >= (levelOf(bid!.code) === 6 ? 2 : 1) ? 'whist' : 'pass'}`
    case 'whisttype':
      return 'dialog light'
    default: {
      if (!bid || isMisere(state)) return cardToLose(play!)
      // Goes by the hand on turn and not by `seat`, which may be a whister playing for the other
      // defender.
      const isDeclarer = play!.turn === bid.seat
      return cardToWin(play!, other => !isDeclarer && other !== bid.seat, isDeclarer)
    }
  }
}

const referee: Referee<State> = {
  quiet: ['cardmoves'],
  /** A setup is the three hands of the first deal and its talon, dotted, with blanks between them. */
  start: (_seats, random, { setup }) => newDeal({ number: 0, sheet: EMPTY_SHEET }, random, setup),
  verbs: ['claim'],
  legal,
  // Lets doubtful claims through too; `claim` answers those with a message and leaves the state as
  // it was.
  allows: (state, seat, move) => claimable(state, seat).some(total => move === `claim ${total}`),
  apply,
  resume(state, random) {
    const { phase, turn, hands, talon } = state
    // Right only once all cards are played, which is when `apply` asks for a pause.
    if (phase === 'cardplay') return count(state)
    if (phase === 'talon')
      return { state: { ...state, phase: 'discard', hands: hands.with(turn, [...hands[turn]!, ...talon]) } }
    // The same state comes back when the pools are full: no new deal, and the game is over.
    return poolTotal(state.sheet) < FULL_POOL ? newDeal(state, random) : { state }
  },
  records(state, seat) {
    if (seat === undefined) return publicRecords(state)
    if (state.phase === 'dealcompleted') return {}
    const hand = dotted((state.play ?? state).hands[seat]!)
    // Someone who plays two hands is asked for both, and a seat without a legal move gets no
    // question.
    const question = legal(state, seat).length > 0 && questionOf(state, seat)
    return { [`${seat}_cardhand`]: hand, claim: claimText(state, seat), ...question }
  },
  outcome({ sheet }) {
    const results = balances(sheet)
    // Seats that share the top balance all win.
    return { winners: [0, 1, 2].filter(seat => results[seat] === Math.max(...results)), points: results }
  },
  robot,
}

export const preferans: HostedGame = {
  name: 'preferans',
  code: 'RP',
  record: { id: 'PREF' },
  seats: 3,
  referee,
  standing: { conventions: `{Sochi}; {Pool}: ${FULL_POOL}` },
}
