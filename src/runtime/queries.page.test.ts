/*
 * Checks the two forms of a findUp spec against nested markup with two titles, and that
 * invisibleBody makes its element once.
 */
import { expect, test } from 'vitest'
import { findUp, invisibleBody } from './queries'

test('findUp looks inside the element, or inside an ancestor named before "^"', () => {
  document.body.innerHTML = '<div class="card"><b class="title">1</b><p><i><b class="title">2</b></i></p></div>'
  const paragraph = document.querySelector('p')!
  expect(findUp(paragraph, '.title')?.textContent).toBe('2')
  expect(findUp(paragraph, '.card^.title')?.textContent).toBe('1')
  // Without a matching ancestor the result is null, not a search elsewhere.
  expect(findUp(paragraph, '.table^.title')).toBeNull()
})

test('there is one place to park elements', () => {
  expect(invisibleBody()).toBe(invisibleBody())
  expect(invisibleBody().isConnected).toBe(true)
})
