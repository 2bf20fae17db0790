/*
 * Checks the solo table as a whole: reading start data, bidding and play in the viewer, the ways
 * back to a saved position, puzzles with their robots, and the editor's card swaps. Many tests
 * build a TestSolo from a query string, open the play with `started`, move cards or calls, and
 * compare the records last sent or the deal itself. Pauses run on the table's own clock, which the
 * tests move on by hand. Solvers are replaced by small functions where the moment or the content
 * of an answer matters.
 */
import { describe, expect, test } from 'vitest'
import { readHand } from '../../cards/deal/cards'
import { randomDeal, testRandom } from '../../cards/deal/table.fixture'
import { parse_pbn } from '../pbn/boards'
import { writePBN } from '../pbn/export'
import type { Deal } from './deal'
import { Frames } from './frames'
import { isSameDeal, restorePosition } from './progress'
import { newDealFrame } from './setup'
import { exportOf, problemView, queryOf, shareParameters } from './share'
import {
  boardsOf,
  dealerOf,
  type Fields,
  isUnreadable,
  readStartData,
  seatStringOf,
  vulnerabilityOf,
} from './start-data'
import { type Area, swapMarked } from './swap'
import { TestSolo } from './table.fixture'
import { bestCards } from './votes'

const FULL = 'n=65.a72.a8762.k63 e=982.t864.k5.qt74 s=a74.kq3.qjt9.a52 w=kqjt3.j95.43.j98 d=s'
/**
 * South needs all three tricks and gets them by finessing: once west has played the jack, north's
 * queen holds and the ace then drops the king. Playing the ace at once leaves west a trick.
 */
const FINESSE = 'n=aq.2.. e=54.3.. s=32.a.. w=kj.4.. contract=n declarer=s leader=s'
const PREF = 'g=pref n=ak... e=87... s=q.7.. c=0s6 lead=1'

function started(...given: ConstructorParameters<typeof TestSolo>): TestSolo {
  const solo = new TestSolo(...given)
  solo.startPhase()
  return solo
}

test('no text from outside begins a line of its own, and the topic is announced once a connection', () => {
  const fed: string[] = []
  let reopen = () => {}
  const on = (_: string, listener: (value: never) => void) => {
    reopen = listener as () => void
    return () => {}
  }
  const frames = new Frames('a.b\nAUTH', { feed: text => void fed.push(text), on, dropLocal() {} })
  // Characters that would break the topic are written as their codes: the dot is 46, the line
  // break 10.
  const topic = '_solo_a-46b-10AUTH'
  frames.set({ players: ':a\nSET user_7.name x\n.state x', title: undefined })
  // Of these lines only the one that starts with a dot may pass; the others would reach the
  // connection as commands of their own.
  frames.send('  .tricks 1,0 \n\nAUTH {}\nSET user_7.name x')
  // After a reconnection the topic is announced a second time. What is sent during the mute is
  // lost rather than queued.
  reopen()
  frames.mute()
  frames.send('.state lost')
  frames.unmute()
  frames.send('.state')
  expect(fed.join('').trim().split('\n')).toEqual([
    `STATUS ${topic} SUBSCRIBED`,
    `SET ${topic}.players :a SET user_7.name x .state x`,
    `SET ${topic}.tricks 1,0`,
    `STATUS ${topic} SUBSCRIBED`,
    `SET ${topic}.state`,
  ])
})

