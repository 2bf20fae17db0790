/*
 * Plays short lines of moves through the referees that `findGame` gives, and checks what is told
 * of the last move and what is legal after it. A setup places the figures by cell number; without
 * one the game starts from its own position.
 */
import { expect, it } from 'vitest'
import { seededRandom } from '../../src/base/clock'
import { findGame } from './all'
import { withFigure } from './board'

/** "K4 R7" on a board of so many cells. */
const position = (cells: number, figures: string) =>
  figures.split(' ').reduce((rest, word) => withFigure(rest, Number(word.slice(1)), word[0]!), '.'.repeat(cells))

/** Makes the moves for whoever has them; gives what was told of the last, and the moves that are legal then. */
function play(name: string, setup: string | undefined, moves: string) {
  const { referee } = findGame(name)!
  const random = seededRandom(1)
  let step = referee.start(2, random, { round: 0, setup })
  for (const move of moves.split(' ')) {
    // The seat is found by whose legal moves hold the move, so a line needs no seats, and an
    // illegal move fails here under its own name.
    const seat = [0, 1].find(seat => referee.legal(step.state, seat).includes(move))
    expect(seat, move).toBeDefined()
    step = referee.apply(step.state, seat!, move, random)
  }
  return { told: step.events?.[0]?.[1], legal: [0, 1].flatMap(seat => referee.legal(step.state, seat)) }
}

it.each([
  ['chess', 'castles', position(64, 'K4 R7 k60'), '4-6', '4-6;7-5'],
  ['chess', 'takes in passing', undefined, '12-28 48-40 28-36 51-35 36-43', '36-43;35-'],
  ['chess', 'promotes', position(64, 'K4 P48 k63'), '48-56!n', '48-56-N'],
  ['draughts', 'crowns in the middle of a capture', position(64, 'S41 s50 s45 s15'), '41-59', '41-59-D'],
  [
    'draughts',
    'takes the men off when the capture is done',
    position(64, 'S41 s50 s45 s15'),
    '41-59 59-31',
    '59-31;50-;45-',
  ],
  ['go', 'captures', position(81, 'O0 o1'), '9', '0-;9-o'],
  ['reversi', 'turns stones', undefined, '29', '28-o;29-o'],
])('%s %s', (name, _what, setup, moves, told) => {
  expect(play(name, setup, moves).told).toBe(told)
})

it('forces a capture, forbids taking a ko back, and ends at five in a row', () => {
  expect(play('draughts', undefined, '18-27 45-36').legal).toEqual(['27-45'])
  // Black's 11 takes the white stone on 10, whose other neighbours 1, 9 and 19 are black. White
  // may not retake at once.
  expect(play('go', position(81, 'o1 o9 o19 O10 O2 O12 O20'), '11').legal).not.toContain('10')
  expect(play('renju', position(225, 'o0 o16 o48 o64'), '32').legal).toEqual([])
})
