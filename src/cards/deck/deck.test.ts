/*
 * Checks the pure parts of the deck code with fixed inputs: parsing of card and hand codes,
 * picture addresses, label and tile-back geometry, and the card size of a table. No page or game
 * is built. The size cases share one base input, and each overrides just the fields that it is
 * about.
 */
import { describe, expect, it } from 'vitest'
import { type SizeInputs, solveCardSize } from './card-size'
import { handCodes, readCode } from './code'
import { deckInfo } from './decks'
import { backsRun } from './domino-backs'
import { labelCenter } from './faces'

// An unknown suit still gives a card, with suit -1, while a missing or unknown rank gives
// undefined.
it.each([
  ['s1', 'card', { suit: 0, range: 10, rank: '10' }],
  ['xK', 'card', { suit: -1, range: 13, rank: 'K' }],
  ['sx', 'card', undefined],
  ['s', 'card', undefined],
  ['A3', 'domino', { suit: 10, range: 11, rank: '3' }],
] as const)('reads the code %s', (code, type, value) => expect(readCode(code, type)).toEqual(value))

// A dotted group beyond the suits is dropped, as is a rank before the first suit letter. A suit
// stays in force across "0", "_" and ",". The "0" of "05..2" survives because the order itself
// contains "0".
it.each([
  ['ak...q.2', 'card', undefined, ['sa', 'sk', 'cq']],
  ['9SAk0h2,_3', 'card', undefined, ['sa', 'sk', null, 'h2', 'h3']],
  ['5', 'domino', '0123456789AB', ['05']],
  ['05..2', 'domino', '0123456789AB', ['00', '05', '22']],
] as const)('reads the hand %s', (text, type, suits, codes) => expect(handCodes(text, type, suits)).toEqual(codes))

it('names the pictures of a deck, also of one that it does not know', () => {
  expect(deckInfo('/atlas').image?.('st')).toBe('/svg/cards/atlas.svg#s1')
  expect(deckInfo('/mydeck').image?.('ct')).toBe('/svg/cards/mydeck/c_10.svg')
})

it('spreads the ranks of a row evenly, and draws no more than fifteen backs', () => {
  expect([0, 1, 2].map(at => Math.round(labelCenter(`${at}/3/0.5`, 80)))).toEqual([32, 40, 48])
  expect([0, 20].map(count => backsRun(count, 50))).toEqual([26, 222])
})

describe('the card size', () => {
  const bridge: SizeInputs = {
    ...{ width: 1200, height: 800, windowHeight: 900, deck: 'simplecolor', ratio: 14 / 19, handCount: 13 },
    ...{ maxPlayers: 4, seatCount: 4, isbridge: true, ispref: false, isdomino: false, newLayout: true },
    ...{ isNarrow: false, pointerFine: true, isOneHand: false, canOperate: false, noNames: false },
    ...{ mayShrinkAvatars: true, predictsSides: false, openHands: undefined, avatars: undefined },
    ...{ widestSideSuit: 0, sideBoxMax: 0, sideReserve: 0 },
  }

  // The low phone guards the finger rule: avatars leave 430 - 48 - 24 = 358 px, less than its
  // width of 375, yet (375 - 100) / 13 is about 21 px a card, below 24, so it stays upright.
  it.each<[string, Partial<SizeInputs>, object]>([
    ['a lying table', {}, { height: 104, sideRoom: 358, compact: false }],
    ['a phone', { width: 390, height: 700 }, { height: 61, sideRoom: 0, cornerZone: null, smallAvatar: 24 }],
    ['a low phone', { width: 375, height: 430, windowHeight: 553 }, { sideRoom: 0, cornerZone: null }],
    ['a lying phone', { width: 800, height: 340, windowHeight: 380 }, { height: 50, compact: true }],
    ['three seats', { maxPlayers: 3, seatCount: 3, isbridge: false }, { height: 116, pinnedAssumed: 164 }],
    ['the atlas', { width: 390, height: 700, deck: '/atlas', ratio: 2 / 3 }, { height: 88 }],
    ['a long side suit', { width: 500, deck: 'backcolor', ratio: 0.8, widestSideSuit: 6 }, { height: 31 }],
  ])('at %s', (_, change, expected) => {
    const size = solveCardSize({ ...bridge, ...change })
    expect({ ...size, height: Math.round(size.height), sideRoom: Math.round(size.sideRoom) }).toMatchObject(expected)
  })

  // Absent or incomplete avatar counts are replaced by those of four seats, so all three inputs
  // reserve the same room.
  it('does not jump when the empty seats are taken', () => {
    const heights = [undefined, { center: 1, side: 0, total: 1 }, { center: 2, side: 2, total: 4 }].map(
      avatars => solveCardSize({ ...bridge, avatars }).height,
    )
    expect(new Set(heights).size).toBe(1)
  })
})