describe('a board', () => {
  // Board 5 by itself means dealer north and north-south vulnerable, 16 means west and east-west.
  // A given dealer or vulnerability overrides the number: board 4 would have both sides
  // vulnerable, but "-" says none.
  test.each([
    [{ b: 5 }, 0, '02'],
    [{ boardno: '16' }, 3, '13'],
    [{ b: 4, d: 'e', v: '-' }, 1, ''],
    [{ d: 'nobody', v: 'Both' }, 0, '0123'],
    [{ v: 'xyz' }, 0, 'xyz'],
    ['b=2&amp;d=w&amp;v=e', 3, '13'],
  ])('%j has its dealer and vulnerability', (data, dealer, vulnerable) => {
    const { payload } = readStartData(data)
    expect([dealerOf(payload), vulnerabilityOf(payload, true)]).toEqual([dealer, vulnerable])
  })

  test('names keep their seats, an event shows the board that it hands over, and prose is no deal', () => {
    const board = { players: ['Smith, John', { id: 7, name: 'Ann' }, 'Team A: Eve'], wn: 'Bo' }
    // The table gets the names in one comma-separated line, and a colon divides id from name, so
    // both characters are dropped from the names themselves.
    expect([0, 1, 2, 3].map(seat => seatStringOf(board, seat))).toEqual([':Smith John', '7:Ann', ':Team A Eve', ':Bo'])
    expect(boardsOf(readStartData({ no: 2, boards: [{ no: 1 }], myEvent: {} }))).toMatchObject([{ no: 2 }])
    expect([{ n: 'hello' }, { n: 'sa' }, {}].map(isUnreadable)).toEqual([true, false, false])
  })

  test.each([
    ['mode=puzzle', 'view', [], '0123'],
    ['me=n', 'puzzle', [0, 2], '02'],
    ['me=e', 'puzzle', [1], '1'],
    ['me=s mode=view hidden=e3', 'view', [], '02'],
  ])('with %s opens as %s', (more, mode, playfor, open) => {
    // South opens 1NT and north raises to 3NT, so south declares. North as user therefore plays
    // seats 0 and 2, while east plays just his own.
    const { deal } = new TestSolo(`${FULL} a=1np3nppp ${more}`)
    expect([deal.mode, deal.playfor, deal.seats.filter(seat => deal.isOpened(seat)).join('')]).toEqual([
      mode,
      playfor,
      open,
    ])
    expect(newDealFrame(deal, { title: '', location: '' })['1_hand']).toBe(
      open.includes('1') ? '982.t864.k5.qt74' : '13',
    )
  })

  test('of preferans passes over the seat that sits out', () => {
    // Four hands of equal size with seat 2 on lead: seat 1 sits out, the turn goes from 0 to 2,
    // and the solver sees seat 1 empty.
    const { deal } = new TestSolo('g=pref n=ak... e=87... s=q.7.. w=..87. lead=2')
    expect([deal.prefDummy, deal.nextMover(0), deal.ddsPBN()]).toEqual([1, 2, 'N:ak... ... q.7.. ..87.'])
  })
})

