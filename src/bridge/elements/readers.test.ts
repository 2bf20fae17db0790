/*
 * Feeds short samples to the functions that read auctions, hands, protocols and par contracts, and
 * compares the results. The auction cases go through two functions, parsing and then trimming. The
 * round trip writes a hand out and reads it back.
 */
import { expect, test } from 'vitest'
import { parseBBO, withoutClosingPasses } from './bids'
import { cleanPBN, typedForm } from './hand-text'
import { groupProtocols, rating, readParContracts } from './protocol-list'
import { parseInitial } from './seats'

test.each([
  ['1S 2H(transfer) P 3N! P P P', '1S 2H!transfer P 3N!'],
  ['P P P P', 'P P P P'],
  ['{opening pass} 1c X 3NT!', '1C 3N'],
])('the auction %s is drawn as %s', (text, drawn) => {
  const calls = withoutClosingPasses(parseBBO(text))
  // An alert shows as "!" with its note right behind it, so 2H with the note "transfer" gives
  // "2H!transfer".
  expect(calls.map(({ bid, alert, note }) => `${bid}${alert ? '!' : ''}${note}`).join(' ')).toBe(drawn)
})

test.each([
  ['A10 - KQ2 J', 'at..kq2.j'],
  ['KAK', 'ak'],
  [undefined, ''],
])('the typed hand %s is %s', (text, hand) => expect(cleanPBN(text)).toBe(hand))

test.each(['akq..87654.32', '.akq.87654.32', 'a...2'])('%s survives being typed', hand => {
  expect(cleanPBN(typedForm(hand))).toBe(hand)
})

test('dealer and vulnerability are read from the initial text', () => {
  expect(['s/both', 'N/None', ''].map(parseInitial)).toEqual([{ dealer: 2, vul: 'all' }, { dealer: 0, vul: '' }, {}])
})

test('protocols are sorted for the viewer, and equal ones share a row unless one is his', () => {
  const game = { contract: 's4', declarer: 'N', tricks: '=', score: 420 }
  const protocols = [game, { ...game, players: [7] }, game, { contract: 's4', score: -50 }, {}, { mine: true }]
  // Seen from East the order turns round: -50 comes before 420. The entry marked `mine` leads even
  // without a score, and player 7's 420 keeps its own row beside the two equal ones.
  const rows = groupProtocols(protocols, { pov: 'e' }, '7')
  expect(rows.map(row => [row.protocol.score, row.members.length, row.isMine])).toEqual([
    [undefined, 1, true],
    [-50, 1, false],
    [420, 2, false],
    [420, 1, true],
    [undefined, 1, false],
  ])
})

test('results are rated at their limits', () => {
  // -2 and 40 are still good; -3 and 39.9 no longer are.
  expect([-2, -3, -10].map(imps => rating(imps, 'imps'))).toEqual(['good', 'warn', 'bad'])
  expect([40, 39.9, 9.9].map(percent => rating(percent, 'mp'))).toEqual(['good', 'warn', 'bad'])
})

test('the par names a contract once for a side, and keeps what it cannot read', () => {
  // 4SN and 4SS merge under seat 0, while 7NT= names no declarer and stays plain text.
  expect(readParContracts('4SN, 4SS; 3NTEW,5 ♥ W x -2, 7NT=')).toEqual([
    { contract: 's4', declarer: 0, result: '' },
    { contract: 'n3', declarer: 1, result: '' },
    { contract: 'h5*', declarer: 3, result: '-2' },
    '7NT=',
  ])
})
