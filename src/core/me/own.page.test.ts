/*
 * Checks through localStorage that each person's values stay apart, that a guest's move to whoever
 * signs in, and that records in the older shared form find their owner. as() switches the person
 * by setting session.uid, where undefined stands for a guest. Storage is emptied before each test,
 * since even reading can move an entry.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { session } from '../../gate/session'
import { keepOwn, ownOf } from './own'

const KEY = 'editform_own'
const as = (uid?: string) => void (session.uid = uid)

beforeEach(() => localStorage.clear())
afterEach(() => as())

test('each person finds what they have chosen, whoever has been here meanwhile', () => {
  const found = ['17', '18', undefined, '17', '18', undefined].map((uid, index) => {
    as(uid)
    const last = ownOf(KEY).choice
    keepOwn(KEY, { choice: index })
    return last
  })
  // The guest's was nobody's, and who had chosen something keeps that.
  expect(found).toEqual([undefined, undefined, undefined, 0, 1, 2])
})

test("a guest's goes with whoever signs in: to who has nothing, else beside what is there where that can be", () => {
  keepOwn(KEY, { list: [1] })
  as('17')
  expect(ownOf(KEY)).toEqual({ list: [1] })
  as()
  expect(ownOf(KEY)).toEqual({})
  keepOwn(KEY, { list: [2] })
  as('17')
  expect(ownOf(KEY)).toEqual({ list: [1] })
  // Joining writes [1, 2] to 17's place and then removes the guest's entry, so 18 finds nothing
  // afterwards.
  const joined = ownOf(KEY, (mine, guests) => ({ list: [mine.list, guests.list].flat() }))
  expect([joined, ownOf(KEY)]).toEqual([{ list: [1, 2] }, { list: [1, 2] }])
  as('18')
  expect(ownOf(KEY)).toEqual({})
})

test('what an older client has kept is found by whom it belongs to', () => {
  const find = (by: string | undefined, ...persons: (string | undefined)[]) => {
    localStorage.clear()
    localStorage.setItem(KEY, JSON.stringify({ choice: 1, _of: by }))
    // The order of persons matters: the record of guest -5 goes to 18, who asks first, and 17
    // finds nothing.
    return persons.map(uid => {
      as(uid)
      return ownOf(KEY).choice
    })
  }
  expect([find('17', '18', undefined, '17'), find('-5', '18', '17'), find(undefined, undefined, '17')]).toEqual([
    [undefined, undefined, 1],
    [1, undefined],
    [1, 1],
  ])
})
