/*
 * Checks how ranges, links and records turn into flat conditions and back, and which values are
 * dropped on the way.
 */
import { expect, test } from 'vitest'
import { collectMine, getMinMax, makeHash, rangeText, readParams, vulnerabilitiesFor } from './record'

const HAND = 'akq2.jt9.876.543'

test.each([
  ['3', '3', '=3', '3'],
  ['12', '', '12+', '12-'],
  ['0', '10', '0-10', '0-10'],
  ['0', '0', '0-0', '0-0'],
  ['2', '4', '2-4', '2-4'],
])('the boxes %s and %s give %s and %s, and come back', (min, max, strict, loose) => {
  expect([rangeText(min, max, true), rangeText(min, max, false)]).toEqual([strict, loose])
  // A range without a sign fills both boxes, while "12+" and "12-" leave the upper one empty.
  for (const range of [strict, loose]) expect(getMinMax(range)).toEqual([min, max])
})

test('a record, a stored field and a link are read alike', () => {
  const flat = { s: HAND, 'n.hcp': '12-', contract: '4sNX' }
  // Upper case is folded, "hcp.min" joins into a loose range, and the object in `payload` is
  // dropped.
  expect(readParams({ s: { PBN: HAND.toUpperCase() }, n: { 'hcp.min': 12 }, contract: '4sNX', payload: {} })).toEqual(
    flat,
  )
  expect(readParams(flat)).toEqual(flat)
  expect(readParams(makeHash(flat))).toEqual(flat)
})

test('of a link only hands and contracts pass', () => {
  // 8 is no level, three X are too many, `<i>` is no code, and 4sNX repeats the 4sN before it.
  expect(readParams('s="><b>.k&contract=4sN,8sN,4sNX,<i>,3nEXXX')).toEqual({ s: '.k', contract: '4sN' })
})

test('the conditions name the known hand and the one slam strain, and drop what is empty or out of sight', () => {
  // The spade range falls away because its minimum exceeds its maximum.
  const values = { s: HAND, 'n.s.min': '5', 'n.s.max': '4', vul: '', controls: 'on', aces: '5-' }
  const base = { s: HAND, known: 2 }
  const slam = { ...base, controls: true, aces: '5-' }
  expect(collectMine(values, ['6sN', '7sS'], false)).toEqual({ ...slam, contract: '6sN,7sS', slamtrump: 's' })
  expect(collectMine(values, ['6sN', '6hS'], false)).toEqual({ ...slam, contract: '6sN,6hS' })
  // East's slam does not bring up the slam options, so both are left out.
  expect(collectMine(values, ['6sE'], false)).toEqual({ ...base, contract: '6sE' })
  expect([['4sN', '3nE'], ['3nE']].map(vulnerabilitiesFor)).toEqual([
    ['', 'ns', 'ew', 'all'],
    ['', 'ew'],
  ])
})
