/*
 * Checks reading and writing of PBN against each other and against files as other programs leave
 * them. Most cases give a text to parse_pbn, directly or through parser and analyze, and compare
 * just the fields that matter. The export cases build a table, an auction and a contract, write
 * them with writePBN and, for played deals, read the result back. The random deals come from a
 * generator with a fixed seed, so a failure can be repeated.
 */
import { expect, test } from 'vitest'
import { Auction } from '../../cards/deal/auction'
import { cardCodes, cardWideFormat } from '../../cards/deal/cards'
import { Contract } from '../../cards/deal/contract'
import { randomDeal, TestTable, testRandom } from '../../cards/deal/table.fixture'
import { fillDeal, parse_pbn, parsepbnscore } from './boards'
import { writePBN } from './export'
import { analyze, parser } from './parser'

/**
 * The first board only; undefined both for a text without tags and for one whose blocks hold no
 * deal.
 */
const board = (text: string) => parse_pbn(text)?.[0]

test('a board with its auction, play and puzzle', () => {
  const read = board(`% written by hand
[Event "Cup [final]"]
[Board "7"]
[Dealer "S"]
[Deal "S:akq.j.. .akq.j. ..akq.j - "]
[Declarer "W"]
[Score "620"]
[East "5:Eve"]
[Auction "S"]
1C Pass  1NT =1=
Pass Pass Pass
[Play "N"]
SA s2 S3 S4
HA
[Puzzle "S:goal"]
lead n:sa
[Variant "N:a"]
[Variant "N:b"]
`)
  // The hands go clockwise from South, so the third one is North's. The plain score 620 belongs to
  // the declarer West and turns into -620. Without a contract tag the cards stay as written, down
  // to the small "s2".
  expect(read).toMatchObject({
    event: 'Cup [final]',
    boardno: 7,
    s: 'akq.j..',
    w: '.akq.j.',
    n: '..akq.j',
    e: '-',
    score: -620,
    players: ['', '5:Eve', '', ''],
    auction: 'S:1C,Pass,1NT,=1=,Pass,Pass,Pass',
    leader: 'N',
    p: 'SAs2S3S4HA',
    mode: 'puzzle',
    me: 'S',
    puzzle: 'goal',
    strategy: 'lead n:sa',
    variants: ['N:a', 'N:b'],
  })
})

// West leads C2 and South's CA wins, so the second line, written from West on, is put in turn from
// South: D5, D2, D3. With diamonds as trumps North's D2 wins instead and North's C3 comes first. A
// card that nobody holds, or a missing contract, leaves the text unsorted.
test.each([
  ['4S', 'W', 'C2 C3 C4 CA\nD2 D3 * D5', 'c2c3c4cad5d2d3'],
  ['4S', 'W', 'C2 C3 C4 CA\nD5 D2 D3', 'c2c3c4cad5d2d3'],
  ['4D', 'W', 'C2 D2 C4 CA\nD5 C3 D3', 'c2d2c4cac3d3d5'],
  ['4S', 'W', 'C2 C3 C4 HA', 'C2C3C4HA'],
  ['', 'W', 'C2 C3 C4 CA\nD2 D3 * D5', 'C2C3C4CAD2D3*D5'],
])('at %s the play from %s on, %j, went %s', (contract, leader, section, played) => {
  const deal = '[Deal "N:..2.3 ..3.4 ..5.a ...2"]'
  expect(board(`${deal}\n[Contract "${contract}"]\n[Play "${leader}"]\n${section}`)?.p).toBe(played)
})

// Only neighbouring blocks are joined: the last "a" follows "b" and starts a board of its own. The
// block without a deal does not part its neighbours, since it never becomes the former block.
test('blocks of one deal are its protocols, and "#" repeats the former block', () => {
  const deal = (name: string, more = '') => `[Site "#"]\r\n[Deal "N:${name}..."]\r\n[Dealer "#"]${more}`
  const first = '[Site "Here"]\r\n[Deal "N:a..."]\r\n[Dealer "E"]\r\n[Score "NS 50"]\r\n[Auction "E"]\r\n1C AP'
  const text = [
    first,
    '[Note "no deal"]',
    deal('a', '\r\n[Score "#"]\r\n[Auction "#"]'),
    deal('a'),
    deal('b'),
    deal('a'),
  ]
  const boards = parse_pbn(text.join('\r\n \r\n')) ?? []
  expect(boards.map(({ n, protocols }) => [n, protocols?.length])).toEqual([
    ['a...', 3],
    ['b...', undefined],
    ['a...', undefined],
  ])
  expect(boards[0]?.pbn).toBe(first.replaceAll('\r', ''))
  // The protocols hold the bare records; the source text is added only to the board's own copy.
  // The third block has no score tag, and nothing is inherited without "#".
  expect(boards[0]?.protocols?.map(({ pbn, site, score }) => [pbn, site, score])).toEqual([
    [undefined, 'Here', 50],
    [undefined, 'Here', 50],
    [undefined, 'Here', undefined],
  ])
  expect(boards[0]?.protocols?.[1]?.auction).toBe('E:1C,AP')
})

