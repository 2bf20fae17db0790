import { expect, onTestFinished, test, vi } from 'vitest'
import { database } from './indexed'

test('a store goes on after the browser has closed the database, as phones do while a page sleeps', async () => {
  const name = 'sleeping'
  onTestFinished(() => void indexedDB.deleteDatabase(name))
  const opened = vi.spyOn(indexedDB, 'open')
  const store = database({ name, version: 1, stores: { deals: null } })<string>('deals')
  await store.put('played', '1')
  opened.mock.results[0]!.value.result.close()
  await Promise.all([store.put('bid', '2'), store.delete('3')])
  expect([await store.get('1'), await store.get('2')]).toEqual(['played', 'bid'])
})

test('a store that a sleeping tab keeps from being renewed is empty, and nobody waits for it', async () => {
  const name = 'blocked'
  const request = indexedDB.open(name, 1)
  await new Promise(resolve => (request.onsuccess = resolve))
  onTestFinished(() => {
    request.result.close()
    indexedDB.deleteDatabase(name)
  })
  const store = database({ name, version: 2, stores: { deals: null } })<string>('deals')
  expect([await store.get('1'), await store.get('1')]).toEqual([undefined, undefined])
})
