/*
 * Feeds topic records to a Roster through take(), as the bar does, and checks what follows from
 * them: reserve, captions, warnings, mode, scores and seats. rosterOf() gives each test a fresh
 * roster with the same four entries in `players`, unless the test passes its own.
 */
import { expect, test } from 'vitest'
import { captionOf, Roster, reserveCaption, warningOf } from './roster'

function rosterOf(records: Record<string, unknown>): Roster {
  const roster = new Roster()
  for (const [record, value] of Object.entries({ players: '101:f,102,103:$,+1', ...records }))
    roster.take(record, value)
  return roster
}

test('the reserve begins with those who can play, and loses who is no longer listed', () => {
  const roster = rosterOf({})
  // 102 has no problem, 103 has "$" and 101 has "f", so they rank 0, 1 and 2 whatever their order
  // in the list.
  expect([roster.reserve, roster.mayInvite]).toEqual([['102', '103', '101'], true])
  expect(reserveCaption(roster)).toBe('{Reserve}: 1. {Notready}: 2')
  roster.take('players', '102')
  // An empty value is ignored, so the list of the line before stays.
  roster.take('players', null)
  expect(roster.reserve).toEqual(['102'])
})

test('a free place is told, unless the user has a problem of their own', () => {
  // Three places with the middle one free: two of three are filled in round 3.
  const roster = rosterOf({ seating: '3:101,,103' })
  expect(captionOf(roster)).toBe('{Seating}. {Roundno,3}. {Players}: 2/3')
  expect(['102', '103'].map(me => warningOf(roster, me))).toEqual([
    '{Not_enough_players}: 1',
    '{You_are_not_participating}. {Needtopay}',
  ])
})

test('the mode follows the tables; pairs have no seating', () => {
  const roster = rosterOf({ tables: [{ id: 102, game: 'game_31' }], scorestr: '=+12#w,-3#l,!5' })
  expect([roster.mode, roster.canDrag('102'), roster.total]).toEqual(['score', false, { text: '+12', mark: 'good' }])
  expect(roster.scores).toEqual([
    { text: '-3', mark: 'bad' },
    { text: '5', mark: '' },
  ])
  roster.take('tables', [])
  expect(roster.mode).toBe('seating')
  roster.take('full', { pairgame: true })
  expect(roster.mode).toBeUndefined()
})

test('a drop swaps or sends to the reserve, and a refusal takes it back', () => {
  const roster = rosterOf({ seating: '1:101,103' })
  expect([roster.exchange(0, '102'), roster.reserve]).toEqual(['101', ['101']])
  // 102 already sits on place 0, so 103, who is driven from place 1, moves there.
  roster.exchange(1, '102')
  expect(roster.seats).toEqual(['103', '102'])
  roster.restore()
  expect(roster.seats).toEqual(['101', '103'])
})
