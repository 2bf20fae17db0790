/*
 * Checks how hands and layouts read card text, hide cards, list legal moves and return to the
 * dealt state. Most cases build a Cardset or a Cardlayout on a TestTable and compare the dotted
 * text that comes back. The shared table has no hands and every seat open, so a test that closes a
 * seat or sets a trump builds a table of its own.
 */
import { expect, test } from 'vitest'
import { Cardlayout } from './cardlayout'
import { boardVulnerability, cardWideFormat, makeplno } from './cards'
import { Cardset } from './cardset'
import { randomDeal, TestTable, testRandom } from './table.fixture'

const table = new TestTable([])
const hand = (text: string) => new Cardset(table, 0, text)

// A leading "-" before a dot is an empty suit and stays, but in "-13" it marks a closed hand and
// is cut. Empty text passes as a number of no digits, so it gives 0 unknown cards and prints as
// "...".
test.each([
  ['-.akq.jt98.765432', '.akq.jt98.765432'],
  ['akqjt98.-.-.765432', 'akqjt98...765432'],
  ['AK.10 9.Q.2', 'ak.t9.q.2'],
  ['sa10', 'at...'],
  ['h2sakx,c_d5', 'ak.2.5.'],
  ['?ak...2', 'ak...2'],
  ['98.76', '98.76..'],
  ['?12', '12'],
  ['-13', '13'],
  ['', '...'],
])('the hand %j reads as %j, which reads as itself', (text, pbn) => {
  expect(hand(text).PBN).toBe(pbn)
  expect(hand(hand(text).PBN).PBN).toBe(pbn)
})

// The second parse runs without `initial`, so the three dealt cards outlive it. That is why
// `redeal` can drop the count of 12 and bring them back.
test('a number tells how many cards a hand holds and leaves what it was dealt', () => {
  const known = hand('ak...2')
  known.parse('?12')
  expect([known.closedCount, known.count, known.initialCount]).toEqual([12, 0, 3])
  known.redeal()
  expect(known.PBN).toBe('ak...2')
})

test('a hidden hand shows its size, and in a puzzle link its dealt cards', () => {
  const table = new TestTable(['ak...2', '', '', ''])
  const north = table.layout.hands[0]!
  // This changes the suits but not the text kept from the last read, hence "a...2" for the table
  // and "ak...2" for the link.
  north.remove('sk')
  expect([north.web_str, north.url_str()]).toEqual(['a...2', 'ak...2'])
  table.setOpened(0, false)
  expect([north.web_str, north.url_str(), north.url_str(true), north.isOpened]).toEqual(['2', '2', '?ak...2', false])
})

// A hand void in the led suit may play anything else at bridge, but must trump at preferans if it
// can. Without a trump there, an empty suit still leaves its letter: "shqc7" is no spades, the
// queen of hearts and the seven of clubs.
test.each([
  ['bridge', undefined, 'ak.2..3', undefined, 'ak.2..3'],
  ['bridge', undefined, '.2..', undefined, 'h2'],
  ['bridge', 's', 'ak.2..3', 'h9', 'h2'],
  ['bridge', 's', 'ak.2..3', 'd9', 'sakh2c3'],
  ['pref', 's', 'ak.q..7', 'd9', 'sak'],
  ['pref', 's', '.q..7', 'd9', 'shqc7'],
] as const)('at %s with trump %s the hand %s plays to %s: %s', (game, trump, text, lead, legal) => {
  const table = new TestTable([text], game)
  table.trump = trump
  expect(table.layout.hands[0]!.getLegalMoves(lead)).toBe(legal)
})

test('three full hands make the fourth, which comes back after the play', () => {
  const deal = randomDeal(testRandom(1))
  const layout = new Cardlayout(table, [...deal.slice(0, 2), '', deal[3]])
  expect(layout.startPBN).toBe(deal.join(' '))
  expect([layout.startCards, layout.knownHands]).toEqual([13, 4])
  const south = layout.hands[2]!
  // South was worked out from the other three hands, so getting this card back shows that such a
  // hand counts as dealt too.
  south.remove(south.toArray()[0]!)
  layout.redeal()
  expect(layout.PBN()).toBe(deal.join(' '))
})

// The three hands hold 39 cards but only 38 different ones, which leaves 14 for West, too many for
// a hand of 13.
test('cards held twice are told once, and the fourth hand is not guessed from them', () => {
  const table = new TestTable(['akqjt98765432...', '2.akqjt9876543..', '..akqjt98765432.', ''])
  expect(table.alerts).toEqual(['Multiple card S2 (E and N)'])
  expect(table.layout.hands[3]!.count).toBe(0)
})

// The text starts at East and goes round by "+": East gets "aj...", "*" keeps South from the base,
// West stays empty and North gets "kq...".
test('a variant replaces some hands and tells the suits that changed', () => {
  const base = new Cardlayout(table, ['ak...', 'qj...', '.ak..', '.qj..'])
  const variant = new Cardlayout(table).variant('E:aj...+*++kq...', base, 2)
  expect(variant.PBN()).toBe('kq... aj... .ak..')
  expect([variant.no, [...variant.changedsuits]]).toEqual([2, ['s']])
  // The variant must hold its own copy of a kept hand, or play in it would change the base.
  variant.hands[2]!.remove('ha')
  expect(base.hands[2]!.has('ha')).toBe(true)
  expect(base.PBN(3)).toBe('.qj.. ak... qj... .ak..')
})

test('three hands leave out the fourth, or hold its place', () => {
  const layout = new Cardlayout(table, ['a...', 'k...', 'q...'])
  expect([layout.PBN(), layout.PBN(1)]).toEqual(['a... k... q...', 'k... q... ... a...'])
  layout.importPBN('.a..,.k..  .q.. .j..')
  expect(layout.PBN()).toBe('.a.. .k.. .q..')
})

// Whatever names no single seat gives 0, the same as North. The vulnerability codes shift by one
// place every four boards and repeat after 16, so board 17 equals board 1.
test('seats, runs of cards and the cycle of vulnerability', () => {
  expect(['N', 's', '3', 2, 'x', '', 'NE', undefined].map(makeplno)).toEqual([0, 2, 3, 2, 0, 0, 0, 0])
  expect(cardWideFormat('ak.q..2')).toBe('saskhqc2')
  expect(cardWideFormat('hkd2')).toBe('hkd2')
  const cycle = Array.from({ length: 17 }, (_, board) => boardVulnerability(board + 1))
  expect(cycle).toEqual([0, 1, 2, 3, 1, 2, 3, 0, 2, 3, 0, 1, 3, 0, 1, 2, 0])
})
