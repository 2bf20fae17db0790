/*
 * Checks how hold'em and Omaha split pots, rank hands and seat new tables.
 */
import { expect, it } from 'vitest'
import { gameNamed } from '../../areas/play/offers'
import { bestHand, winnings } from './holdem-deal'

it('gives an all-in winner no more than each has matched, and the side pot to the next best', () => {
  const seat = (paid: number, ...cards: string[]) => ({
    paid,
    cards,
    stack: 0,
    bet: 0,
    hasActed: true,
    action: '',
    pre: '',
    sitsOut: false,
  })
  const seats = [seat(100, 'sa', 'ha'), seat(300, 'sk', 'hk'), seat(500, 'sq', 'hq'), seat(20)]
  // The layers are 20 × 4 and 80 × 3, so 320 for the aces; 200 × 2 for the kings; and the last 200
  // goes back to the queens. The folded 20 stays in the pot.
  expect(winnings({ seats, board: ['c2', 'd7', 'c9', 'dj', 's3'], turn: -1, leastRaise: 20 })).toEqual([
    320, 400, 200, 0,
  ])
})

it('plays exactly two cards of an Omaha hand', () => {
  const board = ['s2', 's7', 's9', 'sj', 'd3']
  expect(bestHand(['sa', 'hk'], board).name).toBe('Flush')
  // One spade of its own is not enough for the flush here.
  expect(bestHand(['sa', 'hk', 'dk', 'ck'], board).name).toBe('Pair')
})

it.each([
  ['POKER', { mp: '1x1' }, 2],
  ['POKER', { mp: '10', pokerrule: 'OMAHA5' }, 9],
  ['POKER', { mp: '6', pokerrule: 'HOLDEM6' }, undefined],
  ['CHIPOKER-PINE7', { mp: '3' }, 3],
  ['CHIPOKER-4PINE', { mp: '3' }, 2],
])('seats a new table of %s with %o', (id, settings, seats) => {
  expect(gameNamed(id)!.withSettings!(settings)?.seats).toBe(seats)
})
