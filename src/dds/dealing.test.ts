/*
 * Checks how conditions are read and tested on hands, and how boards are dealt to meet them. Hands
 * are written as text, spades to clubs between dots, and pbn2cards turns them into the codes that
 * the checks take. Range texts come first, then single hands and partnerships, then whole deals
 * from generateBoards and Dealer, which draw with fixed seeds.
 */
import { describe, expect, test } from 'vitest'
import { seededRandom } from '../base/clock'
import { PACK } from '../cards/deal/cards'
import { checkBalanced, checkHand, checkSlamOptions, type Distribution, getMinMax, pbn2cards } from './conditions'
import { Dealer, generateBoards, prepareOptimize } from './dealing'

// A sign with no number after it leaves the top open, so "5-" means the same as "5+". A lower
// bound of 0 becomes -Infinity, yet "0" alone still caps at 0.
test.each([
  ['5', 5, 5],
  [5, 5, 5],
  ['=5', 5, 5],
  ['5+', 5, Infinity],
  ['5-', 5, Infinity],
  ['2-4', 2, 4],
  ['-3', -Infinity, 3],
  ['0-3', -Infinity, 3],
  ['0', -Infinity, 0],
  ['', -Infinity, Infinity],
  [undefined, -Infinity, Infinity],
  ['few-4', -Infinity, 4],
])('a range %s', (range, least, most) => expect(getMinMax(range)).toEqual([least, most]))

test.each([
  ['kq2.a43.aj954.t2', true],
  ['kqj42.a43.aj9.t2', false],
  ['kq42.a432.aj95.t', false],
  ['kq42.a432.aj9.t2', true],
  ['kq.a4.aj9542.t32', false],
])('balanced: %s', (hand, isBalanced) => expect(checkBalanced(pbn2cards(hand))).toBe(isBalanced))

// The hand tested has 16 points and a 5-1-5-2 shape. "17-15" admits nothing, and seat 0 does not
// read East's rule.
test.each<[Distribution, boolean]>([
  [{ 'n.hcp': '15-17' }, true],
  [{ 'n.hcp': '0' }, false],
  [{ 'n.hcp': '18+' }, false],
  [{ 'n.s': '5', 'n.h': '-1' }, true],
  [{ 'n.d': '0' }, false],
  [{ 'n.hcp': '17-15' }, false],
  [{ 'e.hcp': '0' }, true],
])('a hand under %j', (rules, passes) => {
  expect(checkHand(0, pbn2cards('akq42.a.k9432.t2'), rules)).toBe(passes)
})

test.each([
  ['kq42.a432.aj9.t2', [true, false, true]],
  ['akq42.a.k9432.t2', [false, true, true]],
])('%s as a balanced, an unbalanced and any hand', (hand, passes) => {
  const shapes = ['bal', 'unbal', '']
  expect(shapes.map(shape => checkHand(0, pbn2cards(hand), { 'n.distribution': shape }))).toEqual(passes)
})

describe('slams', () => {
  const hands = (north: string, south: string) => [pbn2cards(north), [], pbn2cards(south), []]

  test.each([
    ['every suit controlled', 'a432.432.432.432', '65..5.k987654', true],
    ['clubs open', 'a432.432.432.432', '65..5.98', false],
  ])('%s', (_, north, south, passes) => {
    expect(checkSlamOptions(hands(north, south), { controls: 'on' })).toBe(passes)
  })

  test('key cards of the partnership and of a hand', () => {
    const rules = { aces: '5-', slamtrump: 's' }
    // North's spade ace, king and queen and heart ace make four key cards, South's diamond ace the
    // fifth.
    expect(checkSlamOptions(hands('akq.a..', '.2.a.'), rules)).toBe(true)
    expect(checkSlamOptions(hands('a.a..', '.2.a.a'), rules)).toBe(false)
    expect(checkHand(0, pbn2cards('akq.a..'), { 'n.s_aces': '4' }, 's')).toBe(true)
    expect(checkHand(0, pbn2cards('akq.a..'), { 'n.s_aces': '5' }, 's')).toBe(false)
  })
})

describe('boards on demand', () => {
  const generate = (request: object) => generateBoards(request, seededRandom(3))

  test('as many as asked for, each a whole deal', () => {
    expect([undefined, 0, 100, -5].map(count => generate({ count }).boards.length)).toEqual([8, 8, 64, 1])
    const { boards, tries, exhausted } = generate({ count: 2 })
    expect({ tries, exhausted }).toEqual({ tries: 2, exhausted: false })
    expect(boards.map(({ dealer, vulnerable }) => dealer + vulnerable)).toEqual(['NNone', 'ENS'])
    for (const { n, e, s, w } of boards) {
      expect([n, e, s, w].flatMap(pbn2cards).sort()).toEqual([...PACK].sort())
      expect(n).toMatch(/^A?K?Q?J?T?9?8?7?6?5?4?3?2?\./)
    }
  })

  test('a known hand stays as it is, tested or not; the others keep to their conditions', () => {
    // South's thirteen known cards skip the test, so a limit of 0 points does not reject their 10.
    const distribution = { s: 'akqjt98765432...', 's.hcp': '0', n: '.AK..', 'n.h': '5+', dealer: 'w', vul: 'all' }
    const { boards } = generate({ distribution, count: 20 })
    expect(boards).toHaveLength(20)
    for (const { n, s, dealer, vulnerable } of boards) {
      expect({ s, dealer, vulnerable }).toEqual({ s: 'AKQJT98765432...', dealer: 'W', vulnerable: 'All' })
      expect(n).toMatch(/^\.AK\w{3,}\./)
    }
  })

  // Thirteen cards hold at most 37 points. In the second case two hands claim the spade ace, so
  // each attempt fails at once but still counts as a try.
  test.each<[Distribution]>([[{ 'n.hcp': '38+' }], [{ n: 'ak..', e: 'a...' }]])('what no deal can meet: %j', rules => {
    expect(generate({ distribution: rules, maxtries: 5000 })).toEqual({ boards: [], tries: 5000, exhausted: true })
  })
})

test('a hand dealt first by the weights of its honours', () => {
  const optimized = { plno: 2, masks: [0b11, 0b100], cum: [1, 4], exclude: ['sa'] }
  const pick = prepareOptimize(optimized, seededRandom(5))
  const hands = Array.from({ length: 400 }, () => pick())
  const both = hands.filter(({ hand }) => hand.includes('sk') && hand.includes('sq'))
  // Without the ace of spades, the third honour is the jack of spades.
  expect(hands.filter(({ hand }) => hand.includes('sj'))).toHaveLength(400 - both.length)
  // `cum` holds running totals: a draw below 1 out of 4 picks mask 0b11, king and queen, so about
  // 100 of 400 hands.
  expect(both.length / 400).toBeCloseTo(0.25, 1)
  expect(hands.every(({ hand, rest }) => hand.length === 13 && new Set([...hand, ...rest]).size === 51)).toBe(true)

  // `exclude` has to name the ace North already holds, or it could be dealt twice. South takes 13
  // of the other 51 cards, leaving the 38 that North's 12 places and the 26 of East and West need.
  const dealer = new Dealer({ n: 'a...' }, seededRandom(5), '', optimized)
  const deal = dealer.deal()!
  expect(deal.flat().sort()).toEqual([...PACK].sort())
  expect(deal[0]).toContain('sa')
})
