/*
 * Pins down how briefs, contract codes and protocol rows are read and printed. Tables pair an
 * input with its exact result, unreadable input included. The functions are called directly,
 * without set-up or shared state.
 */
import { expect, test } from 'vitest'
import { type DealBrief, parseBrief, prettyBrief, prettyContract, rowAddr, unbrief } from './brief'

// The briefs in the closing spread must come back empty: a space may follow the level but not
// precede the declarer, stars go before the seat, a level runs from 1 to 7, and a result needs its
// sign.
test.each<[string | undefined, DealBrief]>([
  [undefined, {}],
  ['  ', {}],
  [' Pass ', { contract: 'pass' }],
  ['4SN=', { contract: 's4', declarer: 'N', tricks: '=' }],
  ['4 sn+', { contract: 's4', declarer: 'N', tricks: '+' }],
  ['S4XN-1', { contract: 's4*', declarer: 'N', tricks: '-1' }],
  ['4SNX-2', { contract: 's4*', declarer: 'N', tricks: '-2' }],
  ['4SXNX', { contract: 's4*', declarer: 'N' }],
  ['7H**E', { contract: 'h7**', declarer: 'E' }],
  ['3NTE+1', { contract: 'n3', declarer: 'E', tricks: '+1' }],
  ['3NE', { contract: 'n3', declarer: 'E' }],
  ...['4 S N', 'S 4N', '4SN**', '3NT', '8SN', '0SN', '4SN10'].map((brief): [string, DealBrief] => [brief, {}]),
])('the brief %j', (brief, read) => {
  expect(parseBrief(brief)).toEqual(read)
})

// A bare count is measured against the level plus six: in 3NT, 10 gives +1 and 8 gives -1.
test.each([
  [{ contract: 's4*', declarer: 'N', tricks: '=' }, '4♠X N ='],
  [{ contract: 'n3', declarer: 'S', tricks: 10 }, '3NT S +1'],
  [{ contract: 'n3', declarer: 'S', tricks: '9' }, '3NT S ='],
  [{ contract: 'n3', declarer: 'S', tricks: 8 }, '3NT S -1'],
  [{ contract: '4H' }, '4♥'],
  [{ contract: 'P', declarer: 'N', tricks: '=' }, 'pass'],
  [{ contract: 'Weird', declarer: 'N' }, 'weird'],
  [{ declarer: 'N' }, ''],
])('the row %o', (row, text) => {
  expect(prettyBrief(row)).toBe(text)
})

test('a contract as markup; what it can not read stays text', () => {
  const hearts = '4<span data-suit="h">♥\uFE0E</span>'
  // 24h can't be read whole, so its first digit is dropped and 4h is read.
  expect(['24h', '4h', 'h4'].map(code => prettyContract(code).html)).toEqual([hearts, hearts, hearts])
  expect(prettyContract('n3**').html).toBe('3NT<span data-doubled="**">XX</span>')
  expect(prettyContract('<img src=x>').html).toBe('&lt;img src=x&gt;')
  expect([undefined, '', 'P', 'XYZ'].map(code => prettyContract(code).html)).toEqual(['', '', 'pass', 'XYZ'])
})

test('a row is completed from its brief unless it names a contract, and knows where its deal is filed', () => {
  expect(unbrief({ brief: '4SN=' })).toEqual({ brief: '4SN=', contract: 's4', declarer: 'N', tricks: '=' })
  // An empty contract still counts as named, so the brief is not unpacked.
  expect(unbrief({ brief: '4SN=', contract: '' })).toEqual({ brief: '4SN=', contract: '' })
  expect(unbrief(undefined)).toBeUndefined()
  expect([{ dealset: 57, tour: 9 }, { dealset: '', tour: 9 }, { tour: 9 }, {}].map(rowAddr)).toEqual([
    57,
    '',
    'event:9',
    undefined,
  ])
})
