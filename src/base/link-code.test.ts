/*
 * Checks which texts `checkUniq` gives back and which it answers with undefined.
 */
import { expect, test } from 'vitest'
import { checkUniq } from './link-code'

// Nine "A" sum to 9 * 65 = 585, and 585 % 62 = 27 is the place of "b".
test.each([
  ['gbAAAAAAAAA', true],
  ['gcAAAAAAAAA', false],
  ['gbAAAAAAAA', false],
  ['gbAAAA-AAAA', false],
])('%s is a link code: %s', (text, isCode) => {
  expect(checkUniq(text)).toBe(isCode ? text : undefined)
})
