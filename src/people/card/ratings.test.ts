/*
 * Checks the order: "BRIDGE" finds the id "bridge" despite its case, and "cup-7" shares the chain
 * "cup" with "cup-2".
 */
import { expect, test } from 'vitest'
import { orderRatings } from './ratings'

test('the game at hand comes first, then its chain, then the most played', () => {
  const gamestat = [
    { id: 'few', games: 1 },
    { id: 'many', games: 90 },
    { id: 'kin', chainid: 'cup-2' },
    { id: 'bridge' },
  ]
  expect(orderRatings(gamestat, 'BRIDGE', 'cup-7').map(({ id }) => id)).toEqual(['bridge', 'kin', 'many', 'few'])
})
