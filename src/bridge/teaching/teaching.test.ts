/*
 * Checks the parts of teaching that need no page: phrases turned into calls, the shield's states
 * and texts, and the bidding exercises. The exercises run on a clock moved by hand and a store in
 * memory, so delays pass at once and the saved counts can be read. Their output is taken apart
 * into records, of which the latest of each name is compared.
 */
import { describe, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { memoryStorage } from '../../base/storage'
import { type PracticeKeys, Ruler } from './practice'
import { getNextBids, precompile, readBoard } from './practice-script'
import { analysisOf, badgeOf, messageOf, readLastDeal, readStatus } from './shield-texts'
import { parsePhrase } from './spoken-calls'

test.each([
  ['Две пики!', 's2'],
  ['2 без козыря', 'n2'],
  ['три сердца', 'h3'],
  ['четыре пики контра', 'double'],
  ['контраконтра', 'redouble'],
  ['спасибо', 'pass'],
  ['один', undefined],
  ['пики', undefined],
])('"%s" is the call %s', (phrase, code) => {
  expect(parsePhrase(phrase)).toBe(code)
})

describe("the Master's shield", () => {
  // Switched on, not bought, and dearer than what is available: all three are needed for
  // `nocrells`.
  const poor = { state: 'none', on: 1, cost: 500, available: 100 }
  // Seats 0 and 2 both won, but seat 2 made two mistakes, which sets the two apart on the badge.
  const last = readLastDeal({ lastdeal: { dealno: 4, diff: 1, won: '02', mistakes: [0, 0, 2], solvedtricks: 7 } })!

  test('sleep comes before want of crells, and that before the state', () => {
    // Each reply lacks one ground of the one before: first the sleep goes, then the switch that
    // lets poverty count.
    const replies = [{ ...poor, sleep: 1, misere: 1 }, poor, { ...poor, on: 0 }]
    expect(replies.map(reply => readStatus(reply).state)).toEqual(['sleep', 'nocrells', 'none'])
  })

  test('the shield is offered at what it costs, and not before that is known', () => {
    const offer = { state: 'none', reason: '' }
    expect(messageOf(offer)).toBeUndefined()
    expect(messageOf(readStatus({ ...offer, cost: 800 }))?.html).toMatch(/800/)
  })

  test('own mistakes outweigh a gain on the badge', () => {
    expect([badgeOf(last, 0), badgeOf(last, 2)]).toEqual([
      { badge: ' ', badgestyle: 'good' },
      { badge: '2', badgestyle: 'bad' },
    ])
  })

  test('the analysis lists mistakes as text, and forgets the optimum of an old deal', () => {
    // The empty first list forces the fall back to the other. The second card carries a tag in
    // place of a rank, to show that it does not come out as markup.
    const status = readStatus({
      mistakes: [],
      lastdeal_mistakes: [{ card: 'ht', cardtricks: 5, tricks: 7 }, { card: 's<i>' }],
    })
    const html = analysisOf(status, last, 5)?.html
    // 5 tricks instead of 7 make the -2. The last deal is 4, so at deal 5 it is the previous one
    // and its optimum still counts.
    expect(html).toMatch(/Previousdeal.*Optimalresult.*<td>10❤.*>-2</s)
    expect(html).not.toContain('<I>')
    // At deal 6 the optimum is too old, and without a status there are no mistakes, so the whole
    // analysis is absent.
    expect(analysisOf(undefined, last, 6)).toBeUndefined()
  })
})

describe('bidding practice', () => {
  const SCRIPT = `title Partner's raise
    board n ns
    me s akq.jt9.876.5432
    ; A comment
    #1S P ?
    ? 2H P P P
    ? 2S X P P P
    .ifbid 2S praise
    fail no
    #praise
    ok well
    /bid
    board s
    me s
    #1N
    .eval alert(1)
    ok`

  function start(script: string) {
    const [clock, store, records] = [new ManualClock(), memoryStorage<PracticeKeys>(), {} as Record<string, string>]
    // Keeps the latest value of each record, taken from lines such as ".dialog replay". A line
    // without a value after the name does not match and changes nothing.
    const output = (text: string) => {
      for (const [, name = '', value = ''] of text.matchAll(/^\.(\w+) (.*)$/gm)) records[name] = value
    }
    const ruler = new Ruler('drill', { clock, store, output, log() {} })
    ruler.goData(script)
    const play = async (move: string) => {
      ruler.move(move)
      // The ruler works by this clock, so ten seconds are let pass after a move for its answers to
      // come out.
      await clock.advance(10_000)
    }
    return { clock, store, records, play }
  }

  test('a prefix continues in the forks after it, and its question mark is no call', () => {
    const board = readBoard(precompile(SCRIPT).boards[0]!)
    // After an empty line the prefix gives `s1`. After `s1 p` both forks are open, and after `s1 p
    // s2` only the second is left, with `x`.
    expect(['', 's1 p', 's1 p s2'].map(line => getNextBids(board, line))).toEqual([['s1'], ['h2', 's2'], ['x']])
  })

  test('the user is held to the system, and a solved board counts no more', async () => {
    // `replace` changes the first match alone, which is the double after 2S. Without it that fork
    // runs out in passes once the user has bid.
    const { clock, store, records, play } = start(SCRIPT.replace('X P P P', 'P P P'))
    expect(JSON.parse(records.bigstate!).text).toBe("Partner's raise. {Dealno,1%2F2}")
    await clock.advance(10_000)
    expect(JSON.parse(records.bidbox!)).toMatchObject({ only: 'h2,s2', first: 'n1', spec: '' })
    await play('bid n3')
    // The wrong bid is not in the auction, which still ends with the partner's 1S and the pass.
    expect([records.auction, records['2_hand']]).toEqual(['0s1,1p,', 'akq.jt9.876.5432'])
    await play('bid s2')
    expect([records.bigstate, records.dialog]).toEqual(['OK. well bid', 'continuereplay'])
    await play('replay')
    await play('bid h2')
    expect([records.bigstate, records.dialog]).toEqual(['Торговля окончена', 'replay'])
    // One attempt with one miss, from `n3`, is all that is kept: the second round with `h2` added
    // nothing, for the board was done already.
    expect(store.json('drill_board_1')).toEqual({ attempts: 1, fails: 0, misses: 1, done: 1 })
    await play('continue')
    await play('bid n1')
    await play('continue')
    // The number of the board is saved too, and here it stands at the second and last one.
    expect([records.dialog, store.get('drill_board')]).toEqual(['completereplay', '2'])
  })

  // Besides a plain success, the rows cover a bid for which the script has no fork, two labels
  // that jump to each other without end, and a board with no calls. In each case the exercise must
  // finish with a text and not hang.
  test.each([
    ['board s\nme s\n#X\nok fine', 'bid double', 'OK. fine'],
    ['board s\nme s\n#1C P P P 1D', 'bid c1', 'Fork c1 p p p not found'],
    ['board s\nme s\n#1C\n.goto a\n#a\n.goto b\n#b\n.goto a', 'bid c1', 'Торговля окончена'],
    ['board n\nme s', 'bid c1', 'Торговля остановилась'],
  ])('the script %j ends after "%s" with "%s"', async (script, move, text) => {
    const { clock, records, play } = start(script)
    await clock.advance(1000)
    await play(move)
    expect([records.state, records.bigstate]).toEqual(['finished', text])
  })
})
