/*
 * Hands `testRoles` one bridge table in the middle of the bidding: the modules, the viewers by
 * role, the records of the table, those that belong to a part, and a step to wait for. The names
 * in a role's `parts` are the ones that `part` turns into hands and offers, so a new name has to
 * be understood there too.
 */
import { vi } from 'vitest'
import { pretendSheet } from '../../cards/deck/table.fixture'
import { cardsModules } from '../../cards/modules'
import { Cards } from '../../cards/tricks/cards'
import { DEAL } from '../../cards/tricks/cards.fixture'
import { testRoles } from '../../table/roles.fixture'
import { bridgeModules } from '../modules'
import '../../styles/cards.css'

// Vitest lifts this call above the imports, so the factory fetches the fake page with an import of
// its own.
vi.mock('../../gate/page', async () => {
  const { FakePage } = await import('../../gate/gate.fixture')
  return { livePage: new FakePage() }
})

const ALL = ['0', '1', '2', '3']
const bids = (seat: number) => ({ type: 'bridge', plno: seat, playfor: seat, first: 'c1', spec: 'pass' })
const OFFERS = {
  bidbox: bids(2),
  move: { on: { plno: 2, cards: 'sahT' } },
  dialog: 'start',
  inquiry: { caption: 'Again?' },
  claim: '9.!?',
  bidexplain: [0, 'very strong'],
}

testRoles({
  modules: { ...cardsModules, ...bridgeModules },
  roles: {
    guest: { uid: '' },
    watcher: {},
    player: { players: '101:Ann,102:Bob,7:Me,105:Dan', parts: ['2'] },
    opponent: { players: '101:Ann,7:Me,104:Eve,105:Dan', parts: ['1'] },
    director: { directs: true, parts: ALL },
    teacher: { game: { teaching: 1, teacher: '7', operator: '7' }, parts: ALL },
    'watcher of all hands': { game: { kibi: 'nolimits' }, parts: ['kibi'] },
  },
  table: {
    game: {
      id: 'BRIDGE',
      type: 'bridge',
      group: 'cards',
      chainid: 'bridge-imp',
      sides: 4,
      pairs: 1,
      tour: { id: '77' },
    },
    players: '101:Ann,102:Bob,104:Eve,105:Dan',
    state: 'bidding',
    hands: '?13,?13,?13,?13',
    deal: { number: 5, dealer: 0 },
    auction: '0c1,d1',
    auction_b: 'n1c1d1',
    bidexplain: [0, 'strong', 1, 'weak'],
    onebidbox: bids(2),
    onemove: { plno: 2, on: { plno: 2, cards: 'sa' } },
    waitcontinue: { type: 'continue' },
    bigstate: 'Wait',
    giveup: ',,1,',
    undo: 4,
    needsay: ',,TYP,',
    arrows: '2',
    waiting: '2',
  },
  // A seat's part holds its own hand, and seat 2, which is to call, gets the offers as well;
  // spreading `false` adds nothing for the others. `kibi` gets the four hands under `0_hand` to
  // `3_hand`.
  part: name =>
    name === 'kibi'
      ? { ...Object.fromEntries(DEAL.map((hand, seat) => [`${seat}_hand`, hand])), ddsolution: { S: { S: 10 } } }
      : { [`${name}_hand`]: DEAL[Number(name)], ...(name === '2' && OFFERS) },
  // `waitUntil` gives back the first truthy value, here the kind itself once it is a `Cards`, so
  // its `reveal` can be used.
  async ready(game) {
    pretendSheet()
    const cards = await vi.waitUntil(() => game.kind instanceof Cards && game.kind)
    cards.reveal.revealFirstFrame('notest')
  },
})
