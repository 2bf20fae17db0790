/*
 * Checks parseBrief on packed texts, on pairs and on unreadable input, then flagsOf on the flag
 * characters. Unreadable or absent text must give an empty object, while "s=0" must give
 * undefined.
 */
import { expect, test } from 'vitest'
import { flagsOf, parseBrief } from './brief'

/**
 * The optional sub and i go through more; an empty t or f is still expected as an empty string.
 */
const packed = (legacy: string, n: string, t: string, c: string, f: string, o: string, more = {}) => ({
  legacy,
  n,
  t,
  c,
  f,
  o,
  ...more,
})

// Only the first "=" splits a pair and a repeated key keeps its last value, hence "d=e".
test.each([
  ['41#7', packed('41#7', '4', '', '1', '', '7')],
  ['12XC0#3 and more', packed('12XC0#3 and more', '12', 'XC', '0', '', '3')],
  ['4RB1k?#12-abc', packed('4RB1k?#12-abc', '4', 'RB', '1', 'k?', '12', { i: 'abc' })],
  ['2Gs3>V#1', packed('2Gs3>V#1', '2', 'G', '3', '>V', '1', { sub: 's' })],
  ['4RB1', {}],
  ['-', {}],
  ['', {}],
  [undefined, {}],
  ['t=RB,x,,n=4', { t: 'RB', x: '', n: '4' }],
  ['a=b=c,a=d=e', { a: 'd=e' }],
  ['t=RB,n=4,s=0', undefined],
])('the brief %j reads as %j', (text, brief) => {
  expect(parseBrief(text)).toEqual(brief)
})

test('flags stand anywhere, and mandatory video wins', () => {
  const none = { tv: false, freeKibi: false, premium: false, askCome: false, video: undefined }
  expect(flagsOf({})).toEqual(none)
  expect(flagsOf({ f: 'xv>' })).toEqual({ ...none, tv: true, video: 'optional' })
  expect(flagsOf({ f: '?vPVk' })).toEqual({
    tv: false,
    freeKibi: true,
    premium: true,
    askCome: true,
    video: 'mandatory',
  })
})
