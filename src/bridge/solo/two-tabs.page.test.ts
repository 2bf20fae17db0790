import { beforeEach, expect, test } from 'vitest'
import { memoryStore } from '../../base/indexed'
import { stored } from '../../base/storage'
import { zidirOfTab } from '../zidir'
import { Seria } from './series'

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

test('each tab keeps its own deal; a new one begins with the last', async () => {
  const store = zidirOfTab('solo', memoryStore<string>())
  await store.put('first', 'viewer')
  const first = { ...sessionStorage }
  sessionStorage.clear()
  expect(await store.get('viewer')).toBe('first')
  await store.put('second', 'viewer')
  Object.assign(sessionStorage, first)
  expect(await store.get('viewer')).toBe('first')
})

test('what is solved in one tab stays solved when another opens or solves a puzzle', () => {
  const [one, two] = [new Seria(7), new Seria(7)]
  one.update({ list: '1,2,3' })
  two.update({ list: '1,2,3' })
  one.markSolved(1)
  two.markSolved(3)
  expect([two.solvedCount, new Seria(7).nowpuzzle, stored.json('pseriastat_7')]).toMatchObject([
    2,
    undefined,
    { q: expect.arrayContaining([1, 3]) },
  ])
})
