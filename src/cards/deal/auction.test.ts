/*
 * Tests how auctions and contracts are read from text and what is derived from them: declarer,
 * leader, next seat, bidding box and results. Most auction tests go through one helper that builds
 * a fresh bridge auction, so no calls carry over from one test to the next. The random test feeds
 * the written forms back into the same reader, which ties writing and reading together.
 */
import { expect, test } from 'vitest'
import { Auction } from './auction'
import { Contract } from './contract'
import { TestTable, testRandom } from './table.fixture'

/**
 * The dealer must be set before parsing, since setDealer clears the calls. A dealer named in the
 * text replaces this one; "1nppp" names none and keeps North.
 */
const read = (text: string, dealer = 'N') => {
  const auction = new Auction({ game: 'bridge' })
  auction.setDealer(dealer)
  auction.parse(text)
  return auction
}

// Each row gives a text, the list form expected back and the final contract. Tokens that are no
// call, such as "=1=" or the closing seat number of a list, are dropped, and reading stops once
// the auction is done, so "zz1h" after three passes has no effect.
test.each([
  ['run', 'n1cp1hp2cppp', '0c1,pass,h1,pass,c2,pass,pass,pass', '0c2'],
  ['run without a dealer', '1nppp', '0n1,pass,pass,pass', '0n1'],
  ['run that goes on after the end', 'w1spppzz1h', '3s1,pass,pass,pass', '3s1'],
  ['seats', 'n: 1c ap', '0c1,pass,pass,pass', '0c1'],
  [
    'seats as other programs write them',
    'S:1C,Pass,1NT!,=1=,X,$2,XX,{no, pass},AP',
    '2c1,pass,n1,double,redouble,pass,pass,pass',
    '0n1xx',
  ],
  ['a board passed out', 'E:ap', '1pass,pass,pass,pass', undefined],
  ['list', '0c1,pass,2', '0c1,pass,2', undefined],
  ['list before the first call', '3,3', '3,3', undefined],
  [
    'the first of a side to name the strain declares',
    '0h1,pass,h2,pass,h4,pass,pass,pass',
    '0h1,pass,h2,pass,h4,pass,pass,pass',
    '0h4',
  ],
])('an auction in the form: %s', (_, text, list, contract) => {
  const auction = read(text)
  expect(auction.web_str).toBe(list)
  expect(auction.analyze.finalContract).toBe(contract)
})

test('explanations keep their letters, commas and brackets', () => {
  // Notes are taken out before the form is decided, so the comma inside this one doesn't turn the
  // run into a list. Empty brackets give a bare alert.
  const [notrump, pass, double] = read('n1n(15-17, "Weak" \\(or not\\))1c()d').bids
  expect(notrump).toEqual({ bid: 'n1', bbo: '1n', plno: 0, explain: '15-17, "Weak" (or not)' })
  expect(pass).toEqual({ bid: 'c1', bbo: '1c', plno: 1, alert: true })
  expect(double?.bid).toBe('double')
})

test('who calls next, and who leads when the auction is over', () => {
  const auction = read('e1cp1hp2cpp')
  expect([auction.isdone, auction.getNext]).toEqual([false, 0])
  auction.add('p')
  // East named clubs first and declares 2c, so seat 1 + 1 = 2 leads.
  expect([auction.isdone, auction.getNext, auction.getlastOf(1)?.bid]).toEqual([true, 2, 'c2'])
})

test('the same text changes nothing; calls are taken back down to the frozen ones', () => {
  const auction = read('1cp')
  expect(auction.parse('1cp')).toBe(false)
  auction.fixit()
  auction.undo()
  expect([auction.canUndo, auction.length]).toEqual([false, 2])
  // Clearing by an empty text counts as a change and also lifts the freeze; on an auction that is
  // already empty it changes nothing.
  expect(auction.parse('')).toBe(true)
  expect(new Auction({ game: 'bridge' }).parse('')).toBe(false)
})

