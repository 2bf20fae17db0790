/*
 * Plays cards on a TestTable and checks the record lines, the turn, the hands and the solver's
 * position that result. A trick is swept as soon as it is complete, after four cards at bridge and
 * three at preferans, so many checks look at the finished tricks rather than the current one. Undo
 * and replay are compared with the state that forward play left behind.
 */
import { expect, test } from 'vitest'
import { cardCodes, cardWideFormat } from './cards'
import { randomDeal, TestTable, testRandom } from './table.fixture'

test('the record lines of a trick, its sweep and its return', () => {
  const table = new TestTable(['ak...', 'qj...', '98...', '76...'])
  table.next = 1
  for (const card of ['sq', 's9', 's7']) table.trick.playCard(card)
  expect(table.opened).toEqual([true, true, true, true])
  // The solver's position was stored at the lead, so it starts with East and still holds the three
  // played cards.
  expect([table.trick.web_str, table.trick.ddsPBN]).toEqual(['1sq,2s9,3s7', 'E:qj... 98... 76... ak...'])
  expect(table.trick.ddsPlays).toEqual(['QS', '9S', '7S'])
  expect(table.trick.playCard('sa')).toBe(0)
  expect(table.sent).toEqual(['.trickdone 0', '.tricks 1,0,0,0'])
  expect([table.next, table.trick.no, table.trick.web_prev]).toEqual([0, 2, '1sq,2s9,3s7,0sa'])

  table.sent = []
  // The current trick is empty after the sweep, so undo first puts the finished one back. Its
  // record therefore still lists all four cards, and only then does the ace return to North.
  expect(table.trick.undo()).toBe(0)
  expect(table.sent).toEqual([".unflop { plno: 0, cards: '1sq,2s9,3s7,0sa' }", '.tricklast ', '.tricks 0,0,0,0'])
  expect([table.trick.web_str, table.hands[0]?.PBN]).toEqual(['1sq,2s9,3s7', 'ak...'])
})

// Seat 0 leads, so the turn has passed to seat 1 when the table opens the hand of the seat to
// move.
test('the dummy opens after the first card at a bridge table only', () => {
  for (const game of ['bridge', 'pref'] as const) {
    const table = new TestTable(['a...', 'k...', 'q...', 'j...'], game)
    table.opened = [false, false, false, false]
    table.trick.playCard('sa')
    expect(table.opened).toEqual([false, game === 'bridge', false, false])
  }
})

test('tricks count by side at bridge and by seat at preferans', () => {
  for (const [game, counts] of [['bridge', '7,3,0,0'] as const, ['pref', '3,2,4,1'] as const]) {
    const table = new TestTable([], game)
    table.trick.tricks = [3, 2, 4, 1]
    expect(table.trick.web_tricks).toBe(counts)
  }
})

test('a position reads its current trick out of the hands and skips what is no card', () => {
  const table = new TestTable(['ak...', 'qj...', '98...', '76...'])
  expect(table.trick.parse('0sa,rubbish,*1sj')).toBe(2)
  expect([table.trick.lastplno, table.trick.web_str]).toEqual([1, '0sa,1sj'])
  expect(table.layout.PBN()).toBe('k... q... 98... 76...')
  // `parse` takes the cards out of the hands but leaves the turn alone, so the test moves it to
  // the third seat.
  table.next = 2
  table.trick.playCard('s8')
  expect(table.trick.ddsPBN).toBe('N:ak... qj... 98... 76...')
  expect(table.trick.playCard('s7')).toBe(0)
})

test('a puzzle keeps the cards that its author played', () => {
  const table = new TestTable(['ak...', 'qj...', '98...', '76...'])
  table.ispuzzle = true
  table.boardData = { p: 'SASQ' }
  // The replay is muted, so nothing is sent. Undo is barred while the last card played equals the
  // last one of `p`, here the queen of spades; the eight played next lifts that.
  table.trick.playCardsBBO('SA - SQ')
  expect([table.trick.history_str, table.trick.canUndo, table.sent]).toEqual(['sasq', false, []])
  table.trick.playCard('s8')
  expect(table.trick.canUndo).toBe(true)
})

test.each([
  ['bridge', 4, 13],
  ['pref', 3, 10],
] as const)('random play of a %s deal goes back to its start, card by card', (game, players, cards) => {
  const random = testRandom(7)
  for (let deal = 0; deal < 30; deal++) {
    const hands = randomDeal(random).slice(0, players)
    if (game === 'pref')
      hands.forEach((text, seat) => (hands[seat] = cardCodes(cardWideFormat(text)).slice(0, 10).join('')))
    const table = new TestTable(hands, game)
    table.trump = 'shdcn'.charAt(Math.floor(random() * 5))
    const start = table.layout.PBN()
    const positions: string[] = []
    while (table.hands.some(hand => hand && hand.count > 0)) {
      // Saved before each card, so that undoing from the end can pop the positions in reverse
      // order.
      positions.push(`${table.next} ${table.layout.PBN()} ${table.trick.web_str} ${table.trick.web_tricks}`)
      const legal = cardCodes(cardWideFormat(table.hands[table.next]!.getLegalMoves(table.trick.trickLead)))
      table.trick.playCard(legal[Math.floor(random() * legal.length)]!)
    }
    expect(table.trick.tricks.reduce((sum, won) => sum + won)).toBe(cards)
    const played = table.trick.history_str
    while (table.trick.canUndo) {
      // `undo` returns the seat that moves again without setting the turn, so the test must store
      // it.
      table.next = table.trick.undo()
      expect(`${table.next} ${table.layout.PBN()} ${table.trick.web_str} ${table.trick.web_tricks}`).toBe(
        positions.pop(),
      )
    }
    expect(table.layout.PBN()).toBe(start)
    // The undo loop has brought back the full hands and the first leader's turn, both of which the
    // replay needs.
    table.trick.playCardsBBO(played)
    expect(table.trick.history_str).toBe(played)
  }
})

// South holds only the nine and eight, so the seven ends the replay. The nine after it is not
// tried, although South could play it.
test('a replay stops at the first card that its seat does not hold', () => {
  const table = new TestTable(['ak...', 'qj...', '98...', '76...'])
  table.trick.playCardsBBO('sasqs7s9')
  expect([table.trick.history_str, table.hands[3]?.count]).toEqual(['sasq', 2])
})
