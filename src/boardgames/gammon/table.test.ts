/*
 * Checks the board layout, the position text, the move tree of the service, the planning of clicks
 * and the replay of records against small literal cases. The engine is started for real before a
 * lazy tree is built on it, and the generators are drained into arrays, so that order counts as
 * well as content.
 */
import { expect, it, vi } from 'vitest'
import { courseOf } from './geometry'
import { GammonLogic } from './logic'
import { bringTo, getNodeId, plan } from './paths'
import { parsePos, START_POSITIONS, writePos } from './position'
import { readRecord } from './proto'
import { parseTree } from './server-tree'
import { placeOf } from './slots'
import { lazyTree } from './tree'

const WHITE = courseOf(true, 0)

// Cell 11 is slot 25 with white at the bottom, hence column 12 of the lower row; with black there
// it turns to slot 0.
it.each([
  [11, true, 0, { columnpos: 12, up: false, notation: 1 }],
  [11, true, 1, { columnpos: 0, up: true, notation: 24 }],
  [0, false, 0, { columnpos: 12, up: true, notation: 24 }],
  [27, true, 0, { columnpos: 13, up: true }],
  [27, false, 0, { columnpos: -1, up: true }],
] as const)('places cell %i (short %s, bottom %i)', (cell, isShort, bottom, place) => {
  expect(placeOf(cell, isShort, bottom)).toEqual(place)
})

it.each([START_POSITIONS.long!, '?C?c........................Bc'])('writes %s as it reads it', text => {
  expect(writePos(parsePos(text))).toBe(text)
})

it('reads the tree of the service, and reports a step that no die covers', () => {
  const fault = vi.fn()
  // The pairs are steps 0 to 3: 12-18, 12-17 with a hit, 17-23 and 18-23. Step 0 takes the 6 and
  // leaves "5".
  const root = parseTree('w65MSMrRXSX[0[3]1[2]]', '65', WHITE, fault)
  expect(root.moves?.map(({ dices, prevmove }) => [dices, prevmove?.kill])).toEqual([
    ['5', undefined],
    ['6', true],
  ])
  expect(getNodeId(bringTo(23, root, 2)!)).toBe('12-18-18-23')
  expect(fault).not.toHaveBeenCalled()
  // Step 0 needs six pips, more than either die. Step 1 has no bracket after it, so its die is not
  // looked up and the fault comes once.
  parseTree('w21MSSX[0[1]]', '21', WHITE, fault)
  expect(fault).toHaveBeenCalledOnce()
})

it.each([
  ['31', 7, 'click', [4, 6]],
  ['22', 8, 'click', [6, 6]],
  ['22', 8, 'max', [6, 6, 6, 6]],
] as const)('plans %s onto cell %i by %s', (dice, cell, mode, starts) => {
  const logic = new GammonLogic('short')
  logic.start(START_POSITIONS.short!, 0, dice)
  const root = lazyTree(logic, logic.left.join(''))
  expect(plan(root, cell, mode, WHITE, true)?.starts.sort()).toEqual(starts)
})

it.each([
  ['w31-8-5-6-5.64-24-18', 'bgmove', ['4 7', '6 7', '11 5']],
  ['w31-8-5-6-5', 'bgdices', ['w31', 'w3f1', 'w3f1f']],
  ['b66-24-18-24-18-13-7-13-7', 'bgdices', ['b66', 'b66h', 'b66f', 'b6h6f', 'b6f6f']],
  ['w52', 'bgdices', ['w5f2f']],
  ['w65.double-2.b43.double-4', 'cube', ['2:1:?', '2:0', '4:0:?', '4:1']],
  ['w65.double-0', 'state', ['finished']],
])('replays %s: %s', (record, name, values) => {
  const frames = [...readRecord(record, 'short')].flatMap(entry => ('frame' in entry ? entry.frame : []))
  // The opening frame carries a snapshot in place of a play; frames that lack the field are
  // filtered out below.
  const told = frames.map(({ play, snapshot }) => ((play ?? snapshot) as Record<string, string>)[name])
  expect(told.filter(Boolean)).toEqual(values)
})

it('writes a move of the record into the log when all its steps are there', () => {
  const entries = [...readRecord('w31-8-5-6-5.64-24-18', 'short')]
  expect(entries.map(entry => ('frame' in entry ? entry.frame.name : entry.column))).toEqual([
    '⚪31',
    '⚪31',
    '⚪31',
    0,
    '⚫64',
    '⚫64',
    1,
  ])
})

// Counted from "A", the code of this sign would make a stack of 9759.
it('takes a sign that is no letter for an empty cell, not for thousands of checkers', () => {
  expect(writePos(parsePos('C♠c'))).toBe('C.c'.padEnd(28, '.'))
})
