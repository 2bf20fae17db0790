/*
 * Checks the keyboard arithmetic on plain numbers, without a page: what is covered, and whether a
 * keyboard counts as shown.
 */
import { expect, test } from 'vitest'
import { overlayOf, viewOf } from './view'

const phone = { innerHeight: 800, baseHeight: 800 }
const seen = (height: number, offsetTop = 0, scale = 1) => ({ ...phone, viewport: { height, offsetTop, scale } })

// With the page moved by 60, 800 - 500 - 60 = 240 is covered. The bar takes 800 - 720 = 80, which
// is not above the limit.
test.each([
  ['a keyboard', seen(500), 300, true],
  ['a keyboard, the page moved under it', seen(500, 60), 240, true],
  ['a suggestion bar', seen(720), 0, false],
  ['a zoomed page', seen(400, 0, 2), 0, false],
  ['a browser without the measure', phone, 0, false],
])('%s covers %s', (_, facts, overlay, isShown) => {
  expect([overlayOf(facts), viewOf(facts).isShown]).toEqual([overlay, isShown])
})

test('a window that the platform made smaller needs no help', () => {
  expect(viewOf({ innerHeight: 500, baseHeight: 800, appKeyboard: 0 })).toEqual({
    top: 0,
    bottom: 500,
    isShown: false,
    hasShrunk: true,
  })
})
