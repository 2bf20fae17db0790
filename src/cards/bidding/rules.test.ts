/*
 * Checks the rules of bidding, and of the claims, scores and pool sheets around it, on plain
 * values. The tables of offers pass a raw record through `readOffer` and compare the resulting
 * choices as one line of text, so a case covers both the reading and the rule.
 */
import { expect, test } from 'vitest'
import { readContract } from '../../table/parts/contracts'
import { claimScore, readClaim } from '../claims/offer'
import { rectAt } from '../layout/rects'
import { markOf, readPool } from '../pool/sheet'
import { BazarChoice, type BazarPress } from './bazar-choice'
import { liftOf } from './lift'
import {
  bidLines,
  type Choice,
  gridLevels,
  gridStrains,
  isSingleLevel,
  numberChoices,
  readOffer,
  spokenBid,
} from './offer'
import { contractHtml, stepCode, stepIndex } from './prefa-contracts'

/**
 * A dash is a choice that shows but is disabled; one that was filtered out leaves no trace, as in
 * "6 8 9 10".
 */
const written = (choices: Choice[]) => choices.map(({ code, isEnabled }) => (isEnabled ? code : '-')).join(' ')

// From `h1` seven levels are open, so the folded box shows two and reports more. A first bid of
// `c8` is held at row 7, where nothing is high enough.
test.each([
  [{ first: 'h1' }, '- - h1 s1 n1 c2 d2 h2 s2 n2', true],
  [{ first: 'n6' }, '- - - - n6 c7 d7 h7 s7 n7', false],
  [{ first: 'c1', only: 'd3,n3' }, '- d3 - - n3', false],
  [{ first: 'c8' }, '- - - - -', false],
  [{ first: 's7', only: [] }, '- - - s7 n7', false],
])('the bridge lines of %o', (record, cells, hasMore) => {
  const lines = bidLines(readOffer({ type: 'bridge', ...record })!, false)
  expect([written(lines.cells), lines.hasMore]).toEqual([cells, hasMore])
})

// The digit 0 means level 10, so `h0` removes hearts there. Five disabled bids of level 7 remove
// the level, unless `allow` names it: then it stays without strains. In a filled `maxlevels` an
// unnamed strain counts as 0, while an empty one sets no limit.
test.each([
  [{ first: 'd7', last: 'n9' }, '- 7 8 9 -', 7, 'dhn'],
  [{ first: 's0', last: 'n0' }, '- - - - 10', 10, 'scdhn'],
  [{ first: 's6', disable: 's7,c7,d7,h7,n7,h0' }, '6 8 9 10', 10, 'scdn'],
  [{ first: 's6', disable: 's7,c7,d7,h7,n7', allow: '7' }, '6 7 8 9 10', 7, ''],
  [{ first: 's6', maxlevels: { s: 7, h: 8 } }, '6 7 8 9 10', 8, 'h'],
  [{ first: 's6', maxlevels: {} }, '6 7 8 9 10', 8, 'scdhn'],
])('the preferans grid of %o', (record, levels, level, strains) => {
  const offer = readOffer({ type: 'pref', subtype: 'final', ...record })!
  expect([written(gridLevels(offer)), gridStrains(offer, level).join('')]).toEqual([levels, strains])
})

// All five strains of 10 must be gone and no extra word offered; either one left over makes the
// answer false.
test.each([
  [{ first: 's10', allow: '10', disable: 's10,c10,d10,h10,n10' }, true],
  [{ first: 's10', allow: '10', disable: 's10,c10,d10,h10,n10', spec: 'pass' }, false],
  [{ first: 's10', allow: '10' }, false],
])('only a level can be said at %o: %s', (record, isSingle) => {
  expect(isSingleLevel(readOffer({ type: 'pref', subtype: 'final', last: 'n10', ...record })!)).toBe(isSingle)
})

// With `min` 100 the top is 115 but the row runs on to 120, hence the dash. With 150 it ends at
// 160, ten above the minimum, though 165 would be allowed.
test.each([
  [{ type: '1000', min: 100 }, '100 105 110 115 -'],
  [{ type: '1000', min: 150 }, '150 155 160'],
  [{ type: '1000', subtype: 'final', min: 120, max: 140 }, '120 125 130 135 140'],
  [{ type: 'updown', cardscount: 3, except: [2] }, '0 1 - 3'],
])('the numbers of %o', (record, numbers) => {
  expect(written(numberChoices(readOffer(record)!))).toBe(numbers)
})

// At 1e21 adding 5 is lost to rounding, so a loop without the cap on choices could never get past
// its end. The bound of 1000 is loose: only stopping matters here.
test.each([{ min: 1e21 }, { min: -(2 ** 31) }, { subtype: 'final', min: 120, max: 2 ** 53 }])(
  'the numbers of an impossible offer at 1000 come to an end: %o',
  record => {
    expect(numberChoices(readOffer({ type: '1000', ...record })!).length).toBeLessThan(1000)
  },
)

