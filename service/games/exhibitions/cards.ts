/*
 * Plays card games of several kinds with one simple referee: a fixed list of questions is answered
 * in turn, then the cards are played in tricks. The bids are collected without changing how the
 * tricks are played, though a show may use them in its records and its score. The number of words
 * said tells which question is open, and when none is left the same state is read as card play.
 * The list at the end describes each game by its pack, its questions and its score.
 */
import { sum } from '../../../src/base/numbers'
import { deal, dotted, type Hand, publicHands, suitOf } from '../cards/pack'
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
} from '../cards/tricks'
import type { HostedGame, Records, Referee } from '../referee'

/** One question of the bidding: what the box offers, and what a robot says to it. */
interface Turn {
  seat: number
  box: Records
  /**
   * The word alone: `legal` and `robot` put "bid " before it.
   */
  robot: string
}

/** A game that only shows its panels: some questions whose answers are taken as they come, then plain tricks. */
interface Show {
  ranks: number
  /**
   * Cards for each seat. They are all dealt before the bidding, even where `dealtFirst` shows
   * fewer.
   */
  each: number
  turns: readonly Turn[]
  /** The records that follow from the bids and the tricks. */
  records?(said: readonly string[], won: readonly number[]): Records
  /** What a seat's bid and taken cards are worth; without it, the tricks count. */
  score?(taken: Hand, said: string): number
  /**
   * Heeded only by the robots, which then try to lose tricks; the points need a `score` of their
   * own to match.
   */
  shunsTricks?: boolean
  /** Partners count their tricks together. */
  inPairs?: boolean
  /** Each seat's bid stays on its plate during the play. */
  showsBids?: boolean
  /** So many cards are dealt before the bidding; the next one lies open on the rest of the pack. */
  dealtFirst?: number
}

interface State {
  /**
   * One word for each answered turn, in the order of `turns`, so that an index here is also an
   * index there.
   */
  said: readonly string[]
  play: Play
  /**
   * The cards that each seat has won in tricks, for `score` to count.
   */
  taken: readonly Hand[]
}

const LAST_TRICK_MS = 1500

