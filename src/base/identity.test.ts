/*
 * Checks how `readIdentity` works out device and user from storage, address and cookies. Its
 * sources are handed in as memory stores and strings, but the result also lands in the shared
 * `env`, which is restored before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { env } from './env'
import { generateUUID, isUUID, readIdentity } from './identity'
import { memoryStorage, type StoredKeys, type TabKeys } from './storage'

const start = { ...env }
beforeEach(() => {
  Object.assign(env, start)
})

const device = generateUUID()

// Only a numeric id counts as an account. A guest's UUID gives NaN as a number, so `AUTH` is
// dropped, `GUESTUIN` keeps the UUID, and the returned id comes from the tab's `loggedUUID`.
test.each<[string, string, string, uid: string, known: object]>([
  ['an account in the address', '?authorization=123:t', '', '123', { AUTH: '123:t', GUESTUIN: '123' }],
  ['an account in the cookie', '', 'a=1; authorization=45%3Att', '45', { AUTH: '45:tt', GUESTUIN: '45' }],
  ['a guest', `?authorization=${device}:t`, '', 'logged', { AUTH: undefined, GUESTUIN: device }],
  ['nobody', '', '', 'logged', { AUTH: undefined, GUESTUIN: undefined }],
])('%s', (_, query, cookies, uid, known) => {
  const stored = memoryStorage<StoredKeys>()
  const tab = memoryStorage<TabKeys>()
  tab.set('loggedUUID', 'logged')
  stored.set('invitations_known', '{broken')
  const written: string[] = []
  const writeCookie = (cookie: string) => void written.push(cookie)
  expect(readIdentity({ stored, tab, query: new URLSearchParams(query), cookies, writeCookie })).toBe(uid)
  expect(env).toMatchObject(known)
  expect(isUUID(env.UUID)).toBe(true)
  expect(stored.get('UUID')).toBe(env.UUID)
  expect(written).toEqual([`uuid=${env.UUID}; path=/; samesite=lax`])
})

test('damaged values in the storage stop no start', () => {
  const stored = memoryStorage<StoredKeys>()
  // Without the `m` flag, `$` does not match before a final newline, so this value is refused and
  // a new UUID generated.
  stored.set('UUID', `${device}\n`)
  // `String` would throw on the first entry, whose `toString` is no function; objects are filtered
  // out before the conversion.
  stored.set('invitations_known', '[{"toString":1},"abc"]')
  readIdentity({ stored, tab: memoryStorage(), query: new URLSearchParams(), cookies: '', writeCookie() {} })
  expect([isUUID(env.UUID), [...env.invitationsKnown]]).toEqual([true, ['abc']])
})
