/*
 * Checks the edges, the tolerance and the precedence of the target search on two boxes with a 20
 * px gap.
 */
import { expect, it } from 'vitest'
import { finddroptarget } from './targets'

const TARGETS = [
  { target: 'left', box: { left: 0, right: 100, top: 0, bottom: 100 } },
  { target: 'right', box: { left: 120, right: 220, top: 0, bottom: 100 } },
]

// At x = 115 the left box is 15 away and the right one 5.
it.each([
  ['the right edge is inside', 100, 50, 0, 'left'],
  ['the bottom edge is outside', 50, 100, 0, undefined],
  ['just within the tolerance', 260, 50, 40, 'right'],
  ['just beyond it', 261, 50, 40, undefined],
  ['inside wins over near', 121, 50, 40, 'right'],
  ['the nearer of two', 115, 50, 40, 'right'],
])('%s', (_name, x, y, tolerance, found) => {
  expect(finddroptarget(TARGETS, { x, y }, tolerance)).toBe(found)
})
