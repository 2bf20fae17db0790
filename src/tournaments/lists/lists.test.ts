/*
 * Pins down two pure functions without any gate or DOM work: which units a set of topic records
 * yields under a phase and filter, and how tiles are sorted and captioned.
 */
import { expect, test } from 'vitest'
import { tileFace } from './tile-face'
import { unitsOf } from './units'

const map = (items: Record<string, string>) => new Map(Object.entries(items))

test.each([
  ['reg', undefined, ['pending 1 1', 'entry 2 0', 'player 17 ', 'team 6 ', 'team 5 ']],
  ['reg', 'search', ['pending 1 1']],
  ['wait', 'ready', ['entry 2 0', 'player 17 ', 'team 6 ', 'team 5 ']],
  ['play', 'ready', ['entry 2 0']],
])('who is listed in the phase %s under the filter %s', (phase, filter, expected) => {
  // Holds cases that must not be listed beside those that must: entry 3 is empty, "a1b2" is no
  // listed player, participant 7 is out and 8 has no data. The placing "6 5" puts team 6 before
  // team 5.
  const records = {
    phase,
    entries: map({ 1: '5:6', 2: '7:8', 3: '' }),
    pending: map({ 1: '5' }),
    p: map({ 17: '', a1b2: '' }),
    participant_5: { uins: '1', team_id: 12 },
    participant_6: { uins: '2', team_id: 12 },
    participant_7: { uins: '3,4', state: 'out' },
    participant_8: {},
    placing: '6 5',
  }
  // With ?? a count of 0 stays visible ("entry 2 0"), while a missing one leaves a trailing blank
  // ("player 17 ").
  expect(unitsOf(records, filter).map(({ kind, id, free }) => `${kind} ${id} ${free ?? ''}`)).toEqual(expected)
})

test('tiles sort by phase and then by start, and know it from the brief already', () => {
  const briefs = ['p=pause,w=1', 'p=finished,w=1', 'p=announced,w=2', 'p=wait,w=1', 'p=reg,w=1900000000']
  const sorted = briefs.toSorted((a, b) => tileFace({}, a).sortKey - tileFace({}, b).sortKey)
  // The briefs are written in reverse of the expected order. Registration comes first despite its
  // far later start, so phase outweighs time.
  expect(sorted).toEqual(briefs.toReversed())
  expect(tileFace({ phase: { id: 'playing' }, round: '3' }, 'p=reg').sub).toBe('{Roundno,3}')
  expect([tileFace({ phase: 'play' }, '').sub, tileFace({ phase: 'pause' }, '').sub]).toEqual(['{Running}', ''])
})
