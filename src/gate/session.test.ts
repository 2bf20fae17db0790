/*
 * Checks how the signed-in user changes through restoring, signing in, signing out and records
 * that arrive early. Storage becomes a map and bus events become a list of names, so a test can
 * compare both exactly. The session is one shared object, so a sign-out before each test resets
 * it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Bus } from '../base/bus'
import { stored } from '../base/storage'
import { fillDynamic, isGuest, isMe, login, logout, restoreSession, session } from './session'

let posted: string[]
let texts: Map<string, string>

beforeEach(() => {
  posted = []
  texts = new Map()
  vi.spyOn(Bus, 'delay').mockImplementation(name => void posted.push(String(name)) as never)
  vi.spyOn(stored, 'get').mockImplementation(key => texts.get(key))
  vi.spyOn(stored, 'set').mockImplementation((key, text) => !!texts.set(key, text))
  vi.spyOn(stored, 'remove').mockImplementation(key => void texts.delete(key))
  // Comes after the spies, as it removes stored keys and posts events; the list is then emptied
  // because those events belong to no test.
  logout()
  posted = []
})
afterEach(() => vi.restoreAllMocks())

test('the remembered user is there at start, confirmed by the sign-in, and forgotten by the sign-out', () => {
  texts.set('lastUid', '42')
  restoreSession()
  expect([session.uid, session.provider, session.uid, isGuest()]).toEqual(['42', 'cache', '42', false])
  login({ uid: '42', provider: 'socket' })
  login({ uid: '42', provider: 'socket', info: { showname: 'Anna' } })
  // The first sign-in confirms a cached user and so counts as new; the second changes only
  // details.
  expect(posted).toEqual(['loggedin', 'sessionchanged', 'sessionchanged'])
  expect([isMe(42), isMe('42'), isMe(''), isMe(null)]).toEqual([true, true, false, false])
  posted = []
  logout()
  logout()
  expect(posted).toEqual(['sessionchanged', 'loggedout', 'sessionchanged'])
  expect([...texts.keys(), session.uid, session.uid, isGuest()]).toEqual([undefined, undefined, true])
})

test("another user's sign-in ends the former session, and keeps what the new user's own records brought early", () => {
  login({ uid: '5', provider: 'socket' })
  for (const name of ['1', 'game_1']) {
    fillDynamic('5', 'plays', { [name]: {} })
    expect([name, session.isPlaying(1), session.isPlaying('game_1')]).toEqual([name, true, true])
  }
  posted = []
  // Drops the records of "5" and makes "17" the owner, so the sign-in below finds its own records
  // and keeps them.
  fillDynamic('17', 'regers', new Map([['77', '']]))
  login({ uid: '17', provider: 'socket' })
  expect(posted).toEqual(['loggedout', 'loggedin', 'sessionchanged'])
  expect([session.isPlaying(1), session.isReged(77)]).toEqual([false, true])
  login({ uid: '18', provider: 'socket' })
  expect(session.isReged(77)).toBe(false)
})

// A device guest is a guest but not anonymous, so its id still goes under `lastUid`.
test.each([
  [{ type: 'uuid' }, true, 'lastUid'],
  [{ user: { is_anonymous: true } }, true, 'lastAnonUid'],
  [{ user: { app_metadata: { provider: 'anonymous' } } }, true, 'lastAnonUid'],
  [{ user: { app_metadata: { provider: 'email' } } }, false, 'lastUid'],
])('signed in as %j: guest %s', (raw, guest, key) => {
  login({ uid: '17', provider: 'supa', raw })
  expect([isGuest(), [...texts]]).toEqual([guest, [[key, '17']]])
})
