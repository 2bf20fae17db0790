/*
 * Checks the helpers behind a hall: the names of companies, the order of recent ones, the memory
 * of doors and the reading of their addresses. Names come from a small table and time from a
 * manual clock, so no server or real timer is needed.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { memoryStorage } from '../../base/storage'
import { openUsers } from '../../core/users/user'
import { session } from '../../gate/session'
import { companyLabel, firstName, groupLabel, recentCompanies } from './companies'
import { DoorsCache, doorAddress, readDoors } from './doors'

const NAMES: Record<string, string> = { 1: 'Ann Lee', 2: 'BROWN Bob', 3: 'Cleo', 4: 'Dan' }
let clock: ManualClock

// User 2 is the one signed in, and the labels below are told from that user's seat.
beforeEach(() => {
  session.uid = '2'
  clock = new ManualClock()
  openUsers({
    clock,
    fetchHeads: async ids => ({ heads: ids.map(id => ({ id, showname: NAMES[id] })), notfound: [] }),
    isHosted: () => false,
    faceAddress: id => id,
    page: { nextFrame: () => {}, refresh: () => {}, redrawPicture: () => {}, announce: () => {} },
  })
})

test('a company is called by the partner and the opponents', async () => {
  const label = (players: string[]) => companyLabel({ players })
  // User 2 has the second seat, so the partner is two seats on (4, Dan) and the opponents are 3
  // and 1. Where user 2 has no seat, the players are simply listed. The group names two of its
  // four and counts the rest as +2.
  const labels = Promise.all([
    label(['1', '2', '3', '4']),
    label(['1', '', '3', '4']),
    groupLabel(['1', '3', '4', '2']),
  ])
  // The labels are asked for before the clock moves and awaited after it; awaited first, they
  // could wait for ever on names that need this clock.
  await clock.advance(2000)
  expect(await labels).toEqual(['Dan vs Cleo, Ann', 'Ann, Cleo, Dan', 'Ann, Cleo +2'])
})

// A leading word in capitals is passed over as a surname when another word follows, but stays when
// it is alone.
test.each([
  ['Anna Ivanova', 'Anna'],
  ['IVANOVA Anna', 'Anna'],
  ['ANNA', 'ANNA'],
  ['佐藤 美咲', '佐藤'],
  ['', ''],
])('the first name of "%s" is "%s"', (name, first) => {
  expect(firstName(name)).toBe(first)
})

test('the latest companies of all games come first', () => {
  const company = (at: string) => ({ at, players: [5, 6] })
  const recent = {
    server: {
      bridge: { companies: { a: company('2026-01-02'), b: company('never'), c: { at: '2026-05-05' } } },
      pref: { companies: { a: company('2026-03-01') } },
    },
  }
  // Five are allowed and three come back: the entry without players is left out, and the date that
  // cannot be read sorts last.
  expect(recentCompanies(5, recent).map(({ key }) => key)).toEqual(['pref/a', 'bridge/a', 'bridge/b'])
  expect(recentCompanies(1, recent)[0]?.players).toEqual(['5', '6'])
  expect(recentCompanies(3, undefined)).toEqual([])
})

test('the doors of twelve halls are remembered, those seen last', () => {
  const store = memoryStorage<{ halldoors: string }>()
  const cache = new DoorsCache(store)
  const doors = [{ href: '/pref', title: 'Pref' }]
  for (let hall = 1; hall <= 12; hall++) cache.set(`room_${hall}`, doors)
  // Setting room_1 again makes it the latest, so room_13 pushes out room_2 instead. An empty list
  // is remembered too, and differs from the `undefined` of an unknown hall.
  cache.set('room_1', doors)
  cache.set('room_13', [])
  expect([1, 2, 3, 13].map(hall => cache.get(`room_${hall}`))).toEqual([doors, undefined, doors, []])
  // Text that cannot be parsed makes `get` answer as for an unknown hall instead of throwing.
  store.set('halldoors', '{broken')
  expect(cache.get('room_1')).toBeUndefined()
})

test('doors lead into the site or to web addresses', () => {
  const given = ['pref', '//evil.example', 'javascript:alert(1)', ' \\\\evil', 'HTTPS://a.example/b']
  const safe = ['/pref', '/evil.example', '/javascript:alert(1)', '/evil', 'HTTPS://a.example/b']
  expect(given.map(doorAddress)).toEqual(safe)
  // An entry without an address is no door, and a number given as title becomes text.
  expect(readDoors([{ title: 'nowhere' }, { href: '/a', title: 5, short: 'A' }, null])).toEqual([
    { href: '/a', title: '5', short: 'A' },
  ])
})
