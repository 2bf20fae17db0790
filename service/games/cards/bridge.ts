/*
 * Referees bridge as a chain of states, each made from the one before. `newDeal` opens an auction,
 * `call` adds to it and starts the play once it is over, and cards go through `playCard` until the
 * hands are empty. `resume` then has `count` score the deal, and when called again deals the next
 * board or ends the session. An accepted claim goes straight to `count`, as does a deal that all
 * have passed. Scores are held from North-South's side throughout.
 */
import type { Random } from '../../../src/base/clock'
import { clamp } from '../../../src/base/numbers'
import { SUIT_SYMBOLS, signed } from '../../../src/base/text'
import { bbo } from '../../../src/cards/deal/calls'
import { boardVulnerability, readHand, SEATS, VULNERABLE_SEATS } from '../../../src/cards/deal/cards'
import { scoreContract } from '../../../src/cards/deal/scores'
import type { HostedGame, Records, Referee, Step, Told } from '../referee'
import {
  type Auction,
  areAllies,
  auctionRecords,
  bidbox,
  type Contract,
  callerOf,
  contractCode,
  contractOf,
  isOver,
  legalCalls,
  partnerOf,
} from './bridge-auction'
import { robotCall } from './bridge-bidder'
import { deal, dotted, type Hand, publicHands } from './pack'
import {
  cardOffer,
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
 * The phase is read from what is present: no `game` and no `result` is the auction, `game` alone
 * is the play, and `result` means counted. A deal that all passed has a `result` but no `game`.
 */
interface State extends Auction {
  board: number
  lastBoard: number
  /** 0 to 3: nobody, North-South, East-West, all. */
  vulnerability: number
  /**
   * Stays whole while `game.play.hands` shrinks, so the full deal can be shown and recorded at the
   * end.
   */
  dealt: readonly Hand[]
  /** From the end of the auction on. */
  game?: { contract: Contract; play: Play }
  /** The declarer's offer of so many tricks in all, and who has not yet agreed. */
  claim?: { tricks: number; asked: readonly number[] } | undefined
  /** The deal is counted, and lies open: the declarer's tricks, and the words for them. */
  result?: { tricks: number; banner: string }
  /** North-South's total. */
  total: number
  /**
   * Written by `count` and carried into the next deal; undefined until a first deal has been
   * counted.
   */
  lastdeal: Records | undefined
  /** Deals that were set up and are still to come. */
  prepared: readonly PreparedDeal[]
}

/** What it does not name follows from the board's number. */
interface PreparedDeal {
  hands: Hand[]
  dealer?: number
  vulnerability?: number
}

/** A deal as it went. The score is North-South's. */
export interface PlayedDeal extends Auction {
  board: number
  vulnerability: number
  dealt: readonly Hand[]
  contract: Contract | undefined
  tricks: number
  score: number
}

const DEALS = 8
const LAST_TRICK_MS = 1500
const RESULT_MS = 6000
const VULNERABLE_NAMES = ['None', 'NS', 'EW', 'ALL']
/** "bid !s1 five spades": alert, call, explanation. A robot puts "~" before what it tells only when asked. */
const BID = /^bid (!?)(\w+)(?: (~?)(.{0,200}))?$/s

/**
 * The declarer plays for the dummy: with declarer 1, hand 3 belongs to player 1.
 */
const playerOf = ({ declarer }: Contract, hand: number) => (hand === partnerOf(declarer) ? declarer : hand)
const wonBy = (play: Play, seat: number) => play.won[seat]! + play.won[partnerOf(seat)]!
/** The game while its cards are being played. */
const inPlay = (state: State) => (state.game && !state.result && !isPlayedOut(state.game.play) ? state.game : undefined)

function newDeal(
  before: Pick<State, 'board' | 'lastBoard' | 'total' | 'lastdeal' | 'prepared'>,
  random: Random,
): Step<State> {
  const { board, lastBoard, total, lastdeal } = before
  // Prepared deals are used up first, in order; after them the cards are dealt at random.
  const [next, ...prepared] = before.prepared
  const dealt = next?.hands ?? deal(random, 13, 4, 13).hands
  // `board` is still the number before this deal: from 0, board 1 is dealt with dealer 0. A
  // prepared deal may replace either value.
  const { dealer = board % 4, vulnerability = boardVulnerability(board + 1) } = next ?? {}
  // `game`, `claim` and `result` are left out on purpose, which puts the state back into the
  // auction.
  const state = { board: board + 1, lastBoard, total, lastdeal, prepared, dealt, dealer, vulnerability, calls: [] }
  return { state, events: [['event', 'newdeal']], isFresh: true }
}

/** The four hands from North on, perhaps followed by "dealer=3" and "vul=1". */
function readPrepared(text: string): PreparedDeal {
  // The digits stay strings here, so "0" counts as given, and a missing field leaves the default
  // to `newDeal`.
  const [dealer, vul] = [/dealer=([0-3])/, /vul=([0-3])/].map(field => field.exec(text)?.[1])
  return {
    hands: (text.match(/\S+/g) ?? []).slice(0, 4).map(hand => readHand(hand).cards),
    ...(dealer && { dealer: Number(dealer) }),
    ...(vul && { vulnerability: Number(vul) }),
  }
}

/**
 * Relies on `allows` or `legal` having accepted the move, since a line that `BID` cannot read
 * would throw here.
 */
function call(state: State, seat: number, move: string): Step<State> {
  const [, alert, code = '', isKept, text = ''] = BID.exec(move)!
  // "bid !s1 five spades" gives the explanation "!five spades". With "~" the words go to
  // `meaning`, and the explanation keeps no more than the alert.
  const told = { explanation: alert + (isKept ? '' : text), meaning: isKept ? text : undefined }
  const next = { ...state, calls: [...state.calls, { seat, code, ...told }] }
  const events: Told[] = [['auction', `!${bbo(code)}`]]
  if (!isOver(next)) return { state: next, events }
  const contract = contractOf(next)
  if (!contract) return count(next, 0)
  // The hand after the declarer's leads to the first trick.
  const play = startPlay(state.dealt, (contract.declarer + 1) % 4, contract.strain)
  return { state: { ...next, game: { contract, play } }, events: [...events, ['event', 'startplay']] }
}

/** Ends the deal with so many tricks for the declarer. */
function count(state: State, tricks: number, events: Told[] = []): Step<State> {
  // Every way to finish a deal ends here: four passes, the last trick, a claim agreed to, or the
  // rest given up.
  const { board, dealer, vulnerability, dealt } = state
  const contract = state.game?.contract
  const record = {
    deal: dealt.map(dotted).join(' '),
    number: board,
    initial: `${SEATS[dealer]}/${VULNERABLE_NAMES[vulnerability]}`,
  }
  // These values stand for a deal without a contract, and are replaced below when there is one.
  let [lastdeal, banner, score]: [Records, string, number] = [{ ...record, contract: 'pass' }, '{Bridge_passedout}', 0]
  if (contract) {
    const { declarer, level, strain, doubling } = contract
    // The scores are picked by the length of `doubling`: 0 for undoubled, 1 for "*", 2 for "**".
    const points = scoreContract(contract, tricks, VULNERABLE_SEATS[vulnerability]!.includes(`${declarer}`))[
      doubling.length
    ]!
    // Level 4 needs 10 tricks: 10 give "=", and 9 give one less, signed.
    const result = tricks === level + 6 ? '=' : signed(tricks - level - 6)
    // Even seats are North and South; points of an East or West declarer change their sign.
    score = declarer % 2 === 0 ? points : -points
    banner = `${level}${SUIT_SYMBOLS[strain] ?? '{NT}'}${'X'.repeat(doubling.length)} ${SEATS[declarer]} ${result} · NS ${signed(score)}`
    lastdeal = { ...record, contract: declarer + contractCode(contract), declarer, result, score }
  }
  // The claim must go, or `legal` would keep waiting for answers to it.
  const next = { ...state, claim: undefined, result: { tricks, banner }, total: state.total + score, lastdeal }
  const played = { board, dealer, vulnerability, dealt, calls: state.calls, contract, tricks, score }
  return { state: next, events: [...events, ['event', 'findeal']], isFresh: true, pause: RESULT_MS, played }
}

/** The totals that the declarer can still reach. */
function reach({ contract, play }: NonNullable<State['game']>): [least: number, most: number] {
  // At least what the side has won, at most that and all tricks still to be played.
  const won = wonBy(play, contract.declarer)
  return [won, won + tricksLeft(play)]
}

/** The declarer's total that a claim by this seat means; undefined when it cannot be made. */
function claimed(state: State, seat: number, offer: string): number | undefined {
  // Say the declarer has won 6 and 4 are left: "all" means 10, "nomore" 6, "8" is 8, and "11" is
  // refused. A defender can say just "nomore", which grants the declarer 10. The dummy cannot
  // claim, nor can anyone while a claim is open.
  const game = inPlay(state)
  if (!game || state.claim || seat === partnerOf(game.contract.declarer)) return undefined
  const [least, most] = reach(game)
  if (seat !== game.contract.declarer) return offer === 'nomore' ? most : undefined
  // An unreadable offer becomes -1, which is below any `least`.
  const tricks = offer === 'all' ? most : offer === 'nomore' ? least : /^\d+$/.test(offer) ? Number(offer) : -1
  return tricks >= least && tricks <= most ? tricks : undefined
}

function claim(state: State, seat: number, offer: string): Step<State> {
  // Comes first because `claimed` gives undefined while a claim is open.
  if (offer === 'cancel') return { state: { ...state, claim: undefined } }
  const game = state.game!
  const tricks = claimed(state, seat, offer)!
  // Giving up the remaining tricks costs the other side nothing, so it ends the deal without
  // asking.
  const givesUp = seat !== game.contract.declarer || tricks === reach(game)[0]
  if (givesUp) return count(state, tricks, [['claimaccepted', { tricks }]])
  // From here the claimer is the declarer, so the seats on both sides are the two defenders.
  return { state: { ...state, claim: { tricks, asked: [(seat + 1) % 4, (seat + 3) % 4] } } }
}

/**
 * One refusal drops the claim and play goes on from where it stood. The deal is counted when
 * `asked` runs empty.
 */
function answerClaim(state: State, seat: number, isAccepted: boolean): Step<State> {
  if (!isAccepted) return { state: { ...state, claim: undefined }, events: [['toast', '{Bridge_claimdeclined}']] }
  const { tricks } = state.claim!
  const asked = state.claim!.asked.filter(other => other !== seat)
  if (asked.length > 0) return { state: { ...state, claim: { tricks, asked } } }
  return count(state, tricks, [['claimaccepted', { tricks }]])
}

/** Reads a field of "bid=`s1` bidno=`2` explanation=`text`"; a first alert comes without the backquotes. */
function field(move: string, name: string): string | undefined {
  // The first group may hold blanks, the second ends at one. The blank before the name keeps it
  // from matching the tail of a longer name.
  const found = new RegExp(` ${name}=(?:\`([^\`]*)\`|(\\S*))`).exec(move)
  return found?.[1] ?? found?.[2]
}

/**
 * Serves two verbs: "addexplain" brings the caller's own words, cut to 200 characters, while
 * "pleaseexplain" brings out the `meaning` that a robot kept back.
 */
function explain(state: State, move: string): Step<State> {
  const bidno = Number(field(move, 'bidno'))
  const made = state.calls[bidno]!
  const added = move.startsWith('addexplain') ? field(move, 'explanation')?.slice(0, 200) : made.meaning
  // With no words to show, the seat that made the call is asked for them.
  if (!added) return { state, events: [['toast', '{Pleaseexplain}', made.seat]] }
  const before = made.explanation ?? ''
  // Adding "!" sets the alert once, however often it comes. Other words are appended: "!" and
  // "strong" make "!strong", and "!strong" and "long suit" make "!strong; long suit".
  const explanation =
    added === '!' ? `!${before.replace(/^!/, '')}` : before + (/[^!]/.test(before) ? '; ' : '') + added
  // Partners must not read each other's words. A robot's come with the list, in which phrases are translated.
  const readers = made.meaning ? [] : [0, 1, 2, 3].filter(seat => seat !== partnerOf(made.seat))
  // `meaning` is cleared as it moves into the explanation, so asking again cannot append it twice.
  return {
    state: { ...state, calls: state.calls.with(bidno, { ...made, explanation, meaning: undefined }) },
    events: readers.map(seat => ['onebidexplain', { bidno, explanation }, seat]),
  }
}

function robotCard({ contract, play }: NonNullable<State['game']>): string {
  return cardToWin(play, seat => areAllies(seat, play.turn), areAllies(contract.declarer, play.turn))
}

/** The declarer's tricks when robots play the rest. */
export function playedOut(game: NonNullable<State['game']>): number {
  // Plays one card for whichever hand is on turn and calls itself with the rest, until no cards
  // are left.
  if (isPlayedOut(game.play)) return wonBy(game.play, game.contract.declarer)
  return playedOut({ ...game, play: playCard(game.play, robotCard(game)).play })
}

/**
 * What everybody may see, so closed hands must stay closed here. The dummy opens once fewer than
 * 52 cards are held, that is, after the first lead; the declarer's hand opens while a claim
 * stands, for the defenders to judge it.
 */
function publicRecords(state: State): Records {
  const { game, result, board, total } = state
  const isOpen = (seat: number) =>
    !!game &&
    (seat === partnerOf(game.contract.declarer)
      ? game.play.hands.flat().length < 52
      : seat === game.contract.declarer && !!state.claim)
  // Side 0 is North-South and side 1 East-West. After a claim the tricks were not all played, so
  // the counted result is used, and the other side gets 13 less that.
  const tricksOf = (side: number) =>
    result ? (areAllies(side, game!.contract.declarer) ? result.tricks : 13 - result.tricks) : wonBy(game!.play, side)
  return {
    state: result ? 'dealcompleted' : game ? 'cardplay' : 'bidding',
    deal: { number: board, vuln: VULNERABLE_SEATS[state.vulnerability], dealer: state.dealer },
    contract: game && game.contract.declarer + contractCode(game.contract),
    ...(game && { [`plrstate${game.contract.declarer}`]: contractCode(game.contract) }),
    cardmoves: '',
    ...(game && !result && playRecords(game.play)),
    hands: result ? publicHands(state.dealt, () => true) : publicHands(game?.play.hands ?? state.dealt, isOpen),
    ...auctionRecords(state),
    // Told to all: each must know by the seat in it whom it asks.
    bidbox: game ? '' : bidbox(state),
    tricks: game && `${tricksOf(0)},${tricksOf(1)},0,0`,
    score: [total, -total, total, -total].join(),
    lastdeal: state.lastdeal,
    bigstate: result?.banner,
  }
}

/**
 * Adds what one seat alone may see. After the count it adds nothing, since the public records then
 * show all four hands.
 */
function seatRecords(state: State, seat: number): Records {
  if (state.result) return {}
  const hands = state.game?.play.hands ?? state.dealt
  const own = { [`${seat}_cardhand`]: dotted(hands[seat]!) }
  if (!state.game) return own
  // Undefined between the last card and the count, when there is nothing left to play or claim.
  const game = inPlay(state)
  if (!game) return own
  const { declarer, level } = game.contract
  // The dummy has nothing to decide, and may watch the partner's cards.
  if (seat === partnerOf(declarer)) return { ...own, [`${declarer}_cardhand`]: dotted(hands[declarer]!) }
  if (state.claim) {
    const caption = `{Claim}. {Tricks}: ${state.claim.tricks}`
    const inquiry = { caption, offerer: declarer, buttons: { accept: '{Accept}', decline: '{Decline}' } }
    return {
      ...own,
      claim: seat === declarer ? 'cancel' : '',
      inquiry: state.claim.asked.includes(seat) ? inquiry : '',
    }
  }
  const [least, most] = reach(game)
  const suggested = clamp(level + 6, least, most)
  // One sign for each total from `least` up, with "!" at the suggested one. At level 4 with 3 won
  // and 8 left, `3.......!?` covers 3 to 11 and suggests 10.
  const totals = `${least}${'.'.repeat(suggested - least)}!${'?'.repeat(most - suggested)}`
  return {
    ...own,
    move: playerOf(game.contract, game.play.turn) === seat ? cardOffer(game.play) : '',
    claim: game.play.lastTrick.length === 0 ? '' : seat === declarer ? totals : 'giverest',
  }
}

const referee: Referee<State> = {
  quiet: ['cardmoves', 'auction'],
  verbs: ['claim', 'addexplain', 'pleaseexplain'],
  /** A setup is deals apart by ";", each the four hands from North on, and after a "/" the number of deals: "ak.… … / 1". */
  start(_seats, random, { round, setup = '' }) {
    const [given = '', deals] = setup.split('/')
    const prepared = given
      .split(';')
      .map(readPrepared)
      .filter(({ hands }) => hands.every(hand => hand.length === 13) && new Set(hands.flat()).size === 52)
    // Rounds go on counting boards: round 2 starts from 16, so its first board is 17.
    const board = round * DEALS
    // A number after "/" decides. Else a setup with ";" lasts as many deals as could be read, and
    // 8 when none could.
    const lastBoard = board + (Number(deals) || (given.includes(';') && prepared.length) || DEALS)
    return newDeal({ board, lastBoard, total: 0, lastdeal: undefined, prepared }, random)
  },
  /** The founder adds a deal, or says "clear". */
  arrange: (setup, change) => (change === 'clear' ? '' : `${setup ?? ''}${change};`),
  // Lists the moves of the phase. An open claim comes first, so no card can be played until it is
  // answered or withdrawn.
  legal(state, seat) {
    if (state.claim) return state.claim.asked.includes(seat) ? ['dialog accept', 'dialog decline'] : []
    if (!state.game) return callerOf(state) === seat ? legalCalls(state).map(code => `bid ${code}`) : []
    const game = inPlay(state)
    return game && playerOf(game.contract, game.play.turn) === seat ? playable(game.play) : []
  },
  // Accepts moves that `legal` does not list: bids with an alert or words, claims, and questions
  // about calls.
  allows(state, seat, move) {
    const [verb, offer = ''] = move.split(' ')
    // Compares the bare call, without alert and words. Once the auction is over `legalCalls` is
    // empty, so no bid passes.
    if (verb === 'bid') return callerOf(state) === seat && legalCalls(state).includes(BID.exec(move)?.[2] ?? '')
    if (move === 'claim cancel') return !!state.claim && seat === state.game?.contract.declarer
    if (verb === 'claim') return claimed(state, seat, offer) !== undefined
    const caller = state.calls[Number(field(move, 'bidno'))]?.seat
    if (caller === undefined) return false
    // A call is explained by the one who made it, and asked about by an opponent, not by the
    // partner.
    return verb === 'addexplain' ? caller === seat : verb === 'pleaseexplain' && !areAllies(caller, seat)
  },
  // Goes by the first word; what matches none of the verbs is taken as a card. The `!` marks lean
  // on the checks in `legal` and `allows`.
  apply(state, seat, move) {
    const [verb = '', word = ''] = move.split(' ')
    if (verb === 'bid') return call(state, seat, move)
    if (verb === 'claim') return claim(state, seat, word)
    if (verb === 'dialog') return answerClaim(state, seat, word === 'accept')
    if (verb.endsWith('explain')) return explain(state, move)
    const { contract } = state.game!
    const { play, events } = playCard(state.game!.play, move, hand => playerOf(contract, hand))
    // The last card does not count the deal yet: the pause leaves the final trick on the table,
    // and `resume` counts.
    return { state: { ...state, game: { contract, play } }, events, ...(isPlayedOut(play) && { pause: LAST_TRICK_MS }) }
  },
  // Without a result the last trick has just been played, so it is counted. With one, the next
  // deal follows while `board` is below `lastBoard`; after that the banner is cleared and no
  // further pause is set.
  resume(state, random) {
    if (!state.result) return count(state, wonBy(state.game!.play, state.game!.contract.declarer))
    if (state.board < state.lastBoard) return newDeal(state, random)
    return { state: { ...state, result: { ...state.result, banner: '' } } }
  },
  records: (state, seat) => (seat === undefined ? publicRecords(state) : seatRecords(state, seat)),
  outcome: ({ total }) => ({
    winners: total > 0 ? [0, 2] : total < 0 ? [1, 3] : [],
    reason: `NS ${signed(total)} · EW ${signed(-total)}`,
  }),
  // Accepts a claim of no more tricks than the declarer would get if robots played on from here:
  // with 9 by that reckoning, a claim of 9 is accepted and one of 10 declined. A bid carries "~",
  // so its meaning waits until an opponent asks.
  robot(state) {
    if (state.claim) return `dialog ${state.claim.tricks <= playedOut(state.game!) ? 'accept' : 'decline'}`
    if (state.game) return robotCard(state.game)
    const { code, meaning } = robotCall(state, state.dealt)
    return code === 'pass' ? 'bid pass' : `bid ${code} ~${meaning}`
  },
}

export const bridge: HostedGame = {
  name: 'bridge',
  code: 'RB',
  record: { id: 'BRIDGE', pairs: 1 },
  referee,
  standing: { conventions: `{Bridge}; {Bridge_deals}: ${DEALS}` },
}