test('odd files read as far as they can', () => {
  expect(parse_pbn('no tags [here]')).toBeUndefined()
  expect(parse_pbn('[Event "x"]\n[Deal]')).toEqual([])
  // Tag names become keys of the record, so names that objects already know must do no harm. Texts
  // called "variants" or "protocols" are dropped, because those fields hold lists.
  const odd = board(
    '[__proto__ "x"]\n[Constructor "x"]\n[Variants "x"]\n[Variant "N:a"]\n[Protocols "x"]\n[Deal "N:a..."]',
  )
  expect([odd?.n, odd?.variants, odd?.protocols]).toEqual(['a...', ['N:a'], undefined])
  expect(fillDeal({}, 'a... k...')).toEqual({ n: 'a...', e: 'k...' })
})

const HANDS = 'N:a... k... q... j...'
const SAME = { n: 'a...', e: 'k...', s: 'q...', w: 'j...' }

// Among these, a second Board tag after a deal starts a new board although no empty line stands
// between, while a second Note does not. An empty Auction value falls back on the dealer.
test.each([
  [`[Deal  "${HANDS}"]\n[ Dealer "E" ]`, [{ ...SAME, dealer: 'E' }]],
  [`[Event "x"] [Board "3"]\t[Deal "${HANDS}"]`, [{ ...SAME, event: 'x', boardno: 3 }]],
  [`[Board "3"] [Deal "${HANDS}"]\n% [Event "x"] [Board "4"] [Deal "N:a..."]`, [{ ...SAME, boardno: 3 }]],
  [
    `[Deal "${HANDS.replaceAll(' ', '  ')}"]\n[Vulnerable "N-S"]\n[Dealer "?"]`,
    [{ ...SAME, vulnerable: 'NS', dealer: undefined }],
  ],
  [
    `[Board "1"]\n[Dealer "N"]\n[Deal "${HANDS}"]\n[Note "1:a"]\n[Note "2:b"]\n[Board "2"]\n[Dealer "E"]\n[Deal "S:a..."]`,
    [
      { ...SAME, boardno: 1, dealer: 'N' },
      { s: 'a...', boardno: 2, dealer: 'E' },
    ],
  ],
  [`[Dealer "S"]\n[Deal "${HANDS}"]\n[Auction ""]\n1D Dbl ReDbl All Pass`, [{ ...SAME, auction: 'S:1D,X,XX,AP' }]],
])('the file %j of a careless program', (text, boards) => {
  expect(parse_pbn(text)).toMatchObject(boards)
})

// A side named in the score outweighs the declarer: "NS 620" stays 620 with West declaring. A
// negative number without a side counts as 0, as does a text without a number.
test.each([
  ['NS 620', 'W', 620],
  ['EW 100', '', -100],
  ['620', 'W', -620],
  ['620', 'S', 620],
  ['-100', 'S', 0],
  ['soon', 'S', 0],
])('the score %j by %j is %d for North-South', (score, declarer, value) => {
  expect(parsepbnscore(score, declarer)).toBe(value)
})

// Hands go to South, West, North, East, and a fifth line is ignored. "AKQ  876.5432" has two
// blanks, so hearts are empty. The "e" in "Take" is no card or suit letter, which makes the line
// prose. A tag makes the text PBN even if no board comes of it.
test.each([
  ['AKQ JT9 876 5432', { s: 'AKQ.JT9.876.5432' }],
  ['AKQ  876.5432\nA K', { s: 'AKQ..876.5432', w: 'A.K..' }],
  ['A\nK\nQ\nJ\nT', { s: 'A...', w: 'K...', n: 'Q...', e: 'J...' }],
  ['A K\n\nQ', { s: 'A.K..' }],
  ['\nA K', undefined],
  ['Take a seat', undefined],
  ['[Event "x"]', { boards: [] }],
])('pasted text %j', (text, result) => {
  expect(parser(text)).toEqual(result)
})

// Unlike parser, analyze does not try plain hands, so "AKQ" gives no data here.
test('a file tells how many boards it holds', async () => {
  expect(await analyze(new Blob(['[Deal "N:a..."]']))).toMatchObject({ text: '{Brboards}: 1', data: [{ n: 'a...' }] })
  expect(await analyze(new Blob(['AKQ']))).toEqual({ source: 'AKQ', data: undefined })
})

// The last two are not valid UTF-8 and reach the fallback. "Größe" has two accented letters in a
// row, one short of the three that switch to Cyrillic.
test.each([
  ['utf-8', [...new TextEncoder().encode('Müller'), 44, ...new TextEncoder().encode('Иванов')], 'Müller,Иванов'],
  ['Western European', [77, 0xfc, 108, 108, 101, 114, 44, 71, 114, 0xf6, 0xdf, 101], 'Müller,Größe'],
  ['Cyrillic', [0xc8, 0xe2, 0xe0, 0xed, 0xee, 0xe2], 'Иванов'],
])('a file in %s letters keeps its names', async (_, name, text) => {
  const file = new Blob(['[North "', new Uint8Array(name), '"]\n[Deal "N:a..."]'])
  expect((await analyze(file)).data?.[0]?.players?.[0]).toBe(text)
})

