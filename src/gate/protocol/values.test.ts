/*
 * Checks how wire text becomes values and back: the relaxed JSON reader directly, then the
 * decoding that falls back to plain text, the encoding of arguments, leading flags and the wording
 * of failures. Most cases are tables of input and expected result, so a new rule usually needs
 * just another row.
 */
import { expect, test } from 'vitest'
import { parseJSON5 } from './json5'
import { decodeValue, describeError, encodeValue, parseFlags } from './values'

test.each<[text: string, value: unknown]>([
  [`{a: 1, 'b': [.5, 0x1F, +Infinity,], "c": 'it"s', } // note`, { a: 1, b: [0.5, 31, Infinity], c: 'it"s' }],
  ['/* open\n comment */ [01, 5., -2e3, null, true]', [1, 5, -2000, null, true]],
  [
    String.raw`'\x41é\'\/\n\q\
end'`,
    `Aé'/\nqend`,
  ],
  ['{2: {}, $x_1: []}', { 2: {}, $x_1: [] }],
])('relaxed JSON: %s', (text, value) => {
  expect(parseJSON5(text)).toEqual(value)
})

test.each([
  ['[1,,2]', 'unexpected token'],
  ['{a 1}', 'expected :'],
  ['{a:1 b:2}', 'expected , or }'],
  ['{,}', 'expected key'],
  ['"open', 'unterminated string'],
  ['nullx', 'trailing content'],
  ['', 'unexpected token'],
])('not even relaxed JSON: %s', (text, message) => {
  expect(() => parseJSON5(text)).toThrow(message)
})

test('a member named __proto__ is a member', () => {
  const value = parseJSON5('{__proto__: {admin: 1}}') as object
  expect(Object.keys(value)).toEqual(['__proto__'])
  // The in operator also searches the prototype chain, so this would be true if the member had
  // replaced the prototype.
  expect('admin' in value).toBe(false)
})

test.each<[text: string, value: unknown]>([
  ['', null],
  ['5', '5'],
  ['two words', 'two words'],
  ['{"a":1}', { a: 1 }],
  ['{a:1}', { a: 1 }],
  ['{bad', '{bad'],
  ['[-0x1F]', [Number.NaN]],
])('a value on the wire: %s', (text, value) => {
  expect(decodeValue(text)).toEqual(value)
})

// Text that opens like a structure, or holds a line feed, is quoted; a tab alone is not.
test.each<[value: unknown, text: string]>([
  [null, ''],
  [0, '0'],
  [true, 'true'],
  [{ a: [1] }, '{"a":[1]}'],
  ['{x', '"{x"'],
  ['two\nlines', '"two\\nlines"'],
  ['a\ttab', 'a\ttab'],
])('an argument for the wire: %j', (value, text) => {
  expect(encodeValue(value)).toBe(text)
})

test('flags end where the payload begins', () => {
  // The word -3 has no equals sign and ends the flags, so -y=1 behind it stays in the payload.
  const { flags, payload } = parseFlags('-seq=7 -x= -3 -y=1')
  expect([...flags, payload]).toEqual([['seq', '7'], ['x', ''], '-3 -y=1'])
})

test('failures in words', () => {
  expect(describeError(new TypeError('no'))).toBe('TypeError: no')
  expect(describeError({ type: 'close', code: 1006, reason: '' })).toMatch(/^close code=1006 \(no further detail/)
  expect(describeError(undefined)).toBe('undefined')
})
