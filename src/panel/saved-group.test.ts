/*
 * Takes one SavedGroup over a memory store through a change of user, and pins the smallest height
 * that isRoomy accepts.
 */
import { expect, test } from 'vitest'
import { memoryStorage, type StoredKeys } from '../base/storage'
import { isRoomy } from './chat-place'
import { SavedGroup } from './saved-group'

test('a choice belongs to the one who made it', () => {
  const store = memoryStorage<StoredKeys>()
  let me = '17'
  const saved = new SavedGroup(store, () => me)
  saved.save('12', 'friends', 'Card Club')
  expect([saved.read(), saved.written, saved.name, saved.lastClub]).toEqual(['12', 'friends', 'Card Club', '12'])
  // "friends" is no club, so the last club stays "12"; the name left out is removed.
  saved.save('friends', 'friends')
  expect([saved.read(), saved.name, saved.lastClub]).toEqual(['friends', undefined, '12'])
  me = ''
  expect(saved.read()).toBeUndefined()
  // The empty identity erased nothing; a different one, 18 after 17, does.
  me = '18'
  expect([saved.read(), store.keys()]).toEqual([undefined, []])
})

test.each([
  [300, 509, true],
  [300, 508, false],
])('a panel of %i by %i px has room for the chat: %s', (width, height, roomy) => {
  expect(isRoomy(width, height)).toBe(roomy)
})
