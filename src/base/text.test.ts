/*
 * Checks the text helpers and the time conversion at their edges: byte limits, empty texts, marks
 * beside letters and half characters.
 */
import { expect, test } from 'vitest'
import { capitalize, cutBytes, fixedEncodeURIComponent, withApostrophes } from './text'
import { checkMS } from './time'

// A Cyrillic letter takes two bytes and the emoji four: 5 bytes hold two letters with one to
// spare, while "ab😀" needs 2 + 4 = 6.
test.each([
  ['мама', 5, 'ма'],
  ['ab😀c', 5, 'ab'],
  ['ab😀c', 6, 'ab😀'],
  ['short', 5, 'short'],
  [undefined, 5, ''],
])('cutBytes(%j, %i) never cuts a character in two', (text, max, cut) => {
  expect(cutBytes(text, max)).toBe(cut)
})

test('checkMS takes seconds and milliseconds', () => {
  expect(checkMS('1767000000')).toBe(1_767_000_000_000)
  expect(checkMS(1_767_000_000_000)).toBe(1_767_000_000_000)
  // The largest number still read as seconds.
  expect(checkMS(999_999_999_999)).toBe(999_999_999_999_000)
})

test('capitalize lowers the rest', () => {
  expect(['', 'bRIDGE', 'éTÉ'].map(capitalize)).toEqual(['', 'Bridge', 'Été'])
})

test('the mark of every keyboard is an apostrophe after a letter, and a quotation mark elsewhere', () => {
  expect(withApostrophes(`Мар'яна D'Amico 'Ace'`)).toBe(`Мар’яна D’Amico 'Ace’`)
})

test('an encoded text stands inside quotes, and half a character does not break it', () => {
  expect(fixedEncodeURIComponent(`it's "(a*b)!"`)).toBe('it%27s%20%22%28a%2Ab%29%21%22')
  // The lone surrogate becomes U+FFFD, whose UTF-8 bytes are EF BF BD.
  expect(fixedEncodeURIComponent('\ud83d')).toBe('%EF%BF%BD')
})