function showReferee({
  ranks,
  each,
  turns,
  records,
  score,
  shunsTricks,
  inPairs,
  showsBids,
  dealtFirst,
}: Show): Referee<State> {
  // Undefined once each question has its answer, which is the sign everywhere below that card play
  // has begun. With no turns at all, as in hearts, that is so from the start.
  const turnOf = ({ said }: State) => turns[said.length]
  // During the bidding a hand is cut to `dealtFirst` cards; without that number, or afterwards,
  // the end is undefined and the slice gives the whole hand.
  const heldIn = (state: State, seat: number) =>
    state.play.hands[seat]!.slice(0, turnOf(state) ? dealtFirst : undefined)
  // A seat may be asked twice: in prefa seat 0 says 6S and later 7H, and 7H is what counts. A seat
  // that has not spoken yet has an empty word.
  const lastWord = ({ said }: State, seat: number) => said.findLast((_, at) => turns[at]!.seat === seat) ?? ''
  // Partners sit two seats apart, so pairs need a table of four. Tricks of 3, 1, 2 and 2 become 5,
  // 3, 5 and 3.
  const tricksOf = ({ play: { won } }: State) => won.map((own, seat) => own + (inPairs ? won[(seat + 2) % 4]! : 0))
  return {
    quiet: ['cardmoves'],
    // The seats share one empty array in `taken`, which is harmless as long as a pile is replaced
    // and not changed in place, as `apply` does.
    start: (seats, random) => ({
      state: {
        said: [],
        play: startPlay(deal(random, ranks, seats, each).hands, 0, 'n'),
        taken: Array(seats).fill([]),
      },
      events: [['event', 'newdeal']],
      isFresh: true,
    }),
    legal(state, seat) {
      const turn = turnOf(state)
      if (turn) return turn.seat === seat ? [`bid ${turn.robot}`] : []
      return state.play.turn === seat ? playable(state.play) : []
    },
    // A person may bid other words than the robot's, which is the one that `legal` gives. After
    // the bidding there is no turn to compare with, so this is false and cards have to come from
    // `legal`.
    allows: (state, seat, move) => turnOf(state)?.seat === seat && /^bid [\w!:]{1,16}$/.test(move),
    apply(state, _seat, move) {
      // The prefix goes, and "order:" with it: "bid order:7H" is kept as "7H".
      if (turnOf(state)) return { state: { ...state, said: [...state.said, move.replace(/^bid (order:)?/, '')] } }
      const { play, events } = playCard(state.play, move)
      // An empty trick right after a card means that this card has closed one. Its cards then go
      // to the seat on turn in the new play; in the middle of a trick nothing is added.
      const trick = play.trick.length === 0 ? play.lastTrick.map(({ card }) => card) : []
      const taken = state.taken.with(play.turn, [...state.taken[play.turn]!, ...trick])
      return { state: { ...state, play, taken }, events, ...(isPlayedOut(play) && { pause: LAST_TRICK_MS }) }
    },
    // Reached after the pause on the last trick. The state stays as it is, but without a new
    // pause, so the game can end.
    resume: state => ({ state }),
    // With a seat, its own cards and question; without one, what the whole table sees. While
    // belote is bid, the pack shows the sixth card of seat 0 and 4 * 3 - 1 = 11 more.
    records(state, seat) {
      const { said, play } = state
      const turn = turnOf(state)
      if (seat !== undefined) {
        return {
          [`${seat}_cardhand`]: dotted(heldIn(state, seat)),
          bidbox: turn?.seat === seat ? { ...turn.box, plno: seat } : '',
          move: !turn && play.turn === seat && !isPlayedOut(play) ? cardOffer(play) : '',
        }
      }
      return {
        state: turn ? 'bidding' : 'cardplay',
        deal: { number: 1 },
        hands: publicHands(play.hands.map((_, at) => heldIn(state, at))),
        ...(dealtFirst && {
          pack: turn ? `${play.hands[0]![dealtFirst]},${play.hands.length * (each - dealtFirst) - 1}` : '',
        }),
        bids: play.hands.map((_, at) => (turn && turn.seat !== at ? lastWord(state, at) : '')).join(),
        cardmoves: '',
        ...(!turn && { ...playRecords(play), tricks: tricksOf(state).join() }),
        ...(!turn && showsBids && Object.fromEntries(said.map((word, at) => [`plrstate${turns[at]!.seat}`, word]))),
        ...records?.(said, play.won),
      }
    },
    outcome(state) {
      const points = tricksOf(state).map((won, seat) => score?.(state.taken[seat]!, lastWord(state, seat)) ?? won)
      // Equal best seats win together, but when all seats are equal nobody does, and the game is a
      // draw. Points of 5, 3, 5, 3 give seats 0 and 2.
      const winners = [...points.keys()].filter(seat => points[seat] === Math.max(...points))
      return { winners: winners.length < points.length ? winners : [], points }
    },
    robot(state) {
      const turn = turnOf(state)
      if (turn) return `bid ${turn.robot}`
      return shunsTricks ? cardToLose(state.play) : cardToWin(state.play, seat => seat === state.play.turn, true)
    },
  }
}

/** Anybody may sit down. The hall's tables of this code are all belote; the others have their links and forms. */
function cardShow(name: string, title: string, seats: number, record: Records, show: Show): HostedGame {
  const isHidden = name !== 'belote'
  return { name, code: 'RD', seats, record, referee: showReferee(show), standing: { title }, isHidden }
}

const KING_GAMES = 'tricks hearts boys girls king last2 eralash'

