/*
 * Checks which moment counts as passed when a table's records are compared before and after an
 * outage. A row gives the earlier records and just those that changed, which are laid over the
 * earlier ones, so a record left out counts as unchanged. Undefined means that play went on within
 * the same moment.
 */
import { expect, test } from 'vitest'
import { type Told, whatIsOver } from './evidence'

/**
 * The "?13" entries are counts of closed cards and yield none, so only seat 0 has a hand to
 * compare.
 */
const BRIDGE: Told = {
  state: 'cardplay',
  deal: { number: 2, dealer: 1 },
  hands: '?13,?12,?13,?13',
  '0_hand': 'ak3.qj5.t98.k74',
}
const POKER: Told = { state: 'play', dealerbutton: 2, bets: ',,20', cash: '100,,80', '0_cardhand': 'sahk' }

// Another deal needs more than half of a known hand to be new: "ak.q..67" has 2 new cards of 5 and
// passes as drawn. A hand seen for the first time has nothing to be compared with. A pack that
// grows, as from 3 to 17, also means a deal.
test.each<[what: string, before: Told, changes: Told, over: string | undefined]>([
  ['nothing', BRIDGE, {}, undefined],
  ['cards that others played', BRIDGE, { '0_hand': 'ak.qj5.t98.k74', hands: '?12,?11,87.a84.kq2.j95,?12' }, undefined],
  ['a trick', { ...BRIDGE, tricks: '0,0' }, { tricks: '1,0', tricklast: '0c7,1c8,2c9,3ct' }, 'turn'],
  ['cards thrown in', { battle: { lines: ['c7c9'] } }, { battle: { lines: ['c7c9d7', 'c8'] } }, 'position'],
  ['a battle', { battle: { lines: ['c7c9'] } }, { battle: { lines: ['', ''] } }, 'turn'],
  ['the record of the deal left out', BRIDGE, { deal: '' }, undefined],
  ['the next deal', BRIDGE, { deal: { number: 3, dealer: 2 } }, 'deal'],
  ['other cards in a table without numbers', { ...BRIDGE, deal: '' }, { '0_hand': 'qt87.a84.kq2.j95' }, 'deal'],
  ['the next game', BRIDGE, { deal: { number: 1, dealer: 0 } }, 'game'],
  ['another stored game', { game: { baseno: 7 } }, { game: { baseno: 8 } }, 'game'],
  ['a game after a result', { state: 'finished' }, { state: 'play' }, 'game'],
  ['a result', { state: 'play' }, { state: 'finished', lastgame: { winner: 0 } }, undefined],
  ['a result and another game', { state: 'play' }, { lastgame: { winner: 0 } }, 'game'],
  ['a game of a match', { state: 'play', matchscore: '0:0' }, { matchscore: '0:1' }, 'game'],
  ['a game with changed colours', { whiteside: 0 }, { whiteside: 1 }, 'game'],
  ['an undealt pack', { pack: 'd6,?3' }, { pack: 'd6,?17' }, 'deal'],
  ['drawn cards', { pack: 'd6,?7', '0_hand': 'ak.qt..' }, { pack: 'd6,?5', '0_hand': 'ak.q..67' }, undefined],
  ['a hand of poker', POKER, { '0_cardhand': 's7d2' }, 'deal'],
  ['the dealer at poker', POKER, { dealerbutton: 4 }, 'deal'],
])('after an outage over %s', (_, before, changes, over) => {
  expect(whatIsOver(before, { ...before, ...changes })).toBe(over)
})
