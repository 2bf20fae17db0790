/*
 * Checks in a real page what counts as visible content, and that a container hidden for being
 * empty returns once it gets some.
 */
import { expect, test } from 'vitest'
import { autoHideEmpty, hasVisibleContent } from './auto-hide'

/**
 * The observer asks for its frame after this has asked for the first one, so only the second is
 * sure to follow the check.
 */
const frame = () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))

test.each([
  ['<div></div>', false],
  ['<div> </div>', false],
  ['<div>text</div>', true],
  ['<div style="visibility:hidden">text</div>', false],
  ['<div style="display:none"><img></div>', false],
  ['<div><ozu-timer></ozu-timer></div>', true],
])('%s can be seen: %s', (inside, isSeen) => {
  document.body.innerHTML = inside
  expect(hasVisibleContent(document.body)).toBe(isSeen)
})

test('a container comes back as soon as there is something in it', async () => {
  document.body.innerHTML = '<p class="bar"></p>'
  const bar = document.querySelector('p')!
  autoHideEmpty(bar)
  expect(bar.classList.contains('autohidden')).toBe(true)
  bar.innerHTML = '<img>'
  await frame()
  expect(bar.classList.contains('autohidden')).toBe(false)
})
