/*
 * Checks how rows pass a filter and how the local search scores and orders its entries.
 */
import { expect, test } from 'vitest'
import { localSearch, matchesFilter, trigrams } from './rows'

// An operator that cannot be checked here, such as like, lets the row pass; a condition without a
// value does not.
test.each<[string, boolean]>([
  ['city.eq.Riga', true],
  ['city.eq.Oslo', false],
  ['or(city.eq.Oslo,tags.cs.{"5"})', true],
  ['tags.ov.{6}', false],
  ['city.like.x', true],
  ['city.eq', false],
])('the filter %s', (filter, matches) => {
  expect(matchesFilter({ city: 'Riga', tags: [5] }, filter)).toBe(matches)
})

test('the local search forgives a typing error, needs every word, and puts the likest first', () => {
  const entries = ['john smith', 'jon doe', 'ann'].map(search_content => ({ row: { search_content } }))
  const scores = (query: string) => localSearch(query, entries).map(({ row, score }) => [row.search_content, score])
  expect(trigrams('ab')).toEqual(['  a', ' ab', 'ab '])
  // "jon" has 4 trigrams and "john" 5, with 2 in common: 2 × 2 / 9.
  expect(scores('JON')).toEqual([
    ['jon doe', 1],
    ['john smith', 4 / 9],
  ])
  expect(scores('jon smith')).toEqual([['john smith', (4 / 9 + 1) / 2]])
  expect(scores('xyz')).toEqual([])
  // One entry without search_content brings all four back unscored.
  expect(localSearch('xyz', [...entries, { row: {} }])).toHaveLength(4)
})