// What may be doubled depends on how far back the last call other than a pass lies. After "1cdpp"
// that is the double, three calls back and so by an opponent, hence the redouble; after "1cdp" it
// is two back, the partner's own.
test.each([
  ['', 'c1', 'pass'],
  ['ppp', 'c1', 'pass'],
  ['1c', 'd1', 'pass,double'],
  ['1cp', 'd1', 'pass'],
  ['1cdp', 'd1', 'pass'],
  ['1cdpp', 'd1', 'pass,redouble'],
  ['1cdr', 'd1', 'pass'],
  ['1npp', 'c2', 'pass,double'],
  ['7np', 'c8', 'pass'],
])('after %j the box offers %s and up, and %s', (calls, first, spec) => {
  const box = read(calls).makeBidBox()
  expect(box).toContain(`first: '${first}', spec: '${spec}' }`)
  expect(box).toMatch(/^{ type: 'bridge', playfor: [0-3], skipexplain: true, /)
})

test('random auctions read back from every form that they are written in', () => {
  const random = testRandom(3)
  for (let deal = 0; deal < 200; deal++) {
    const auction = read('', 'NESW'.charAt(deal % 4))
    while (!auction.isdone) {
      const [, level = '8', more = ''] = /first: '.(\d)', spec: 'pass,?(\w*)'/.exec(auction.makeBidBox() ?? '') ?? []
      const first = /first: '(..)'/.exec(auction.makeBidBox() ?? '')?.[1] ?? ''
      // Level 8 means that nothing is left above 7n, so only passes and doubles can follow and the
      // loop comes to an end.
      const strainCall = level < '8' && random() < 0.3 ? first : 'pass'
      auction.add(more && random() < 0.3 ? (random() < 0.5 ? more : more === 'double' ? 'x' : 'xx') : strainCall)
    }
    const dealer = 'nesw'.charAt(deal % 4)
    // The run and the rows don't hold the dealer, so its letter is put in front; the list already
    // starts with the seat's digit.
    for (const text of [auction.web_str, dealer + auction.bbo_str, `${dealer}:${auction.pretty}`]) {
      // South is a fallback that the dealer named in the text has to override.
      const again = read(text, 'S')
      expect(again.web_str).toBe(auction.web_str)
      expect(again.analyze).toEqual(auction.analyze)
    }
  }
})

test('an explanation given later is kept and told to the table', () => {
  const table = new TestTable([])
  const auction = new Auction({ solo: table })
  auction.setDealer(0)
  auction.add('1c')
  auction.addExplain({ bidno: 0, explain: 'Precision' })
  // No call has index 5, so nothing is stored and the table is sent only the first record.
  auction.addExplain({ bidno: 5, explain: 'nobody' })
  expect(auction.bids[0]?.explain).toBe('Precision')
  expect(table.sent).toEqual(['.onebidexplain {"bidno":0,"explain":"Precision"}'])
})

const bridge = { isbridge: true, startCards: 13 }
const preferans = { isbridge: false, startCards: 10 }

// Only the listed fields are compared. At bridge the level is expected in tricks, 6 + 4 = 10 for
// "4s", while preferans takes the number as it stands, with 0 for ten.
test.each([
  [bridge, 'n4sx', '', { str: '0s4x', level: 10, levelname: '4', extra: 'X', PBNstyle: '4sX' }],
  [bridge, '2s4', '', { str: '2s4', level: 10, PBNstyle: '4s' }],
  [bridge, '3NT**', 'E', { str: '1n3**', level: 9, extra: 'XX' }],
  [bridge, 'ns', '', { str: '0s', level: 13, levelname: 'all', PBNstyle: 'alls' }],
  [bridge, 'alls', 'N', { str: '0s', level: 13 }],
  [bridge, '2s', '', { isvalid: false, contract: 'pass' }],
  [bridge, 'Pass', 'N', { isvalid: false, contract: 'pass', shorttext: '' }],
  [bridge, '', '', { isvalid: false, contract: '' }],
  [preferans, 's7', '1', { str: '1s7', declarer: 1, level: 7 }],
  [preferans, 's0', '', { isvalid: false, str: 's10', level: 10 }],
  [preferans, '2s0', '', { str: '2s0', level: 10, levelname: '10' }],
  [preferans, 'miser', '2', { str: '2miser', trump: 'm', level: 0 }],
  [preferans, '2miser', '', { str: '2miser', trump: 'm', level: 0 }],
])('the contract %#: %o %j %j', (host, text, declarer, expected) => {
  const contract = new Contract(host, '')
  contract.parse(text, declarer)
  expect(contract).toMatchObject(expected)
})

test('a result is told against the contract', () => {
  const contract = new Contract(bridge, 'n4s')
  expect([11, 10, 8].map(tricks => contract.getDiffResult(tricks))).toEqual(['+1', '=', '-2'])
  // The suit sign is followed by an invisible variation selector, which the comparison needs as
  // well.
  expect(contract.shorttext).toBe('4♠\uFE0F')
})
