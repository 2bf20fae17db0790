import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { sleep } from '../../base/clock'
import { memoryStore } from '../../base/indexed'
import { stored } from '../../base/storage'
import { session } from '../../gate/session'
import { cssInject } from '../../runtime/styles'
import { zidirOfTab } from '../zidir'
import { Progress } from './progress'
import { Seria, SeriesShelf } from './series'
import { Solo } from './solo'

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

test('each person at a device has an own way through a series; what a guest has solved goes with whoever signs in', () => {
  onTestFinished(() => void (session.uid = undefined))
  const seria = new Seria(7)
  seria.update({ list: '1,2,3' })
  seria.markSolved(1)
  const ways = ['17', '18', '17'].map(uid => {
    session.uid = uid
    seria.draw()
    const found = seria.solvedCount
    seria.markSolved(uid === '17' ? 2 : 3)
    return [found, seria.solvedCount]
  })
  expect(ways).toEqual([
    [1, 2],
    [0, 1],
    [2, 2],
  ])
})

test('of two starts of a table the last one counts, though the first is answered after it', async () => {
  const kept = Promise.withResolvers<undefined>()
  const read = vi.spyOn(Progress.prototype, 'read').mockReturnValue(kept.promise)
  const [one, two, three] = ['n=aq...', 'n=kj...', 'n=t9...']
  const solo = new Solo('starts', one, game => new SeriesShelf(game, () => {}))
  onTestFinished(() => void [solo.remove(), read.mockRestore()])
  await expect.poll(() => read.mock.calls.length).toBe(1)
  await solo.init({ boards: [two, three] })
  solo.switchBoard(1)
  kept.resolve(undefined)
  await cssInject('solo')
  await sleep(0)
  expect([solo.boards.length, solo.boardIndex]).toEqual([2, 1])
})
