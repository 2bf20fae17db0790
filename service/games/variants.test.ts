/*
 * Checks rules of several board and card games through their referees, as a table would use them:
 * a game is looked up by its id, opened, and asked for its legal moves or for the state after a
 * move. States are passed on by hand from call to call.
 */
import { expect, it } from 'vitest'
import { seededRandom } from '../../src/base/clock'
import { catalogue } from '../../src/lobby/play/catalogue'
import { gameNamed } from '../areas/play/offers'
import { withFigure } from './board'

const random = seededRandom(1)
/**
 * Builds an 8 by 8 position from cell numbers, empty elsewhere.
 */
const board = (figures: Record<number, string>) =>
  Object.entries(figures).reduce((position, [cell, figure]) => withFigure(position, +cell, figure), '.'.repeat(64))

function open(id: string, setup?: string) {
  const { referee } = gameNamed(id)!
  return { referee, state: referee.start(2, random, { round: 0, setup }).state }
}

// The list is reversed because a later Map entry replaces an earlier one: what remains for each
// hall is its first game.
it("the first game of every hall's picker makes a table", () => {
  const firsts = new Map(
    catalogue()
      .toReversed()
      .map(({ hallid, game }) => [hallid, game.split('.').at(-1)!]),
  )
  expect([...firsts.values()].filter(id => !gameNamed(id))).toEqual([])
})

// From 18 the short capture takes 25 and lands on 32; the long one takes 27, lands on 36 and could
// go on over 45. A move names only the first jump.
it.each([
  ['DRAUGHTS-RUSSIAN', ['18-32', '18-36']],
  ['BRASIL', ['18-36']],
])('%s: of a short and a long capture %s may be played', (id, moves) => {
  const { referee, state } = open(id, board({ 18: 'S', 25: 's', 27: 's', 45: 's' }))
  expect(referee.legal(state, 0).toSorted()).toEqual(moves)
})

it('at giveaway the side without men has won', () => {
  const { referee, state } = open('PODDAVKI', board({ 18: 'S', 27: 's' }))
  expect(referee.outcome(referee.apply(state, 0, '18-36', random).state).winners).toEqual([1])
})

it('a corner man steps or jumps, and goes aslant only in the diagonal game', () => {
  const movesOf = (id: string) => open(id).referee.legal(open(id).state, 0)
  expect(movesOf('UGOLKI')).toEqual(expect.arrayContaining(['19-27', '11-27']))
  expect(movesOf('UGOLKI')).not.toContain('19-28')
  expect(movesOf('UGOLKI_DIAG')).toContain('19-28')
})

// The dealt hands are replaced to make the outcome certain; after `d7` the first attacker has to
// defend against both sevens.
it('a card of the same rank hands an attack on', () => {
  const { referee, state } = open('DURAKP')
  const hands = [
    ['s7', 'c9', 'ck'],
    ['d7', 'c8'],
  ]
  const attacked = referee.apply({ ...(state as object), hands, trump: 'h', attacker: 0, defender: 1 }, 0, 's7', random)
  expect(referee.apply(attacked.state, 1, 'd7', random).state).toMatchObject({ defender: 0, attack: ['s7', 'd7'] })
})
