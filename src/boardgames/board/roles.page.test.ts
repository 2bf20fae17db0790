/*
 * Runs the shared role tests on the board modules, using one chess table that each role varies
 * with its own overrides. The position string has 16 + 32 + 16 = 64 characters, one for each cell
 * of the board.
 */
import { vi } from 'vitest'
import { testRoles } from '../../table/roles.fixture'
import { boardgamesModules } from '../modules'
import '../../styles/board.css'

// Vitest hoists this call above the imports, so the factory has to load the fake page by itself.
vi.mock('../../gate/page', async () => {
  const { FakePage } = await import('../../gate/gate.fixture')
  return { livePage: new FakePage() }
})

testRoles({
  modules: boardgamesModules,
  roles: {
    guest: { uid: '' },
    watcher: {},
    'watcher of one side': { parts: ['0'] },
    player: { players: '7:Me,102:Bob', parts: ['0'] },
    opponent: { players: '101:Ann,7:Me', parts: ['1'] },
    director: { directs: true, parts: ['0', '1'] },
    operator: { game: { operator: '7' }, parts: ['0', '1'] },
  },
  table: {
    game: {
      id: 'CHESS',
      type: 'chess',
      group: 'board',
      chainid: 'chess-blitz',
      sides: 2,
      board: 's8',
      tour: { id: '77' },
    },
    players: '101:Ann,102:Bob',
    state: 'play',
    whiteside: 0,
    position: `RNBQKBNRPPPPPPPP${'.'.repeat(32)}pppppppprnbqkbnr`,
    bigstate: 'Wait',
    giveup: '1,',
    undo: 1,
    needsay: 'HELLO,',
    arrows: '0',
    waiting: '0',
  },
  // Side 0 has the move, a dialog and an inquiry; the other side can only resign.
  part: name =>
    name === '0'
      ? {
          resign: 1,
          draw: 'accept',
          move: { on: { moves: '12[20,28]', color: 'w' } },
          dialog: 'start',
          inquiry: { caption: 'Again?' },
        }
      : { resign: 1 },
  ready: game => vi.waitUntil(() => game.module === 'board'),
})
