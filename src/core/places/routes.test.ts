/*
 * Tables of examples for both directions: fromRoute reads a path into a place, toRoute writes a
 * path from an item id and a code. Both obey one module-wide switch, so afterEach turns it on
 * again, or the last block would change the tests that follow it.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { DOMAINS } from '../../base/domains'
import { fromRoute, setOzuRoutes, toRoute } from './routes'

afterEach(() => setOzuRoutes(true))

const HERE = `www.${DOMAINS.ruDefault}`

test.each([
  ['/play/g/123', 'game_123'],
  ['g/123', 'game_123'],
  ['t/77/board/3', 'T77/board/3'],
  ['t/spring?x=1', 'spring?x=1'],
  ['c/myclub', 'myclub'],
  ['/c/5', 'C5'],
  ['/p/17#chat', 'user_17#chat'],
  ['play', 'home'],
  ['/play/', 'home'],
  ['/play?x=1', 'home?x=1'],
  ['play/bridge', 'bridge'],
  ['my/games?x=1', 'my-games?x=1'],
  ['/play/my/games', 'my-games'],
  ['shop/crells,premium/', 'shop-crells,premium'],
  ['/shop/', 'shop'],
  ['/messages/anna', 'messages-anna'],
  ['people', 'people'],
  ['/g', '/g'],
  ['/tour/123', '/tour/123'],
])('the path %s is the place %s', (path, place) => {
  // "/g" has a head but no name, which makes an empty code, so the path comes back unchanged,
  // slash included.
  expect(fromRoute(path)).toBe(place)
})

test.each([
  ['game_123', 'abc', 'g/123'],
  ['event_77', 'T77', 't/77'],
  ['event_77', 'spring', 't/spring'],
  ['team_5', '', 'c/5'],
  ['user_17', '', 'p/17'],
  ['my-games', '', 'my/games'],
  ['room_3', 'T77/board', 't/77/board'],
  ['room_3', 'bridge', 'bridge'],
  ['room_9', 'home', ''],
  ['room_9', 'lobby', ''],
])('the place %s (%s) has the path %s', (item, code, path) => {
  // The host matters only for the home rows, which give an empty path here.
  expect(toRoute(item, code, 'www.other.example')).toBe(path)
})

test('the root is the play page on the main site', () => {
  expect(toRoute('room_9', 'home', HERE)).toBe('play')
})

describe('where the page routes by itself', () => {
  test('only own pages and the shop are translated', () => {
    setOzuRoutes(false)
    // "my/games" and "shop" are matched before the switch is looked at; the game paths come after
    // it.
    expect(['/g/123', 'g/123', 'my/games', 'shop'].map(fromRoute)).toEqual(['/g/123', 'g/123', 'my-games', 'shop'])
    expect(toRoute('game_123', 'abc', HERE)).toBe('abc')
  })
})
