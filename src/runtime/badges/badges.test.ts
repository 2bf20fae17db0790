/*
 * Checks the number formats, the colours and the player badge through their returned strings,
 * without a page. The tables put values on both sides of the thresholds, where rounding and form
 * change.
 */
import { expect, test } from 'vitest'
import { env } from '../../base/env'
import { numberWithCommas, prettyCrells, showBalance } from './amounts'
import { rankColors, seatColor } from './colors'
import { fillPlayerHTML } from './player'

const cents = (whole: string, part: string) => `<span>${whole}<span class="cents">.${part}</span></span>`

// 12.29 guards against losing a cent to floating point, and 'always' turns 5 into 5.0. Input that
// is no number gives an empty string, while 0 still shows.
test.each([
  [[12.345], cents('12', '34')],
  [[12.29], cents('12', '29')],
  [[-0.5], cents('−0', '5')],
  [[5, null, 'always'], cents('5', '0')],
  [['7.5'], cents('7', '5')],
  [[5, '?', 'no'], '💰5'],
  [[6000, { currency: '?' }, 'pretty'], '💰6K'],
  [[0], '0'],
  [[undefined], ''],
  [['much'], ''],
] as [Parameters<typeof showBalance>, string][])('showBalance %j is %s', (given, text) => {
  expect(String(showBalance(...given))).toBe(text)
})

// The limits are exclusive: 5000 stays whole and 5001 shortens. A negative amount passes every
// limit by and is never shortened.
test.each([
  [5000, '5000'],
  [5001, '5K'],
  [1_000_001, '1M'],
  [1_300_000, '1.3M'],
  [13_000_000, '13M'],
  [10.4, '10'],
  [9.5, '9.5'],
  [-20000, '−20000'],
  [Number.NaN, '0'],
])('prettyCrells %s is %s', (amount, text) => {
  expect(prettyCrells(amount)).toBe(text)
})

test('thousands stand in groups', () => {
  expect([1234567, 999, '12345 of 1000'].map(numberWithCommas)).toEqual(['1,234,567', '999', '12,345 of 1,000'])
})

test('players of about the same strength have one colour', () => {
  const [green, red, blue, grey] = ['hsl(140 45% 42%)', 'hsl(0 70% 50%)', 'hsl(235 60% 55%)', 'hsl(0 0% 55%)']
  // 1500 and 1520 lie within 50 and share group 0; 1800 opens group 1, the last, and takes the
  // strongest colour. A rating of 0 counts as unrated.
  expect(rankColors([1500, 1520, 1800, 0])).toEqual([green, green, red, grey])
  // A single group has no weakest or strongest end, so it gets the middle colour.
  expect(rankColors([1500, undefined])).toEqual([blue, grey])
  expect(seatColor('Anna')).toBe(seatColor('Anna'))
})

test('a badge shows names as they are and is bound to their record', () => {
  env.IMGPATH = 'https://s.example'
  const badge = fillPlayerHTML(
    { id: '17', itemid: 'user_17', getShowName: '<i>{Home}</i>', subtitle: '"x" <b>' },
    { classes: 'big' },
  ).html
  // The braces are escaped along with the angle brackets, so a name like {Home} is not taken for a
  // phrase.
  expect(badge).toContain('data-name="user_17.showname">&lt;i&gt;&#123;Home&#125;&lt;/i&gt;</span>')
  expect(badge).toContain('data-name="user_17.subtitle">&quot;x&quot; &lt;b&gt;</a>')
  expect(badge).toContain('src="https://s.example/icons/96/nophoto"')
  expect(badge).not.toContain('<i>')
  expect(fillPlayerHTML({ id: 1, name: '+3' }).html).toContain('username hideempty increment')
  expect(fillPlayerHTML(null).html).toBe('')
})
