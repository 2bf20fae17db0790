/*
 * Checks how a list record's value becomes additions and removals against the ids already shown,
 * for maps, edit texts and values that are neither.
 */
import { expect, test } from 'vitest'
import { readListValue } from './list-value'

const known = ['3', '4', '5']
const item = (id: string, value = '') => ({ id, value })

test.each([
  ['', [], ['3', '4', '5']],
  [null, [], ['3', '4', '5']],
  ['- 5=b1  7=b2', [item('5', 'b1'), item('7', 'b2')], ['3', '4']],
  ['3=b -4 +8=x=y', [item('3', 'b'), item('8', 'x=y')], ['4']],
  ['6 -6=x', [], []],
  ['6 - 7', [item('7')], ['3', '4', '5']],
  ['-3 3=new', [item('3', 'new')], []],
  [new Map([['4', '']]), [item('4')], ['3', '5']],
  [new Map(), [], ['3', '4', '5']],
])('%j', (value, put, gone) => {
  expect(readListValue(value, known)).toEqual({ put, gone })
})

test('a list that tells places splits them off at the last "#"', () => {
  // For id 1 only the last "#" splits, giving "g#77" and order 3; "#x" is no number, so id 4 keeps
  // its whole text.
  const value = new Map([
    ['1', 'g#77#3'],
    ['2', 'g78'],
    ['4', 'g#x'],
  ])
  expect(readListValue(value, [], true)?.put).toEqual([
    { ...item('1', 'g#77'), order: 3 },
    item('2', 'g78'),
    item('4', 'g#x'),
  ])
})

test('what is no list changes nothing', () => {
  expect(readListValue({ 5: 'b' }, known)).toBeUndefined()
  expect(readListValue([5], known)).toBeUndefined()
})
