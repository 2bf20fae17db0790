/*
 * Builds rows of tables from short texts and checks both the number that call the user and the one
 * to jump to. A holder here is just a letter, so the page in front is given as a letter too.
 */
import { expect, test } from 'vitest'
import type { GameItem, OpenGame } from '../../core/game-items'
import type { Page } from '../../runtime/shell/page'
import { countWaiting, nextWaiting } from './open-tables'

const items = (text: string): GameItem[] =>
  [...text].map(letter => {
    const holder = letter.toLowerCase()
    // 'B' gives holder 'b' with waitAction true; '?' has no capital, so only isAsked is true.
    const game = { holder, waitAction: letter !== holder, isAsked: letter === '?' }
    return { game: game as unknown as OpenGame, whenReady: Promise.resolve(undefined) }
  })

/** Tables that wait are written large, one that only asks is "?"; the second text is the one in front. */
test.each([
  ['aBcD', 'c', 2, 'd'],
  ['aBcD', 'd', 1, 'b'],
  ['aBcD', 'lobby', 2, 'b'],
  ['aBc', 'b', 0, undefined],
  ['?Bc', 'b', 1, '?'],
  ['abc', 'a', 0, undefined],
  ['a?B', 'a', 2, 'b'],
  ['a?b', 'a', 1, '?'],
  ['a?b', '?', 0, undefined],
])('%s with %s in front: %i wait elsewhere, next comes %s', (text, front, count, next) => {
  const open = items(text)
  expect(countWaiting(open, front as unknown as Page)).toBe(count)
  expect(nextWaiting(open, front as unknown as Page)?.holder).toBe(next)
})