/** One deal of each, for those who make such a table. */
const SINGLE_DEALS = [
  cardShow(
    'hearts',
    '{_Hearts}',
    4,
    { id: 'HEARTS', type: 'hearts', chainid: 'cards-hearts' },
    {
      ranks: 13,
      each: 13,
      turns: [],
      shunsTricks: true,
      // Each heart costs one point and the queen of spades thirteen. The sum is negated because
      // the highest points win.
      score: taken => -sum(taken.map(card => (card === 'sq' ? 13 : Number(suitOf(card) === 'h')))),
    },
  ),
  cardShow(
    'updown',
    '{Updown}',
    3,
    { id: 'UPDOWN', type: 'updown', chainid: 'cards-updown' },
    {
      ranks: 8,
      each: 7,
      turns: [0, 1, 2].map(seat => ({ seat, robot: '2', box: { type: 'updown', cardscount: 7 } })),
      showsBids: true,
      // Three cards make a trick here, so nine cards after a bid of 2 give -|3 - 2| = -1. Zero, an
      // exact bid, is the best result.
      score: (taken, said) => -Math.abs(taken.length / 3 - Number(said)),
    },
  ),
]

export const CARD_SHOWS: readonly HostedGame[] = [
  ...SINGLE_DEALS,
  cardShow(
    'belote',
    '{Belot}',
    4,
    { id: 'BAZAR', type: 'belot', chainid: 'cards-belot-bazar', pairs: 1 },
    {
      ranks: 8,
      each: 8,
      turns: ['h8', 's9', 'h10', 'pass'].map((robot, seat) => ({
        seat,
        robot,
        box: { type: 'bazar', minlevel: 8 + seat, ...(seat > 0 && { double: 'X' }) },
      })),
      inPairs: true,
      dealtFirst: 5,
      // Grows with the bidding: "0" at first, then "0h8", then "0h8,s9".
      records: said => ({ auction: `0${said.join()}` }),
    },
  ),
  cardShow(
    'king',
    '{King_game}',
    4,
    { id: 'KING', type: 'king', chainid: 'cards-king' },
    {
      ranks: 8,
      each: 8,
      turns: ['tricks', 'girls', 's', 'last2'].map((robot, seat) => ({
        seat,
        robot,
        box:
          seat === 3
            ? { type: 'king', zakaz: 1, mayplay: 'last2 king' }
            : { type: 'king', zakaz: 1, mayplay: `${KING_GAMES} +tricks` },
      })),
      // The latest word replaces the one before, and there is none until somebody has spoken.
      records: said => ({ dealinitial: said.at(-1) }),
      shunsTricks: true,
      // Four cards make a trick, and each trick taken costs one point.
      score: taken => -taken.length / 4,
    },
  ),
  cardShow(
    'thousand',
    '{Game1000}',
    3,
    { id: '1000', type: 't1000', chainid: 'cards-1000' },
    {
      ranks: 6,
      each: 8,
      turns: ['100', '105', 'pass'].map((robot, seat) => ({
        seat,
        robot,
        box: { type: '1000', min: 100 + 5 * seat, spec: 'pass' },
      })),
    },
  ),
  cardShow(
    'prefa',
    '{Prefa_game}',
    3,
    { id: 'PREFA', type: 'pref', chainid: 'cards-prefa', prefa: 1 },
    {
      ranks: 8,
      each: 10,
      turns: [
        { seat: 0, robot: '6S', box: { type: 'prefa', phase: 'bid', actions: ['6S', 'pass'] } },
        {
          seat: 1,
          robot: 'pass',
          box: { type: 'prefa', phase: 'bid', last: '6S', holder: 0, actions: ['6C', 'pass'] },
        },
        { seat: 0, robot: 'order:7H', box: { type: 'prefa', phase: 'order', min: '7H', asoi: 1, solo: 1 } },
        { seat: 1, robot: 'play', box: { type: 'prefa', phase: 'defense', contract: '7H', actions: ['play', 'pass'] } },
        {
          seat: 2,
          robot: 'mazi',
          box: { type: 'prefa', phase: 'defense', contract: '7H', actions: ['mazi', 'monos'] },
        },
      ],
      // Ten tricks are shared out, and three is the zero point: 5, 3 and 2 won give 2, 0 and -1.
      records: (_said, won) => ({
        kitapi: { bank: 90, deals: 1, kasa: [30, 30, 30], metrita: won, result: won.map(tricks => tricks - 3) },
      }),
    },
  ),
]