describe('in the viewer', () => {
  test('the deal is bid, a doubled contract is written with stars, and an undo reopens the auction', () => {
    const solo = started(FULL)
    const { play, deal } = solo
    play.setAuction()
    for (const call of ['n1', 'double', 'pass', 'pass', 'pass']) play.makeBid(call)
    expect([solo.last('contract'), solo.last('state'), solo.last('bidbox'), deal.next]).toEqual([
      '2n1*',
      'playing',
      '',
      3,
    ])
    // The auction is over, so this call must change nothing. The undo then takes back the last of
    // the three passes, and the four calls left, counted from dealer 2, bring the turn to 2 again.
    play.makeBid('s2')
    play.undo()
    expect([solo.last('contract'), solo.last('auction_b'), solo.last('arrows')]).toEqual(['', 's1ndpp', '2'])
    expect(solo.last('bidbox')).toContain('pass,redouble')
  })

  test('cards carry their worth, wrong ones are refused, and a finished deal asks no solver', async () => {
    const solo = started(FINESSE)
    await solo.playCards('s2 sj h2 sk')
    expect(solo.deal.trick.history_str).toBe('s2sj')
    expect(JSON.parse(solo.last('ddnextplay')!)).toMatchObject({ next: 0, inhand: 3, declarerplays: true })
    // The ace's mark was worked out while north was to move, and it goes along with the card into
    // the next request.
    solo.play.tryCard('sa')
    expect(solo.last('ddnextplay')).toBe('{"next":1,"prognosis":"-1"}')
    // North's ace won the first trick, west's king wins the second and south's ace of hearts the
    // third, which makes 2 to 1. With nobody to move, JSON leaves the undefined `next` out.
    await solo.playCards('s4 sq s5 s3 sk h4 h2 h3 ha')
    expect([solo.last('tricks'), solo.last('ddnextplay'), solo.last('arrows')]).toEqual([
      '2,1,0,0',
      '{"prognosis":"-1"}',
      '',
    ])
    solo.play.undo()
    expect([solo.last('tricks'), solo.last('2_hand'), solo.deal.next]).toEqual(['1,1,0,0', '.a..', 2])
  })

  test('the table of tricks gives the first prognosis, and a failure leaves no spinner', async () => {
    const solo = started(`${FULL} c=3n declarer=s`, { solve: async () => ({ N: { S: 10 } }) })
    await solo.robots.ddTable()
    expect(solo.last('ddprognosis')).toBe('{"prognosis":"+1"}')
    let asked = ''
    const solve = async (_: string, { board }: { board?: unknown }) => {
      asked = String(board)
      return { N: { S: 10 } }
    }
    // Four cards are already played here, yet the solver must be asked about the full starting
    // hands.
    const underWay = started(`${FULL} c=3n declarer=s p=sks5s2sa`, { solve })
    await underWay.robots.ddTable()
    expect([asked, underWay.last('ddsolution')]).toEqual([
      'N:65.a72.a8762.k63 982.t864.k5.qt74 a74.kq3.qjt9.a52 kqjt3.j95.43.j98',
      expect.stringContaining('"S":10'),
    ])
    const failing = started(FULL, { solve: () => Promise.reject(new Error('broken')) })
    await failing.robots.ddTable()
    expect(failing.last('ddsolution')).toBe('')
  })

  test('worth that was worked out for an earlier position, or for other cards, is not shown', async () => {
    const answers: ((answer: Fields) => void)[] = []
    const solve = () => new Promise<Fields>(resolve => answers.push(resolve))
    const solo = started(`${FULL} c=3n declarer=s`, { solve })
    // The king is played before the question about the lead is answered, so no mark is known for
    // it and "??" is shown. The late answer must not change that.
    solo.play.tryCard('sk')
    answers[0]!({ plays: [{ suit: 's', rank: 'k', equals: [], score: 3 }] })
    await solo.wait()
    expect(JSON.parse(solo.last('ddnextplay')!)).toEqual({ next: 0, prognosis: '??' })
    solo.play.undo()

    answers.length = 0
    void solo.robots.ddTable()
    solo.robots.dropTable()
    void solo.robots.ddTable()
    // The newer request is answered first, with 9 tricks, exactly what 3NT needs. The older answer
    // of 10 must not replace it.
    answers[1]!({ N: { S: 9 } })
    answers[0]!({ N: { S: 10 } })
    await solo.wait()
    expect(solo.last('ddprognosis')).toBe('{"prognosis":"="}')
  })

  test('preferans is analysed by its own solver', async () => {
    const solo = started(PREF)
    await solo.wait(1)
    expect(JSON.parse(solo.last('ddnextplay')!)).toMatchObject({ next: 1, plays: [{ score: 0 }] })
  })

  test('a stored position and a shared link bring the play back', async () => {
    const solo = started(`${FULL} v=e`, { solve: () => new Promise(() => {}) })
    solo.deal.contract.parse('2n3x')
    solo.play.startContract()
    await solo.playCards('sk s5 s2 sa dq')
    const state = solo.progress.record.state!
    const { deal } = new TestSolo(`${FULL} v=e`)
    expect([deal, new TestSolo(`${FULL} a=1np3nppp`).deal].map(each => isSameDeal(each, state))).toEqual([true, false])
    restorePosition(deal, state)
    const linked = new TestSolo(queryOf(shareParameters(solo.deal, {}))).deal
    for (const each of [deal, linked]) {
      expect([each.ddsPBN(), each.contract.str, each.next, each.vulnerable]).toEqual([
        solo.deal.ddsPBN(),
        '2n3x',
        3,
        '13',
      ])
    }
    // South won the first trick and played dq, so west is to move: a defender, shown together with
    // dummy's hand, seat 0.
    expect(problemView(deal)).toEqual({ onehand: 3, opened: [0] })
    // East has played one of his 13 cards, so his closed hand is sent as "12". In puzzle mode his
    // starting cards go along behind a question mark.
    deal.setOpened(1, false)
    expect([{}, { mode: 'puzzle' }].map(options => shareParameters(deal, options).e)).toEqual([
      '12',
      '?982.t864.k5.qt74',
    ])
  })
})

