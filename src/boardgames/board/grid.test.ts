/*
 * Tables of literal cases for the pure functions of the board: numbering of cells, starting
 * positions, offers, stored moves and the recognition of another game. A position is a plain
 * string whose index is the cell number, so a case can be followed by hand.
 */
import { expect, it } from 'vitest'
import { getCellFromNotation, isOtherGame, kindOfGame, notationOf } from './grid'
import { chessPlay, pathPlay, startOf } from './proto'
import { readOffer } from './records'

// On width 10 the numbers count dark cells from Black's side: 6 has index 10, hence row 8 and cell
// 80. Odd rows begin one column in, so 1 is cell 91.
it.each([
  [8, 'a1', 0],
  [8, 'h8', 63],
  [10, '1', 91],
  [10, '6', 80],
  [10, '46', 0],
  [10, '50', 8],
])('on a board of %i, %s is cell %i and back', (width, text, cell) => {
  expect([getCellFromNotation(text, width), notationOf(cell, width, true, false)]).toEqual([cell, text])
})

it('finds the board of a game, and takes none that cannot be drawn', () => {
  expect([kindOfGame('g19', '', ''), kindOfGame('', '', 'draughts-100'), kindOfGame('s9999', '', '')]).toEqual([
    { type: 'g', width: 19 },
    { type: 's', width: 10 },
    undefined,
  ])
})

it.each([
  ['draughts', 8, {}, 'S.S.S.S..S.S.S.SS.S.S.S..................s.s.s.ss.s.s.s..s.s.s.s', 0],
  ['ugolki', 8, { ugoltype: 'triangle' }, 'SSSS....SSS.....SS......S..............s......ss.....sss....ssss', 0],
  ['ugolki-10', 10, { ugoltype: '3x4' }, `${'SSSS......'.repeat(3)}${'.'.repeat(40)}${'......ssss'.repeat(3)}`, 0],
  ['chess', 8, { position: 'K.k\ntoast 1!B' }, 'K.ktoast', 1],
])('%s starts as its link says', (chain, width, params, position, side) => {
  expect(startOf(chain, width, params)).toEqual({ position, side })
})

// Without moves, a list of denied cells, even an empty one, makes the offer one of clicks; the
// first case has moves and so stays a drag.
it.each([
  [{ cells: null, denycells: '', moves: '12[20,28]' }, undefined, [[12, [20, 28]]]],
  [{ cells: [], denycells: [3], moves: '' }, { allow: undefined, deny: [3] }, []],
  [{ cells: [5], denycells: [] }, { allow: [5], deny: [] }, []],
  [{ denycells: [] }, { allow: undefined, deny: [] }, []],
  [{ pass: 1 }, undefined, []],
])('a list that is sent empty forbids nothing: %o', (on, click, moves) => {
  const offer = readOffer({ on })!
  expect([offer.click, [...offer.moves]]).toEqual([click, moves])
})

const only = (figure: string, cell: number, cells = 64) => figure.padStart(cell + 1, '.').padEnd(cells, '.')

// The pawn on e5 lands on an empty cell of another column, so the one it takes stands on 36 - 4 +
// 3 = 35. A man that passes 95 in draughts-100 stays a man, while draughts-russian crowns it on 59
// in mid-capture.
it.each([
  [chessPlay('O-O-O', only('k', 60), 1), '60-58;56-59'],
  [chessPlay('e5:d6', only('P', 36), 0), '36-43;35-'],
  [chessPlay('e2-e1Q+', only('p', 12), 1), '12-4-q'],
  [chessPlay('Nf3', only('N', 6), 0), undefined],
  [pathPlay('7-1', only('S', 82, 100), 10, 'draughts-100'), '82-91-D'],
  [pathPlay('12-3-14', only('S', 73, 100), 10, 'draughts-100'), '73-95-77'],
  [pathPlay('b6-d8-f6', only('S', 41), 8, 'draughts-russian'), '41-59-D-45'],
  [pathPlay('g7-h8', only('D', 54), 8, 'draughts'), '54-63'],
  [pathPlay('g7-h8', only('S', 54), 8, 'ugolki'), '54-63'],
])('a stored move becomes %j', (play, figmove) => {
  expect(play?.figmove).toBe(figmove)
})

const CHESS = `RNBQKBNR${'P'.repeat(8)}${'.'.repeat(32)}${'p'.repeat(8)}rnbqkbnr`
const MOVED = CHESS.replace('P...', '...P')
// White's pawn goes from 15 to 18, so its count falls from 49 to 46; the way back raises it and
// lowers nothing. The man of corners gains one by going aside, but Black's count falls from 10 to
// 3.
it.each([
  ['a pawn has moved', CHESS, MOVED, false],
  ['a knight was taken', CHESS, CHESS.replace('N', '.'), false],
  ['a pawn is a queen now', `k${'.'.repeat(51)}P..........K`, `k${'.'.repeat(59)}Q..K`, false],
  ['a stone was placed', '.'.repeat(81), `o${'.'.repeat(80)}`, false],
  ['a stone has taken two', `ooO${'.'.repeat(78)}`, `..O.O${'.'.repeat(76)}`, false],
  ['a man of corners has gone aside', `.S.......s${'.'.repeat(54)}`, `S.s${'.'.repeat(61)}`, false],
  ['all figures are back', MOVED, CHESS, true],
  ['the stones are gone', `oO${'.'.repeat(79)}`, '.'.repeat(81), true],
])('knows by the figures whether it is another game: %s', (_, before, now, isOther) => {
  expect(isOtherGame(before, now)).toBe(isOther)
})
