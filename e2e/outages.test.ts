import { expect, test } from 'vitest'
import { START_POSITIONS } from '../src/boardgames/gammon/position'
import { picture, without } from '../src/table/picture.fixture'
import { handsRest } from './cards'
import { houseOfTests } from './house'
import { commandsOf, openTable } from './tables'

const house = houseOfTests()

type Records = Readonly<Record<string, unknown>>

/** An outage over a moment of a table: what comes after it looks like what was before, and is something else. */
interface Outage {
  game: string
  seats: number
  /** The table and the user's own records, before and after. */
  before: readonly [table: Records, own: Records]
  after: readonly [table: Records, own: Records]
  /** What is told before the line is lost, and not kept. */
  events?: readonly Records[]
  /** What the user chooses or asks for meanwhile. */
  prepare?: readonly string[]
  /** What the user presses afterwards. */
  press: readonly string[]
}

const card = (code: string) => `.solid_card[data-str="${code}"]`
const TURN = { arrows: '0', waiting: '0' }
const CHESS = { ...TURN, state: 'play', whiteside: 0, position: `RNBQKBNRPPPPPPPP${'.'.repeat(32)}pppppppprnbqkbnr` }
const ROLL = { ...TURN, state: 'play', bgpos: START_POSITIONS.short, cube: '1:-1', move: { plno: 0, waitdrop: 1 } }
const BIDS = { type: 'bridge', plno: 0, playfor: 0, first: 'c1', spec: 'pass' }
const ANY_CARD = { on: { plno: 0, cards: '*' } }
const RAISE = { fold: 1, callcheck: 20, raise: 40, slider: { min: 40, max: 1234, value: 40, precision: 1 } }

const OUTAGES: Readonly<Record<string, Outage>> = {
  'a deal of bridge, with a bid in question': {
    game: 'bridge',
    seats: 4,
    before: [
      { ...TURN, state: 'bidding', hands: '?13,?13,?13,?13', deal: { number: 1, dealer: 0 } },
      { '0_hand': 'akj3.qj5.t98.k74', bidbox: BIDS },
    ],
    prepare: ['.bidbox [data-code="s1"]'],
    after: [{ deal: { number: 2, dealer: 0 } }, { '0_hand': '8754.932.t98.k74', bidbox: BIDS }],
    press: ['.bidbox [data-code="pass"]'],
  },
  'a deal of bridge, with a card chosen ahead that the dummy has next': {
    game: 'bridge',
    seats: 4,
    before: [
      { state: 'cardplay', hands: '?13,?13,?12,76.a84.kq2.j9532', deal: { number: 1, dealer: 3 }, contract: '1n3' },
      { '0_hand': 'ak32.qj5.t98.k74' },
    ],
    events: [{ cardmove: '2s5' }],
    prepare: [card('sa')],
    after: [
      {
        ...TURN,
        hands: '?13,?12,ak32.qj5.t98.k74,?13',
        deal: { number: 2, dealer: 0 },
        contract: '0n3',
        cardmoves: '1h7',
      },
      { '0_hand': 'qjt9.ak2.aq.a532', move: { on: { plno: 2, cards: 'hqj5' } } },
    ],
    press: [card('hq')],
  },
  'a deal of preferans, with a claim': {
    game: 'preferans',
    seats: 3,
    before: [
      { ...TURN, state: 'cardplay', hands: '?10,?10,?10', deal: { number: 2, dealer: 1 }, contract: '0s7' },
      { '0_hand': 'akq.t98.a7.kj', move: ANY_CARD, claim: '0???????!......' },
    ],
    prepare: ['.claimbox .cover', '.claimbox .step'],
    after: [
      { deal: { number: 3, dealer: 2 } },
      { '0_hand': 'jt98.kq7.kq9.', move: ANY_CARD, claim: '0???????!......' },
    ],
    press: [card('st')],
  },
  'an attack at durak': {
    game: 'durak',
    seats: 3,
    before: [{ state: 'cardplay', hands: '?6,?6,?6', pack: 'd6,?17', trump: 'd' }, { '0_hand': 'ak.qt.5.6' }],
    events: [
      { bmove: { from: 1, cards: 'c9', line: 0, on: [0] } },
      { bmove: { from: 2, cards: 'cj', line: 1, on: [0] } },
    ],
    after: [{ ...TURN, pack: 'd6,?15' }, { move: { on: { plno: 0, cards: 'sa:B00' } } }],
    press: [card('sa')],
  },
  'a hand of poker, with all chips chosen': {
    game: 'poker',
    seats: 3,
    before: [
      { ...TURN, state: 'play', blinds: { big: 20 }, cash: '1234,300,500', bets: ',10,20', indeal: 7, dealerbutton: 2 },
      { '0_cardhand': 'sahk', move: { ...RAISE, buttons: [[1234, 'All-In']] } },
    ],
    events: [{ addflops: ['hahqht'] }],
    prepare: ['[betname="All-In"]'],
    after: [{ dealerbutton: 1 }, { '0_cardhand': 's7d2', move: { ...RAISE, buttons: [[1234, 'All-In']] } }],
    press: ['[name=bet_go]'],
  },
  'a game of chess, with a question about it': {
    game: 'chess',
    seats: 2,
    before: [CHESS, { resign: 1, move: { on: { moves: '12[20,28]', color: 'w' } } }],
    events: [{ figmove: '12-28' }, { figmove: '51-35' }],
    prepare: ['.boardcontrols [name=resign]'],
    after: [CHESS, { resign: 1, move: { on: { moves: '12[20,28]', color: 'w' } } }],
    press: ['.boardcontrols [name=resign]', '#confirmwindow [name=yes]'],
  },
  'a game of chess that was over before it began': {
    game: 'chess',
    seats: 2,
    before: [CHESS, { resign: 1, move: { on: { moves: '12[20,28]', color: 'w' } } }],
    prepare: ['.boardcontrols [name=resign]'],
    after: [{ lastgame: { winner: 0, reason: 'timeout' } }, {}],
    press: ['.boardcontrols [name=resign]', '#confirmwindow [name=yes]'],
  },
  'a game of backgammon, with a question about it': {
    game: 'backgammon',
    seats: 2,
    before: [{ ...ROLL, bgpos: 'DC..D.FC........bff.b.......', giveup: 'koks,' }, {}],
    prepare: ['button.giveup'],
    after: [{ ...ROLL, giveup: 'koks,' }, {}],
    press: ['button.giveup', '#confirmwindow [name=yes]'],
  },
  'a turn of backgammon, with a double in question': {
    game: 'backgammon',
    seats: 2,
    before: [ROLL, {}],
    prepare: ['button.cube'],
    after: [{ ...ROLL, bgpos: 'f...D.E....dC....f.d..BF....' }, {}],
    press: ['button.cube', '#confirmwindow [name=yes]'],
  },
  'a deal of domino': {
    game: 'domino',
    seats: 2,
    before: [{ state: 'play', '1_cardhand': '?7', pack: ',?14' }, { '0_cardhand': '.2..5.6..' }],
    events: [
      { dominomove: { plno: 1, tail: 0, bone: '56', length: 2 } },
      { dominomove: { plno: 1, tail: 1, bone: '53', length: 2 } },
    ],
    after: [TURN, { move: { on: { plno: 0, cards: '35:0' } } }],
    press: [card('35')],
  },
}