describe('comes back as it stood', () => {
  const random = testRandom(28)
  const pick = <T>(from: readonly T[]): T => from[Math.floor(random() * from.length)]!
  const STRAINS = ['s', 'h', 'd', 'c', 'n']
  const roads: Record<string, (solo: TestSolo, query: string) => Deal> = {
    'from its stored position': ({ progress }, query) => {
      const { deal } = new TestSolo(query)
      expect(isSameDeal(deal, progress.record.state!)).toBe(true)
      restorePosition(deal, progress.record.state!)
      return deal
    },
    'from its address': ({ deal }) => new TestSolo(queryOf(shareParameters(deal, {}))).deal,
    'from its PBN': ({ deal }) => new TestSolo('', {}, parse_pbn(writePBN(exportOf(deal)))![0]).deal,
  }

  const picture = ({ contract, trick, next, hands }: Deal) => [
    contract.str,
    contract.extra,
    trick.history_str,
    trick.web_tricks,
    next,
    hands.map(hand => hand?.PBN),
  ]

  test.each(Object.entries(roads))(
    '%s: an explained auction, and another contract that was chosen after it',
    (road, open) => {
      const solo = started(FULL, { solve: () => new Promise(() => {}) })
      solo.play.setAuction()
      for (const call of ['n1', 'pass', 'pass', 'pass']) solo.play.makeBid(call)
      const notes = ['15-17 (or a good 14)', '!']
      for (const [bidno, explanation] of notes.entries()) solo.play.addExplain({ bidno, explanation })
      solo.positionChanged()
      const { auction } = open(solo, FULL)
      expect(auction.bbo_str).toBe('1nppp')
      // PBN has only the calls.
      if (!road.includes('PBN')) expect(auction.bids.slice(0, 2).map(({ explain }) => explain)).toEqual(notes)

      // Four spades by west is not what the auction led to, so the link has to name contract and
      // declarer instead of the calls.
      solo.deal.contract.parse('3s4')
      solo.play.startContract()
      solo.play.cardMove(solo.play.legalCards[0]!)
      expect(picture(open(solo, FULL))).toEqual(picture(solo.deal))
    },
  )

  test.each([1, 2, 3, 5, 8, 12, 13])('a deal of %i cards each', size => {
    for (let round = 0; round < 12; round++) {
      const hands = randomDeal(random).map(hand => readHand(hand).cards.slice(0, size))
      // Another layout of the same deal: two hidden hands have exchanged a card.
      const [east, west] = [
        [hands[3]![0]!, ...hands[1]!.slice(1)],
        [hands[1]![0]!, ...hands[3]!.slice(1)],
      ]
      const text = (cards: readonly string[]) =>
        [...'shdc'].map(suit => cards.flatMap(c => (c[0] === suit ? c[1]! : [])).join('')).join('.')
      const seats = hands.map((hand, seat) => `${'nesw'[seat]}=${text(hand)}`).join(' ')
      // An asterisk leaves a hand as it is. The plus signs are escaped, since a bare plus in a
      // query means a space.
      const variants = random() < 0.5 ? ` variants=N:*%2B${text(east)}%2B*%2B${text(west)}` : ''
      const strain = pick(STRAINS)
      const contract = random() < 0.3 ? strain : strain + pick([1, 3, 6, 7]) + pick(['', 'x', 'xx'])
      const query = `${seats} d=${pick([...'nesw'])} contract=${contract} declarer=${pick([...'nesw'])} lead=${pick([0, 1, 2, 3])}${variants}`
      const solo = started(query, { solve: () => new Promise(() => {}) })
      // No card, one, as many as a hand holds, one short of the end, and the end: for 13 cards
      // each that is 0, 1, 13, 51 and 52.
      const length = pick([0, 1, size, size * 4 - 1, size * 4])
      for (let played = 0; played < length; played++) solo.play.cardMove(pick(solo.play.legalCards))
      solo.positionChanged()
      for (const [road, open] of Object.entries(roads)) {
        expect(picture(open(solo, query)), `${road}: ${query}, ${length} cards`).toEqual(picture(solo.deal))
      }
    }
  })
})

