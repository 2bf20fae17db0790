/*
 * Checks that work on deals and series survives several tabs, changes of user and late answers.
 * Tabs and people are played within one page: sessionStorage stands for the tab, session.uid for
 * the person, and the stores that outlast both are what they share. The desk tests write through
 * one opening and look through a later one, so the order of the openings is part of each case.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { sleep } from '../../base/clock'
import { generateUUID } from '../../base/identity'
import { ownOf } from '../../core/me/own'
import { session } from '../../gate/session'
import { cssInject } from '../../runtime/styles'
import { zidir } from '../zidir'
import { Desk } from './desk'
import type { ProgressRecord } from './progress'
import { Seria, SeriesShelf } from './series'
import { Solo } from './solo'

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

describe('on a desk', () => {
  const deal = (...names: string[]) => ({ payload: { boards: names.map(n => ({ n })) } })
  // Reduces a record to its hands, such as ['a...', 'k...']. Without boards the match gives null,
  // which is why an empty desk is expected toBeNull.
  const boardsOf = (work: ProgressRecord) => JSON.stringify(work.data?.payload.boards ?? []).match(/\w\.\.\./g)
  const store = zidir<object>('solo')
  const record = (data: object, currentBoard = 0) => ({ data, boards: {}, currentBoard }) as ProgressRecord
  let id = ''
  const open = async (uid?: string, isReload = false) => {
    session.uid = uid
    const desk = new Desk(id)
    const work = await desk.find('solo', isReload)
    // The write carries the owner of the work that was found, not whoever is signed in at the time
    // of writing.
    return { work, write: (done: ProgressRecord) => desk.write({ ...done, by: work.by }) }
  }
  const newTab = () => sessionStorage.clear()

  // The hooks clear only the two web storages, so a fresh id keeps each test away from what
  // earlier ones left in the database.
  beforeEach(() => void (id = generateUUID()))
  afterEach(() => void (session.uid = undefined))

  test('each tab keeps its own deal, and a new one begins with what was worked on last', async () => {
    const first = await open()
    first.write(record(deal('a...', 'k...')))
    // This copy, put back later, is the return to the first tab after another one has been at
    // work.
    const tab = { ...sessionStorage }
    newTab()
    const second = await open()
    second.write(record(deal('q...')))
    newTab()
    Object.assign(sessionStorage, tab)
    const again = await open()
    expect(boardsOf(again.work)).toEqual(['a...', 'k...'])
    // Writing back unchanged work must not make it the latest: the next new tab still gets 'q...'.
    // Only the changed currentBoard further down brings this deal to the front.
    again.write(again.work)
    newTab()
    expect(boardsOf((await open()).work), 'whoever only looks has not worked').toEqual(['q...'])
    again.write({ ...again.work, currentBoard: 1 })
    newTab()
    expect((await open()).work).toMatchObject(record(deal('a...', 'k...'), 1))
  })

  test('each person has a place, and what a guest has made goes with whoever signs in, beside what was there', async () => {
    const anna = await open('17')
    anna.write(record(deal('a...', 'k...'), 1))
    const boris = await open('18')
    expect(boardsOf(boris.work)).toBeNull()
    boris.write(record(deal('q...')))
    const guest = await open()
    expect(boardsOf(guest.work)).toBeNull()
    const state = { boardIndex: 1, PBN: 'd', given: '', a: '1s', c: '', _p: '' }
    guest.write({ ...record(deal('a...', 'j...'), 1), state, left: [state] })
    newTab()
    const { work } = await open('17')
    // The two sets are joined without doubling 'a...'. The guest's 'j...' moves from index 1 to 2,
    // and the state left on it must move along, while currentBoard 1 is still Anna's 'k...'.
    expect([boardsOf(work), work]).toMatchObject([
      ['a...', 'k...', 'j...'],
      { currentBoard: 1, left: [{ boardIndex: 2 }] },
    ])
    newTab()
    // The guest's work has moved and not been copied, so the next guest finds nothing, and Boris,
    // who signed in before it was made, has only his own.
    expect(boardsOf((await open()).work)).toBeNull()
    expect(boardsOf((await open('18')).work)).toEqual(['q...'])
  })

  test('what a guest has made outlives a damaged record of whoever signs in, and a full disk', async () => {
    ;(await open()).write(record(deal('a...', 'k...')))
    await store.put({ data: {} }, `${id}_17`)
    newTab()
    const { put } = IDBObjectStore.prototype
    const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
      this: IDBObjectStore,
      ...given
    ) {
      // Imitates a full disk: the request itself succeeds, and then its transaction is aborted, so
      // nothing is stored. The real put was taken before the spy replaced it.
      const request = put.apply(this, given)
      request.addEventListener('success', () => this.transaction.abort())
      return request
    })
    const find = async () => boardsOf((await open('17')).work)
    const found = await find()
    full.mockRestore()
    // The first search ran while nothing could be saved, the other two after the disk was freed.
    // The guest's deal must come out each time, neither lost nor doubled.
    expect([found, await find(), await find()]).toEqual(Array(3).fill(['a...', 'k...']))
    expect(boardsOf((await open()).work)).toBeNull()
  })

  test('a page that is loaded again goes on, whether the guest has signed in or the sign-in has ended', async () => {
    ;(await open('17')).write(record(deal('a...')))
    newTab()
    ;(await open()).write(record(deal('k...', 'q...'), 1))
    const signedIn = await open('17', true)
    // On a reload the guest's current board stays the current one: 'q...' was at index 1 and
    // stands at 2 behind the user's own 'a...'.
    expect([boardsOf(signedIn.work), signedIn.work.currentBoard]).toEqual([['a...', 'k...', 'q...'], 2])
    const ended = await open(undefined, true)
    ended.write({ ...ended.work, currentBoard: 0 })
    newTab()
    // The write was made with nobody signed in, yet it must reach the record of user 17, from whom
    // the reloaded page had its work.
    expect((await open('17')).work.currentBoard).toBe(0)
  })

  test('what an older client has kept is found by whom it belongs to', async () => {
    const progress = { boards: { 1: { started: true } }, currentBoard: 1 }
    // The older layout has one record under the bare id, its owner in `by`, and the progress in a
    // store of its own.
    await store.put({ data: deal('a...', 'k...'), by: '17' }, id)
    await zidir<object>('progress').put(progress, id)
    const guest = await open()
    expect(boardsOf(guest.work)).toBeNull()
    guest.write(record(deal('q...')))
    newTab()
    expect((await open('18')).work).toMatchObject(record(deal('q...')))
    newTab()
    expect((await open('17')).work).toMatchObject({ ...progress, data: deal('a...', 'k...') })
    newTab()
    // The older layout within a tab: deal and progress under separate sessionStorage keys, with no
    // owner named.
    sessionStorage.setItem(`own_solo_${id}`, JSON.stringify({ data: deal('j...', 't...') }))
    sessionStorage.setItem(`own_progress_${id}`, JSON.stringify(progress))
    expect((await open()).work).toMatchObject({ ...progress, data: deal('j...', 't...') })
  })
})

test('what is solved in one tab stays solved when another opens or solves a puzzle', () => {
  const [one, two] = [new Seria(7), new Seria(7)]
  one.update({ list: '1,2,3' })
  two.update({ list: '1,2,3' })
  one.markSolved(1)
  two.markSolved(3)
  // Two objects stand for two tabs. The second was filled before the first solved anything, so its
  // own mark must be added to the stored ones and not replace them.
  expect([two.solvedCount, new Seria(7).nowpuzzle, ownOf('pseriastat_7')]).toMatchObject([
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
  // User 17 takes over the guest's one solved puzzle and adds puzzle 2. User 18 then starts from
  // none. Back at 17 both are found, and marking 2 again does not count twice.
  expect(ways).toEqual([
    [1, 2],
    [0, 1],
    [2, 2],
  ])
})

test('of two starts of a table the last one counts, though the first is answered after it', async () => {
  const kept = Promise.withResolvers<ProgressRecord>()
  const read = vi.spyOn(Desk.prototype, 'find').mockReturnValueOnce(kept.promise)
  const [one, two, three] = ['n=aq...', 'n=kj...', 'n=t9...']
  const solo = new Solo('starts', one, game => new SeriesShelf(game, () => {}))
  onTestFinished(() => void [solo.remove(), read.mockRestore()])
  // The table must have asked for the kept work before the second start, or there would be no
  // earlier request to overtake.
  await expect.poll(() => read.mock.calls.length).toBe(1)
  await solo.init({ boards: [two, three] })
  solo.switchBoard(1)
  kept.resolve({ boards: {}, currentBoard: 0 })
  await cssInject('solo')
  // Gives the late answer time to do its harm. Had it been used, the two boards and the chosen
  // index 1 would be gone.
  await sleep(0)
  expect([solo.boards.length, solo.boardIndex]).toEqual([2, 1])
})
