/*
 * Throws 1000 random texts, glued together from bits of real syntax, at the readers of deals,
 * tricks, auctions, contracts, briefs and PBN. Most of them are checked only for not throwing; the
 * table, the auction and the contract must also keep a few invariants afterwards.
 */
import { expect, test } from 'vitest'
import { Auction } from '../cards/deal/auction'
import { Contract } from '../cards/deal/contract'
import { TestTable, testRandom } from '../cards/deal/table.fixture'
import { parseBrief, prettyContract } from './brief'
import { getFingerprintHex } from './fingerprint'
import { parser } from './pbn/parser'
import { Strategy } from './strategy'

/**
 * Whole openings such as `[Deal "` stand beside single characters, because chance would hardly
 * ever spell them; `constructor` and `__proto__` are names that a lookup in a plain object finds
 * by inheritance.
 */
const PIECES = [
  ...'akqjt98765432shdcnewxp0123.,:;-*?!+#=()[]{}"\\ \n'.split(''),
  ...[
    '\n\n',
    '[Deal "',
    '[Play "N"]\n',
    '[Auction "#"]\n',
    '"]\n',
    'N:',
    'lead n:',
    'constructor',
    '__proto__',
    'pass',
  ],
]

test('no text is fatal to a reader', () => {
  const random = testRandom(17)
  for (let round = 0; round < 1000; round++) {
    const length = Math.floor(random() * 40)
    const text = Array.from({ length }, () => PIECES[Math.floor(random() * PIECES.length)]).join('')
    for (const game of ['bridge', 'pref'] as const) {
      // The limit of 4 drops further lines, so at most four texts are given as hands.
      const table = new TestTable(text.split('\n', 4), game)
      table.layout.importPBN(text)
      table.trick.parse(text)
      const auction = new Auction({ solo: table })
      auction.parse(text)
      expect(auction.bids.every(({ bid }) => typeof bid === 'string')).toBe(true)
      expect(new Contract(table, text).level).not.toBeNaN()
      expect(table.hands.every(hand => (hand?.count ?? 0) <= 52 && (hand?.closedCount ?? 0) < 100)).toBe(true)
    }
    // The remaining calls have no expectation: they fail the test only by throwing.
    prettyContract(text)
    parseBrief(text)
    getFingerprintHex({ deal: text })
    parser(text)
    new Strategy(text).select({ plno: 0, best: ['sa'], legal: ['sa'], played: [] })
  }
})
