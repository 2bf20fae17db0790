/*
 * Checks the pure functions that turn an address into a room or game code, with readLocation
 * resolving defaults and routes before resolveHome and the game checks take over.
 */
import { expect, test } from 'vitest'
import { gameItemOf, type Here, isGamePlace, readLocation, resolveHome } from './location'

/**
 * The place shown is pref and room_20 is its alias, so both addresses read as undefined below.
 */
const here: Here = { home: 'room_9', shown: 'pref', aliases: new Map([['room_20', 'pref']]) }

test.each<[string, Partial<Here>, string | undefined]>([
  ['', {}, 'home'],
  ['', { start: 'bridge' }, 'bridge'],
  ['', { start: 'bridge', root: 'C7' }, 'C7'],
  ['home:whatever', {}, 'home'],
  ['pref', {}, undefined],
  ['room_20', {}, undefined],
  ['/g/31', {}, 'game_31'],
  ['g/31/', {}, 'game_31'],
  ['pref/', {}, undefined],
  ['play/my/teams', {}, 'my-teams'],
  ['t/77/board', {}, 'T77/board'],
])('location "%s" with %o', (given, more, expected) => {
  expect(readLocation(given, { ...here, ...more })).toBe(expected)
})

test('home is the host’s own, else the edition’s', () => {
  expect(resolveHome('home', here)).toBe('room_9')
  expect(resolveHome('/home', { ...here, root: 'C7' })).toBe('C7')
  expect(resolveHome('/pref', here)).toBe('pref')
})

// The two codes that begin with gb differ only in their last letter: checkUniq accepts the first
// and refuses the second.
test.each([
  ['game_31', true, 'game_31'],
  ['game.31', true, 'game_31'],
  ['gbAAAAAAAAA', true, 'game_gbAAAAAAAAA'],
  ['g-whatever', true, undefined],
  ['gammon', false, undefined],
  ['gbAAAAAAAAB', false, undefined],
])('%s: a game %s, item %s', (code, isGame, item) => {
  expect(isGamePlace(code)).toBe(isGame)
  expect(gameItemOf(code)).toBe(item)
})
