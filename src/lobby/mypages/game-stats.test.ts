/*
 * Mixes dates in seconds, milliseconds and text, and expects ids in lower case; 'never' is no
 * date, so its 2 games rank behind 40.
 */
import { expect, test } from 'vitest'
import { readGameStats } from './game-stats'

test('games stand by their last date in any of its forms, then by their number', () => {
  const stats = readGameStats([
    { id: 'FEW', games: 2, last: 'never' },
    { id: 'seconds', lastgame: '1767000000' },
    { id: 'many', games: 40 },
    { id: 'written', lastdate: '2026-06-01' },
    { id: 'milliseconds', last_game: 1_700_000_000_000 },
  ])
  expect(stats.map(({ id }) => id)).toEqual(['written', 'seconds', 'milliseconds', 'many', 'few'])
})
