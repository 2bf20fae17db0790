/*
 * Checks that domino and gammon tables follow the settings of their form. Games run on the bare
 * referee, without a host, and the fixed seed makes each run deal and roll alike.
 */
import { expect, it } from 'vitest'
import { seededRandom } from '../../src/base/clock'
import { gameNamed } from '../areas/play/offers'
import { robotMove } from './referee'

/** A game as the form of a new table orders it. */
function begin(id: string, settings: Record<string, string>, setup?: string) {
  const { referee, seats = 2 } = gameNamed(id)!.withSettings!(settings)!
  const random = seededRandom(7)
  let step = referee.start(seats, random, { round: 0, setup })
  // The first seat with a legal move; undefined when the game waits or is over.
  const mover = () => [...Array(seats).keys()].find(seat => referee.legal(step.state, seat).length > 0)
  const play = (move: string) => (step = referee.apply(step.state, mover()!, move, random))
  const finish = () => {
    // A pause is resumed before anybody is asked to move.
    for (let seat = mover(); step.pause || seat !== undefined; seat = mover()) {
      if (step.pause) step = referee.resume!(step.state, random)
      else play(robotMove(referee, step.state, seat!, random))
    }
    return referee.outcome(step.state).winners
  }
  return { play, finish, records: () => referee.records(step.state) }
}

// Double-nine has 55 tiles, and three hands of 7 leave 34; likewise 10 - 9 = 1 and 190 - 28 = 162.
it.each([
  [{ mp: '3', dominosize: '9', glen: '101' }, '?7', ',?34'],
  [{ mp: '3', dominosize: '3', glen: '101' }, '?3', ',?1'],
  [{ mp: '4', dominosize: '18', glen: '501' }, '?7', ',?162'],
])('deals domino as ordered, each for themselves: %o', (settings, hand, pack) => {
  const game = begin('DOMINO-CLASSIC', settings)
  expect(game.records()).toMatchObject({ '2_cardhand': hand, pack })
  expect(game.finish()).toHaveLength(1)
})

it('scores the fives of Muggins, and opens the cross tails when the first double has both sides', () => {
  const game = begin('DOMINO-5', {}, '55,45,11 05,15,22')
  // 55 counts 5 + 5, and again beside the 0; then 0 + 4 scores nothing, until the cross tail adds
  // 1.
  const scores = ['55 0', '05 0', '45 1', '15 2'].map(move => game.play(move) && game.records().score)
  expect(scores).toEqual(['10,0', '10,10', '10,10', '10,15'])
  expect(game.records().dominotails).toBe('550.54.51.')
})

it('gives the second player a last roll only in narde with a draw', () => {
  // White, who moves first, gets all its checkers off with this roll.
  const setup = '...........b...........B..Oo 21'
  expect(begin('bg-long', {}, setup).finish()).toEqual([0])
  expect(begin('bg-long', { bgdraw: 'true' }, setup).finish()).toEqual([])
})