describe('in a puzzle', () => {
  test.each([
    ['s2 sq sa s3', 'win', 'continuereplay'],
    ['s2 sa sq s3', 'lose', 'replay'],
  ])('the play %s ends in a %s', async (cards, result, dialog) => {
    // The rule makes west play the jack. After the queen south's side can take all three tricks.
    // After the ace west's king makes one, which is more than 3 - 3 = 0, so winnerOf names the
    // defence.
    const solo = started(`${FINESSE} me=s strategy=play%20w:sj`)
    solo.hasSequel = true
    await solo.playCards(cards)
    expect([solo.puzzle.result, solo.last('dialog'), solo.play.canUndo]).toEqual([result, dialog, false])
  })

  test('the play waits for the auction to be read, the dummy opens before the lead, and the given lead stays', async () => {
    const solo = new TestSolo(`${FULL} a=1np3nppp p=sk me=s`)
    solo.puzzle.start(true)
    // The auction has six calls, more than four, so the long pause of 3000 ms applies and one
    // millisecond is still missing.
    await solo.clock.advance(2999)
    expect(solo.play.phase).toBeUndefined()
    await solo.wait()
    expect(solo.lines.indexOf('.0_hand 65.a72.a8762.k63')).toBeLessThan(solo.lines.indexOf('.cardmove 3sk'))
    expect(solo.play.canUndo).toBe(false)
    await solo.playCards('s5')
    solo.play.undo()
    expect([solo.deal.trick.history_str, solo.deal.next]).toEqual(['sk', 0])
  })

  test('a robot card is dropped when its turn was taken back, or its deal left', async () => {
    const solo = started(`${FINESSE} me=s`)
    solo.play.tryCard('ha')
    // A turn of the real event loop lets the solver's answer in while the table's clock stands
    // still, so the robot's card is still waiting when the undo comes.
    await new Promise(resolve => setImmediate(resolve))
    solo.play.undo()
    await solo.wait()
    expect(solo.deal.trick.history_str).toBe('')
    const served = started(`${PREF} me=0 mode=move`)
    served.robots.cancel()
    await served.wait()
    expect(served.deal.trick.history_str).toBe('')
  })

  test('a variant fails with a card that it lacks, and comes back with the undo', () => {
    const solo = started(`${FINESSE} variants=N:*%2Bk4.3..%2B*%2Bj5.4..`)
    for (const card of ['s2', 'sk']) solo.play.tryCard(card)
    // In the variant west holds j5 and no sk, so only the main layout stays live until the undo.
    expect(solo.deal.layouts.live).toHaveLength(1)
    solo.play.undo()
    expect(solo.deal.layouts.live.map(layout => layout.hands[3]?.PBN)).toEqual(['kj.4..', 'j5.4..'])
  })

  test('robots choose what is best in most layouts, and spare the suits that differ', () => {
    const play = (card: string, score: number) => ({
      suit: card[0]!,
      rank: card[1]!,
      equals: [...card.slice(2)],
      score,
    })
    const answers = [
      { plays: [play('SKQ', 2), play('H2', 2), play('C2', 2)] },
      { plays: [play('SK', 2), play('H2', 2), play('C2', 1)] },
    ]
    // c2 is best in one layout only, and sq is missing from the second. Spades drop out when they
    // are named as differing, and in misere the lowest score, 1, is best.
    expect(bestCards(answers, new Set())).toEqual(['sk', 'h2'])
    expect(bestCards(answers, new Set('s'))).toEqual(['h2'])
    expect(bestCards([{ ...answers[1]!, misere: true }], new Set())).toEqual(['c2'])
  })

  test.each([
    ['the solver', `${FULL} a=1np3nppp me=n puzzle=one`],
    ['the move service', `${PREF} me=0 mode=move`],
  ])('a card of %s does not answer a one-move question', async (_, query) => {
    const solo = started(query)
    // Robots play up to north's turn. Their cards leave the state at "playing"; only the user's
    // own card finishes the question.
    await solo.wait()
    expect([solo.deal.next, solo.last('state')]).toEqual([0, 'playing'])
    solo.play.tryCard(solo.play.legalCards[0]!)
    expect(solo.last('state')).toBe('finished')
  })

  test('the first call answers a one-move question', () => {
    const solo = started('s=aq5.kj4.kq72.j83 d=s me=s marks=1s:10')
    solo.play.makeBid('s1')
    expect(JSON.parse(solo.last('lastgame')!).grades).toEqual({ all: '1s:10', value: '1s' })
    expect([solo.last('state'), solo.progress.record.status]).toEqual(['finished', '100%'])
  })
})

// Marked cards from one area go to the area that is clicked; with two areas marked, a click on one
// of them exchanges the cards. In the rows with an empty result nothing moves.
test.each<[Record<string, Area>, Area, string]>([
  [{ sa: 0, sk: 0, h2: 'spare' }, 0, 'sa:spare sk:spare h2:0'],
  [{ sa: 0 }, 2, 'sa:2'],
  [{ sa: 0 }, 0, ''],
  [{ sa: 0, sk: 1 }, 2, ''],
  [{ sa: 0, sk: 1, h2: 2 }, 2, ''],
])('the editor moves the marked cards %j at a click on %s', (marked, clicked, moved) => {
  const shifts = swapMarked(new Map(Object.entries(marked)), clicked)
  expect(shifts.map(({ card, to }) => `${card}:${to}`).join(' ')).toBe(moved)
})