test.each(Object.entries(OUTAGES))(
  'after an outage over %s the table is as if it had just been opened',
  async (_, outage) => {
    const { game, seats, before, after, events = [], prepare = [], press } = outage
    const others = Array.from({ length: seats - 1 }, () => 'robot')
    const table = { game, seats: ['visitor', ...others], still: true }
    // What hops to be noticed can be pressed only between two hops.
    const { page, id, sent, set, send } = await openTable(house, table, { reducedMotion: 'reduce' })
    await page.locator('.playarea[sit="0"][data-module]').waitFor()
    await set(before[0])
    await set(before[1], 0)
    for (const event of events) await send(event)
    await set({ bigstate: 'Told' })
    await page.getByText('Told').waitFor()
    await handsRest(page)
    for (const selector of prepare) await page.locator(selector).first().click()
    await house.service({
      drop: true,
      records: [
        { table: id, set: { ...after[0], bigstate: '' } },
        { table: id, seat: 0, set: after[1] },
      ],
    })

    const fresh = await house.openTab(page.context(), '/favicon.svg')
    const sentAfresh = commandsOf(fresh)
    await fresh.goto(page.url())
    await fresh.locator('.playarea[sit="0"]').waitFor()
    const pictures = async () => {
      const [here, afresh] = await Promise.all([page, fresh].map(tab => tab.evaluate(picture)))
      return { tooMuch: without(here!, afresh!), missing: without(afresh!, here!) }
    }
    await expect.poll(pictures).toEqual({ tooMuch: [], missing: [] })
    const commands = [sent, sentAfresh].map(list => list.length)
    for (const tab of [page, fresh]) {
      await handsRest(tab)
      for (const selector of press) await tab.locator(selector).first().click()
    }
    await expect.poll(() => sentAfresh.slice(commands[1])).not.toEqual([])
    await expect.poll(() => sent.slice(commands[0])).toEqual(sentAfresh.slice(commands[1]))
  },
)
