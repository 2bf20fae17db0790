/*
 * Pins down how the compact texts and records of the service become values: id lists, club places,
 * balances, lost things, running games, buttons and payable ids. Most cases are single calls with
 * one input and one result. The id list test differs: its calls build on one another, so their
 * order matters.
 */
import { describe, expect, test } from 'vitest'
import { findPayable, goneLoots, readActions, readClubState, readCrells, readGames, readIdList } from './read'

test('a list of ids replaces the present one, or edits it', () => {
  let friends = new Map<string, string>()
  const known = new Set<string>()
  // Carries the list from one call to the next and remembers each id ever listed, which tells a
  // removal from a guest's id that has a minus of its own.
  const after = (value: unknown) => {
    friends = readIdList(value, friends, known)
    for (const id of friends.keys()) known.add(id)
    return [...friends.keys()]
  }
  expect(after('5 6')).toEqual(['5', '6'])
  expect(after('+7 -5')).toEqual(['6', '7'])
  // One plus makes the whole text an edit: 8 has no sign and is still appended.
  expect(after('+9 8')).toEqual(['6', '7', '9', '8'])
  // A minus standing alone drops the present list, and what follows it is the new one.
  expect(after('- 8')).toEqual(['8'])
  expect(after(new Map([['1', '']]))).toEqual(['1'])
  expect(after([5, '6'])).toEqual(['5', '6'])
  expect(after('')).toEqual([])
  // A removal may be told again; whoever was never on the list is a guest.
  expect(after('-5')).toEqual([])
  expect(after('-1001')).toEqual(['-1001'])
  expect(after('+17')).toEqual(['-1001', '17'])
  expect(after('-1001 17 -1002')).toEqual(['-1001', '17', '-1002'])
  expect(after('+-1003 -17')).toEqual(['-1001', '-1002', '-1003'])
  // The first minus removes, the second belongs to the guest's id -1001.
  expect(after('--1001')).toEqual(['-1002', '-1003'])
  expect(after('- -1002')).toEqual(['-1002'])
})

test.each([
  ['C', { state: 'C' }],
  ['D$USD-12.5', { state: 'D', currency: 'USD', balance: -12.5 }],
  ['$€3', { state: '', currency: '€', balance: 3 }],
  ['CD$USD', { state: 'CD', currency: 'USD' }],
])('the place in a club: %s', (text, place) => {
  expect(readClubState(text)).toEqual(place)
})

test.each([
  ['150', { value: 150 }],
  ['12.5', { value: 12.5 }],
  [null, { value: 0 }],
  ['', { value: 0 }],
  [
    { value: 20, fiction: true },
    { value: 20, fiction: true },
  ],
])('the balance %j', (given, crells) => {
  expect(readCrells(given)).toEqual(crells)
})

test('things that are gone', () => {
  // Ids match across number and text, so 2 and '2' are the same thing and 1 is gone.
  expect(goneLoots([{ id: 1 }, { id: 2 }], [{ id: '2' }])).toEqual([1])
  expect(goneLoots(undefined, [{ id: 2 }])).toEqual([])
})

describe('small texts', () => {
  test('running games in both forms', () => {
    const games = new Map([
      ['31:cards', ''],
      ['32', 'board'],
    ])
    expect(readGames(games)).toEqual([
      { id: '31', type: 'cards' },
      { id: '32', type: 'board' },
    ])
  })

  test('buttons without a caption say OK', () => {
    expect(readActions('showsettings#Settings;hideparent')).toEqual([
      { action: 'showsettings', caption: 'Settings' },
      { action: 'hideparent', caption: 'OK' },
    ])
  })

  test('what can be paid with', () => {
    // Here b is the first id that the list holds; undefined means that none matches, false that
    // there is no list yet.
    expect([findPayable('a;b', ';b;c;'), findPayable('a', ';b;'), findPayable('a', undefined)]).toEqual([
      'b',
      undefined,
      false,
    ])
  })
})
