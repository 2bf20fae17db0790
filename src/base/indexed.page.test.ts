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