// The presses act on one choice in turn and only the result of the last is compared. Once a suit
// is chosen, the first `pass` sends nothing and the second sends the pass.
test.each<[Record<string, unknown>, BazarPress[], string | undefined]>([
  [{}, ['bid'], undefined],
  [{}, [{ suit: 'a' }, '-', 'bid'], 'a20'],
  [{ x10: 1, minlevel: 8, maxlevel: 9 }, [{ suit: 's' }, '+', '+', 'bid'], 's9'],
  [{}, [{ suit: 'h' }, 'kapo', '+', 'bid'], 'h!1'],
  [{ kapo: 1 }, [{ suit: 'h' }, 'kapo', 'bid'], 'h!'],
  [{ generale: 1 }, [{ suit: 'h' }, 'generale', 'bid'], 'h!!0'],
  [{}, ['pass'], 'pass'],
  [{}, [{ suit: 'h' }, 'pass'], undefined],
  [{}, [{ suit: 'h' }, 'pass', 'pass'], 'pass'],
  [{ double: 'XX' }, ['double', 'bid'], 'redouble'],
])('belote %o after %j sends %s', (record, presses, code) => {
  const choice = new BazarChoice(record)
  expect(presses.map(press => choice.press(press)).at(-1)).toBe(code)
})

// The leading `!` and everything from the first space on are dropped before the other patterns
// apply.
test.each([
  ['!s1 five spades', 's1'],
  ['order:A8S', 'A8S'],
  ['h!1', 'hk'],
  ['h!!0', 'hg'],
  ['plus_girls', 'girls'],
])('after the bid %j the bubble says %s', (said, shown) => expect(spokenBid(said)).toBe(shown))

// "5S" lies below the lowest level and is no step.
test('Greek contracts are steps, and plain ones are upper case', () => {
  expect([stepIndex('7H'), stepCode(24), stepIndex('5S')]).toEqual([8, '10N', -1])
  expect(contractHtml('{Prefa_exo} 8d')).toEqual(contractHtml('exo:8D'))
  expect(contractHtml('SA9N')?.html.html).toMatch(/9\{NT\}.* \{Prefa_solo\} \{Prefa_asoi_said\}/)
  expect(contractHtml('9n')).toBeUndefined()
})

// The box ends at 500 and the hand starts at 450, so with 4 of air it rises 54. A hand ending at
// 280 leaves 300 - 280 - 4 = 16. The last box starts above the table, and the negative lift brings
// its top down to 0.
test('the box rises off the hand, but not into the hand above, and never ends above the table', () => {
  const [box, hand] = [rectAt(0, 300, 200, 200), rectAt(0, 450, 400, 100)]
  const lifts = [liftOf(box, hand, 0, []), liftOf(box, hand, 0, [rectAt(0, 200, 400, 80)])]
  expect([...lifts, liftOf(rectAt(0, -53, 200, 150), rectAt(0, 100, 400, 50), 0, [])]).toEqual([54, 16, -53])
})

// The signs count totals from the number itself: in `9.!..` the `!` falls on 10 and the last sign
// on 12. A number without signs is no claim.
test('a claim suggests the declarer the highest sound total', () => {
  expect([readClaim('9.!..', true), readClaim('9.!..', false)]).toMatchObject([{ suggested: 12 }, { suggested: 10 }])
  expect(readClaim('7..?', false)).toEqual({ minTricks: 7, maxTricks: 9, doubtful: new Set([9]), suggested: 7 })
  expect(readClaim('12', false)).toBeUndefined()
})

// The first digit is the declarer's seat, and the third column lists the vulnerable seats: seat 2
// gets the smaller game bonus against "13", 150 + 300 = 450.
test.each([
  ['2s4', 11, '13', 450],
  ['2s4*', 8, '', -300],
  ['2n6', 12, '02', 1440],
  ['1c1**', 6, '13', -400],
])('%s with %i tricks is previewed', (contract, total, vulnerable, score) => {
  expect(claimScore(readContract(contract, true)!, total, vulnerable)).toBe(score)
})

// The number after an apostrophe is the deal. In deal 3 seat 0 goes from 2 to 6, which is good,
// and seat 2 from 6 to 4, which is bad; `8'2` is older and gets no mark. Progress of 70 out of 60
// stops at 100.
test('the pool sheet: seats, progress and the marks of the latest deal', () => {
  const sheet = readPool("pref4:0,2'1 6║(+4)'3,4'3,8'2;0,6'1 4'3,0;70/60", 4)
  const marks = [...sheet.seats.values()].map(records => records.map((record, number) => markOf(number, record, 3)))
  expect([sheet.type, [...sheet.seats.keys()], sheet.progress]).toEqual(['pref4', [0, 2], 100])
  expect(sheet.seats.get(0)![1]!.entries[1]).toEqual({ value: '6', hasSeparator: true, change: '+4', deal: 3 })
  expect(marks).toEqual([
    [undefined, 'good', 'bad', undefined],
    [undefined, 'bad', undefined],
  ])
})
