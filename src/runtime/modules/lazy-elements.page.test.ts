/*
 * Lets a custom element's module fail until its first load has given up, then checks that the
 * later background tries define the element.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startLazyElements } from './lazy-elements'
import { defineModules, type ModuleTable } from './loader'

test('an element whose module was lost with the network is built when that is back', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let isLost = true
  const define = async () => {
    // The message names no address, so each try calls this function again.
    if (isLost) throw new TypeError('Failed to fetch')
    customElements.define('ozu-shy', class extends HTMLElement {})
  }
  defineModules({ 'custom/shy': define } as ModuleTable)
  const page = document.createElement('div')
  page.innerHTML = '<ozu-shy></ozu-shy>'
  startLazyElements(page)
  // Three tries pause 1 s and 2 s, so the first load is over by now.
  await vi.advanceTimersByTimeAsync(30_000)
  isLost = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect(customElements.get('ozu-shy')).toBeDefined()
})
