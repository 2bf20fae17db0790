/*
 * Checks the poker rules that can be tested without a table: showing and reading amounts, bets and
 * combinations, the choice of a game, stored deals and the seating. Many cases are rows of input
 * and expected result, so a further case is often just another row. The language of the phrases is
 * shared state, which the one test that changes it puts back.
 */
import { expect, it, onTestFinished } from 'vitest'
import { phrases } from '../../lang/active'
import { amountOf, fastBets, getShow } from './amounts'
import { describeChoice, FIRST_CHOICE, readChoice, ruleText } from './controls/game-choice'
import { framesOf } from './protocol'
import { readBet, readCombine } from './records'
import { findIssues, planSeating } from './seating'

const BLINDS = { big: 20, blindScale: true }
const MONEY = { big: 20, blindScale: false }

// With a big blind of 20, 300 is shown as 15 BB; a space at the end leaves out the unit. Without a
// known blind the amount stays as it is, though the scale is on.
it.each([
  ['300', BLINDS, '15 BB'],
  ['30', BLINDS, '1.5 BB'],
  ['raise 300', BLINDS, 'raise 15 BB'],
  ['300 ', BLINDS, '15'],
  ['0', BLINDS, '0'],
  ['All-In', BLINDS, 'All-In'],
  ['All-In 7400', MONEY, 'All-In 7K'],
  ['7400', { big: undefined, blindScale: true }, '7400'],
])('shows %s', (value, scale, text) => expect(getShow(value, scale)).toBe(text))

it('rounds and shortens no price', () => {
  expect(['5499', 'Call 5499', '12.49'].map(price => getShow(price, MONEY, false, true))).toEqual([
    '5499',
    'Call 5499',
    '12.49',
  ])
  expect(getShow('249', BLINDS, false, true)).toBe('12.45 BB')
})

it('shows an amount with the reader’s decimal sign', () => {
  const before = phrases.language
  // Registered before the change, so the language is restored even when the expectation fails.
  onTestFinished(() => void (phrases.language = before))
  phrases.language = 'ru'
  expect([getShow('30', BLINDS), getShow('6.25 ', MONEY), getShow('6.25', MONEY)]).toEqual(['1,5 BB', '6,25', '6,25'])
})

// 62 blinds of 20 would be 1240, but the range ends at 1234. On the slider 17 means the minimum of
// 333 and not 340, and 20.7 means 400 and not 414; typed without it, 20.5 is exactly 410.
it.each([
  [62, BLINDS, true, 1234],
  [17, BLINDS, true, 333],
  [20.7, BLINDS, true, 400],
  [20.5, BLINDS, false, 410],
  [500.9, MONEY, true, 500],
  [9999, MONEY, false, 1234],
])('takes the shown %d for an exact amount', (shown, scale, isSlider, amount) => {
  expect(amountOf(shown, { min: 333, max: 1234, value: 333, precision: 1 }, scale, isSlider)).toBe(amount)
})

it('offers each fast amount once, the pot first', () => {
  const slider = { min: 10, max: 250, value: 10, precision: 1 }
  const names = (pot: number) =>
    fastBets({
      slider,
      buttons: [
        [250, 'All-In'],
        [pot, 'Pot'],
      ],
    }).map(([, name]) => name)
  // With a pot of 250 both buttons have the same amount, and only the pot's name is left.
  expect([names(125), names(250)]).toEqual([['Pot', 'All-In'], ['Pot']])
})

it('reads bets and combinations, also broken ones', () => {
  expect(['raise All-In 500', '20'].map(readBet)).toEqual([
    { action: 'raise', amount: '500', isAllIn: true },
    { action: 'bet', amount: '20', isAllIn: false },
  ])
  // "100%" is no valid percent escape, and has to come through unchanged instead of throwing.
  expect(['Two%20pairs[Low]', '100%'].map(readCombine)).toEqual([
    { win: 'Two pairs', lose: 'Low' },
    { win: '100%', lose: '' },
  ])
})

it('keeps the limit of a choice where the game allows it', () => {
  const fixed = readChoice('FL H', FIRST_CHOICE)
  // Each choice starts from fixed limit: only the last game keeps FL, the others get a limit of
  // their own.
  expect(['O HILO', 'SD', 'H'].map(text => ruleText(readChoice(text, fixed)))).toEqual(['PL O Hi/Lo', 'NL SD', 'FL H'])
  expect(describeChoice({ ...fixed, twoFlops: true })).toBe("FL Hold'em {twoflops}")
})

it('turns a stored deal into frames', () => {
  const frames = framesOf('GPLO5l2-0D-0B60-2F-x-P120-Fsa,hk-CPair')
  // Eight tokens give six frames, as "0D" and "x" have none.
  expect(frames.map(({ name }) => name)).toEqual(['🚦', '🔴', '🟤', 'pot', 'flop', '🏁'])
  expect(frames[0]!.play).toMatchObject({ rules: { limit: 'PL', ptype: 'O5', hilow: true, flops: 2 } })
})

const plan = (width: number, height: number, seated: number, boxWidth = 160, boxHeight = 56) =>
  planSeating({ width, height, sides: 10, seated, boxWidth, boxHeight })

// At 1000x700 the table is 600 wide, too little for four boxes of 160 above, so nine people get
// 322 instead of 314. At 1500x600 it is 900 wide and 314 fits. With 0 people all ten seats are
// laid out.
it.each([
  [1000, 700, 6, '121'],
  [1500, 600, 9, '314'],
  [1000, 700, 9, '322'],
  [1000, 700, 10, '323'],
  [390, 650, 0, '141'],
  [320, 340, 0, '141'],
])('seats %dx%d with %d people as %s', (width, height, seated, model) => {
  expect(plan(width, height, seated).model).toBe(model)
})

it('begins in the middle below and goes clockwise; narrows boxes as a last resort', () => {
  const { places } = plan(1000, 700, 10)
  expect(places.map(({ type }) => type[0]).join('')).toBe('bblltttrrb')
  expect(places[0]!.x).toBe(500)
  // The table is 460 - 2 × 162 = 136 wide, and the box gets 2 less.
  expect(plan(460, 400, 6, 160)).toMatchObject({ model: '121', narrowedTo: 134 })
})

it('finds seats that overlap or leave the area', () => {
  // From -10 a seat reaches to 90: 10 beyond the edge, and 10 into the one that begins at 80.
  const seat = (left: number) => ({ left, top: 0, width: 100, height: 50 })
  const table = { left: 100, top: 100, width: 300, height: 300 }
  expect(
    findIssues({ width: 500, height: 500 }, table, [
      ['seat0', seat(-10)],
      ['seat1', seat(80)],
    ]),
  ).toEqual([
    { a: 'seat0', b: 'edge', px: 10 },
    { a: 'seat0', b: 'seat1', px: 10 },
  ])
})
