/*
 * Calls `serveWishes` on small pages and checks what it does with markup, the address hash and the
 * hash kept for the tab. Document and hash outlive a test, so both are reset after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { installCoreParams } from '../base/params'
import { fillSlot } from '../base/slots'
import { tabStored } from '../base/storage'
import { serveWishes } from './page-requests'

afterEach(() => {
  document.body.replaceChildren()
  location.hash = ''
})

test('the markup of the page has its requests sent and its JSON tidied', () => {
  const api = vi.fn(async () => undefined)
  fillSlot('API', api)
  document.body.innerHTML = '<i data-onloadapi="/news"></i><textarea data-type="JSON">{"a":1}</textarea>'
  serveWishes()
  expect(api.mock.calls).toEqual([['/news', {}, document.querySelector('i')]])
  expect(document.querySelector('textarea')!.value).toBe('{\n     "a": 1\n}')
})

test('the hash starts a module that the edition knows, and a window left open comes back after a reload', async () => {
  const onStart = vi.fn()
  installCoreParams({ id: 'ludr', knownModules: { simulation: async () => ({ onStart }) } })
  // Only the first starts a module: "constructor" is merely inherited by the table, the third has
  // no slash before the name, and "other" is not listed.
  for (const hash of ['deal/simulation?deal=5&n=a%20b', 'x/constructor?a=1', 'simulation?deal=6', 'x/other?a=1']) {
    location.hash = hash
    serveWishes()
  }
  document.body.innerHTML = '<dialog class="bigwindow" data-modalhash="x/simulation?deal=7" open></dialog>'
  // The earlier `serveWishes` calls registered the listener that stores the open window's hash.
  dispatchEvent(new Event('pagehide'))
  expect(tabStored.get('session_hash')).toBe('x/simulation?deal=7')
  // The kept hash goes before the address, which still says "x/other?a=1", and is removed once
  // read.
  serveWishes()
  // `onStart` runs only after a 500 ms pause, so the calls are polled for.
  await expect.poll(() => onStart.mock.calls).toEqual([[{ deal: '5', n: 'a b' }], [{ deal: '7' }]])
  expect(tabStored.get('session_hash')).toBeUndefined()
})
