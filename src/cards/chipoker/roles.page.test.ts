/*
 * Runs the shared role tests on a Chinese poker table as watcher, player, opponent and operator.
 */
import { vi } from 'vitest'
import { testRoles } from '../../table/roles.fixture'
import { pretendSheet } from '../deck/table.fixture'
import { cardsModules } from '../modules'
import '../../styles/cards.css'
import '../../styles/chipoker.css'

// Vitest moves this call above the imports, so the fake page has to be imported inside the
// factory.
vi.mock('../../gate/page', async () => {
  const { FakePage } = await import('../../gate/gate.fixture')
  return { livePage: new FakePage() }
})

const LINES = { chiohand_0: 'd2d4;h2h4;s6', chiohand_1: 'd3;h3;s3s4' }

testRoles({
  modules: cardsModules,
  roles: {
    watcher: {},
    player: { players: '7:Me,102:Bob', parts: ['0'] },
    opponent: { players: '101:Ann,7:Me', parts: ['1'] },
    operator: { game: { operator: '7' }, parts: ['0', '1'] },
  },
  table: {
    game: { id: 'CHIO_PINE', type: 'chio', group: 'chipoker', chainid: 'chio-pine', sides: 2 },
    players: '101:Ann,102:Bob',
    state: 'play',
    ...LINES,
    chiomove: '0,3;',
    chiomarkers: '(2),(3)',
  },
  // Part 0 adds an offer to its lines; the other part brings lines alone.
  part: name =>
    name === '0'
      ? { chiohand_0: LINES.chiohand_0, move: { on: { hand: 0, cards: 'sa,hk,dq', keep: 1 } } }
      : { chiohand_1: LINES.chiohand_1 },
  // The module loads in its own time, so the tests wait until the game names it.
  async ready(game) {
    pretendSheet()
    await vi.waitUntil(() => game.module === 'chipoker')
  },
})
