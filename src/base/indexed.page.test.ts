/*
 * Runs object stores against the browser's own IndexedDB and checks that a closed, blocked or
 * silent database costs the caller neither an error nor an endless wait. Each test has a database
 * name of its own and deletes it at the end, so records and versions do not pass from one to
 * another.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { ManualClock } from './clock'
import { database } from './indexed'

test('a store goes on after the browser has closed the database, as phones do while a page sleeps', async () => {
  const name = 'sleeping'
  onTestFinished(() => void indexedDB.deleteDatabase(name))
  const opened = vi.spyOn(indexedDB, 'open')
  const store = database({ name, version: 1, stores: { deals: null } })<string>('deals')
  await store.put('played', '1')
  opened.mock.results[0]!.value.result.close()
  // Both calls meet the closed connection and fail with InvalidStateError. The first to fail
  // clears `opening` and opens again; the second finds a newer promise there, leaves it alone and
  // shares the new connection.
  await Promise.all([store.put('bid', '2'), store.delete('3')])
  expect([await store.get('1'), await store.get('2')]).toEqual(['played', 'bid'])
})

test('a store that a sleeping tab keeps from being renewed is empty, and nobody waits for it', async () => {
  const name = 'blocked'
  // This connection has no `onversionchange` handler, so it stays open and blocks the upgrade to
  // version 2.
  const request = indexedDB.open(name, 1)
  await new Promise(resolve => (request.onsuccess = resolve))
  onTestFinished(() => {
    request.result.close()
    indexedDB.deleteDatabase(name)
  })
  const store = database({ name, version: 2, stores: { deals: null } })<string>('deals')
  expect([await store.get('1'), await store.get('1')]).toEqual([undefined, undefined])
})

test('a store whose database the browser never opens is empty, and holds what it is given once it opens', async () => {
  const name = 'silent'
  const clock = new ManualClock()
  const request = indexedDB.open(name, 1)
  request.onupgradeneeded = () => request.result.createObjectStore('deals')
  await new Promise(resolve => (request.onsuccess = resolve))
  onTestFinished(() => {
    request.result.close()
    indexedDB.deleteDatabase(name)
  })
  const silent = { result: request.result } as IDBOpenDBRequest
  vi.spyOn(indexedDB, 'open').mockReturnValueOnce(silent)
  const store = database({ name, version: 1, stores: { deals: null } }, clock)<string>('deals')
  const waiting = store.get('1')
  // Just as long as `PATIENCE`: the waiting `get` ends, and the next one finds the patience
  // already used up.
  await clock.advance(5000)
  expect([await waiting, await store.get('1')]).toEqual([undefined, undefined])
  silent.onsuccess?.(new Event('success'))
  // The late database is used although the patience ran out: `current` stands first in the race,
  // so it wins once it is settled.
  await store.put('played', '1')
  expect(await store.get('1')).toBe('played')
})
