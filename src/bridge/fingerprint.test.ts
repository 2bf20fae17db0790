/*
 * Checks the packed form of a board from both ends: many spellings of one deal against a known
 * text, then random deals unpacked again by the test's own arithmetic.
 */
import { expect, test } from 'vitest'
import { RANKS, SEATS, SUITS } from '../cards/deal/cards'
import { randomDeal, testRandom } from '../cards/deal/table.fixture'
import { getFingerprintHex } from './fingerprint'

const suit = 'AKQJT98765432'
/**
 * North holds all the spades, East the hearts, South the diamonds and West the clubs.
 */
const deal = `${suit},.${suit},D${suit},...${suit}`
const hex = '00000000545555a5aaaaeaffffff'

// The first byte is vulnerability times 4 plus dealer: East on board 2 gives 1 * 4 + 1 = 05. One
// missing or short hand is filled in; two missing hands, a repeated card or an unknown sign give
// nothing.
test.each([
  [{ deal, boardno: 1 }, hex],
  [{ deal: `N:${deal.toLowerCase()}`, dealer: 'n', boardno: '17' }, hex],
  [{ deal, dealer: 'E', boardno: 2 }, `05${hex.slice(2)}`],
  [{ deal, boardno: 13 }, `0c${hex.slice(2)}`],
  [{ deal, vuln: 2, boardno: 13 }, `08${hex.slice(2)}`],
  [{ deal }, hex],
  [{ deal: deal.replace(/,\.\.\..*/, '') }, hex],
  [{ deal: `E:.${suit},D${suit},...${suit}` }, hex],
  [{ deal: deal.slice(0, -2) }, hex],
  [{ deal: `${suit},.${suit}` }, undefined],
  [{ deal: deal.replace('D', 'H') }, undefined],
  [{ deal: deal.replace('A', 'K') }, undefined],
  [{ deal: deal.replace('A', '?') }, undefined],
  [{ deal: '' }, undefined],
])('the fingerprint %#', (board, fingerprint) => {
  expect(getFingerprintHex(board)).toBe(fingerprint)
})

test('a fingerprint gives the board back', () => {
  const random = testRandom(11)
  for (let board = 0; board < 50; board++) {
    const hands = randomDeal(random)
    const bytes = Uint8Array.from(getFingerprintHex({ deal: hands.join(',') })!.match(/../g)!, byte =>
      Number(`0x${byte}`),
    )
    // The ace of hearts is card 13: byte 1 + (13 >> 2) = 4, shifted by 2 * (13 % 4) = 2 bits. In
    // `hex` that byte is 54, which yields 1, East.
    const read = [...SEATS].map((_, seat) =>
      [...SUITS]
        .map((_, s) =>
          [...RANKS].filter((_, r) => ((bytes[1 + ((s * 13 + r) >> 2)]! >> (2 * ((s * 13 + r) % 4))) & 3) === seat),
        )
        .map(ranks => ranks.join(''))
        .join('.'),
    )
    expect(read).toEqual(hands)
  }
})
