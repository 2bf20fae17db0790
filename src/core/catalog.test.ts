/*
 * Checks the catalog's lookups against the real games table, then the table itself and the phrase
 * files. `setCatalog` must run first, because the lookups read module-level maps that start empty.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { beforeAll, expect, test } from 'vitest'
import { gamesCatalog } from './catalog'
import { gamesTable } from './games-table'

const { all, get, parentOf, children, phraseToken, shortToken, partOf, familyOf, setCatalog } = gamesCatalog
beforeAll(() => setCatalog(gamesTable))

// '8' finds nothing although a game has that `gid`: only ids are searched, after the last dot.
test('a code names a game in any letter case, behind any prefix', () => {
  expect(['Bridge', 'cards.game.BRIDGE', '8', '', null].map(code => get(code)?.gid)).toEqual([
    8,
    8,
    undefined,
    undefined,
    undefined,
  ])
})

test('games belong to groups', () => {
  const ids = (code: string) => children(get(code)).map(({ gid }) => gid)
  expect([parentOf(get('chess'))?.id, parentOf(get('chessgame'))?.id, parentOf(get('bridge'))]).toEqual([
    'CHESSGAME',
    'BOARDGAME',
    null,
  ])
  expect([ids('bridge'), ids('chess'), ids('boardgame')]).toEqual([
    [89, 90],
    [],
    [6, 7, 34, 74, 201, 202, 205, 223, 265],
  ])
  // `partOf` climbs from game to group, never down, so a group without a part gives null even if
  // its games have one.
  expect(['renju', 'chess', 'boardgame', 'robots'].map(partOf)).toEqual(['board', 'chess', null, null])
  expect(familyOf('renju')).toBe('BOARDGAME')
})

// Null stands for an unknown code as well as for a game with neither phrase nor name.
test('games are named by phrases, else by their names', () => {
  expect(['chess', 'pref', 'draughtsgame100', 'sgs', 'nosuch'].map(phraseToken)).toEqual([
    '{Chess}',
    '{_pref}',
    null,
    '_SGS',
    null,
  ])
  expect(['sbg', 'chess'].map(shortToken)).toEqual(['{_sbg_}', '{Chess}'])
})

// Ids and gids must be unique, as a later duplicate would replace the earlier game in the lookup
// maps. Adding a game means raising all three counts.
test('the table is sound', () => {
  expect([all().length, new Set(all().map(({ id }) => id)).size, new Set(all().map(({ gid }) => gid)).size]).toEqual([
    115, 115, 115,
  ])
  const hidden = all().filter(game => game.hidden)
  expect(hidden.filter(({ gid }) => gid < 200).map(({ gid }) => gid)).toEqual([38, 44, 74, 82])
  expect(
    all()
      .filter(({ leaf, gid }) => !leaf && gid < 200)
      .map(({ gid }) => gid),
  ).toEqual([6, 8, 14, 26, 34, 38, 46, 49, 58, 67])
})

// A key is what precedes the first tab of a line; names containing "{" or "/" are not looked up. A
// failure lists the missing keys.
test('every name has its text', () => {
  const texts = readdirSync('phrases').flatMap(file => readFileSync(`phrases/${file}`, 'utf8').split('\n'))
  const keys = new Set(texts.map(line => line.split('\t')[0]))
  const named = all()
    .flatMap(({ phrase, short }) => [phrase, short])
    .filter(key => key && !/[{/]/.test(key))
  expect(named.filter(key => !keys.has(key!.trim()))).toEqual([])
})
