/*
 * Checks that route patterns match whole paths and yield their named pieces, and that different
 * spellings of an address come down to one page name.
 */
import { expect, test } from 'vitest'
import { RouteTable, readPath } from './table'

test.each([
  ['c/:id/:tab?', 'c/5', { id: '5' }],
  ['c/:id/:tab?', 'c/5/news', { id: '5', tab: 'news' }],
  ['/c/:id', 'c/5', { id: '5' }],
  ['c/:id', 'c/5/news', undefined],
  ['a.b', 'axb', undefined],
])('the pattern %s and the path %s', (pattern, path, params) => {
  const registered: [string, string][] = []
  const table = new RouteTable(registered)
  // This lookup runs on an empty list, so the next one proves that a route pushed into the same
  // array later is still found.
  expect(table.findRoute(path)).toBeUndefined()
  registered.push([pattern, 'page'])
  expect(table.findRoute(path)?.params).toEqual(params)
})

test('a path names its page in one way, and the return of a sign-in is no parameter', () => {
  const params = { hash: 'kibi=free', hashObject: { kibi: 'free' } }
  expect(readPath('/game_5?a=1#kibi=free')).toEqual({ name: 'g/5', path: 'g/5?a=1#kibi=free', params })
  // "T" counts only before a digit, so "T77" becomes "t/77" while "Teaching" stays whole.
  expect(['T77', '/event_77', 'team_12', 'user_17', 'Teaching'].map(place => readPath(place).path)).toEqual([
    't/77',
    't/77',
    'c/12',
    'p/17',
    'Teaching',
  ])
  expect(readPath('/play#access_token=x')).toEqual({ name: 'play', path: 'play', params: {} })
})