// On a little-endian machine the leading mark is stored as the bytes ff fe, by which textOfFile
// knows the encoding.
test('a file that was saved as "Unicode" is read', async () => {
  const text = '\uFEFF[North "Иванов"]\r\n[Deal "N:a..."]'
  const file = new Blob([Uint16Array.from(text, letter => letter.charCodeAt(0))])
  expect((await analyze(file)).data).toMatchObject([{ n: 'a...', north: 'Иванов' }])
})

// The tags are first put on lines of their own. A pattern that went back over the line for each
// tag could exceed the time limit.
test('a file without line breaks is read in the time of any other', { timeout: 20_000 }, () => {
  expect(parser('[A "b"]'.repeat(100_000))).toEqual({ boards: [] })
})

/**
 * Bob's name carries quotes, a line break and a tag of its own, which must all stay inside his one
 * value.
 */
const exported = (table: TestTable, auction: Auction, contract = new Contract(table)) => ({
  players: ['5:Ann', '', ':Bob "the cat"]\n[DEAL "x"]', undefined],
  startPBN: table.layout.startPBN,
  vulnerable: '13',
  auction,
  contract,
  trick: table.trick,
})

// Empty players get no tag, and without calls, contract or cards their tags are missing too. A
// match without a named scoring is written as IMP.
test('the export of a bare deal', () => {
  const table = new TestTable(['a...', 'k...', 'q...', 'j...'])
  const text = writePBN({ ...exported(table, new Auction({ solo: table })), event: 'Cup', ismatch: true })
  expect(text).toBe(`
[Event "Cup"]
[North "5:Ann"]
[South ":Bob 'the cat'] [DEAL 'x']"]
[SCORING "IMP"]
[DEAL "N:a... k... q... j..."]
[VULNERABLE "EW"]
[DEALER "N"]`)
})

test('played deals read back from their export', () => {
  const random = testRandom(5)
  for (const calls of ['1cppp', 'p1cdrppp', '2npp3nppdpprppp']) {
    const table = new TestTable(randomDeal(random))
    const auction = new Auction({ solo: table })
    auction.setDealer('S')
    auction.parse(calls)
    const contract = new Contract(table, auction.analyze.contract)
    table.trump = contract.trump
    table.next = auction.getNext ?? 0
    // Eighteen cards are four full tricks and two cards of a fifth, so the unfinished trick is
    // exported as well.
    for (let played = 0; played < 18; played++) {
      const legal = table.hands[table.next]?.getLegalMoves(table.trick.trickLead) ?? ''
      table.trick.playCard(cardCodes(cardWideFormat(legal))[0]!)
    }
    const text = writePBN(exported(table, auction, contract))
    // An empty line would part the block, and what follows it would no longer belong to the board.
    expect(text).not.toMatch(/\n\s*\n/)

    const [read, ...others] = parse_pbn(text) ?? []
    expect(others).toEqual([])
    expect([read?.n, read?.e, read?.s, read?.w].join(' ')).toBe(table.layout.startPBN)
    expect([read?.dealer, read?.vulnerable, read?.players?.[0]]).toEqual(['S', 'EW', '5:Ann'])
    const auctionRead = new Auction({ game: 'bridge' })
    auctionRead.parse(read?.auction)
    expect(auctionRead.web_str).toBe(auction.web_str)
    const contractRead = new Contract(table)
    contractRead.parse(String(read?.contract), String(read?.declarer))
    expect([contractRead.declarer, contractRead.level]).toEqual([contract.declarer, contract.level])
    expect(read?.p?.toLowerCase()).toBe(table.trick.history_str)
  }
})

// The empty line inside the braces must not end the block. Words such as "has" and "and SA"
// contain card codes, so comments have to go before the play is read.
test('comments and marks lose no board, call or card', () => {
  const read = board(`[Deal "N:a... k... q... j..."] ; as dealt
{ Two paragraphs,

has a story }
[Auction "N"]
Pass! 1H=1= X! ; a risk
AP
[Play "S"]
SQ { has a chance } SJ ; and SA
`)
  const auction = new Auction({ game: 'bridge' })
  auction.parse(read?.auction)
  expect([read?.n, auction.analyze.finalContract, read?.p]).toEqual(['a...', '1h1x', 'SQSJ'])
})

// Seat 0 is North, so an unknown declarer needs -1; the trump suit is still read from the
// contract.
test('a declarer whom nobody knows is not North', () => {
  const contract = new Contract({ isbridge: true, startCards: 13 })
  contract.parse('4S', '?')
  expect([contract.declarer, contract.trump]).toEqual([-1, 's'])
})
