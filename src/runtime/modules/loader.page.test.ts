/*
 * Drives `importTry` with a hand-moved clock and a fake page, so that retries, lost builds and
 * reloads can be followed without a network or a real reload.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { tabStored } from '../../base/storage'
import { importTry, type LoaderPage } from './loader'

const ADDRESS = 'https://s.example/halvex/js/cards.js'
const fails = () => Promise.reject(new TypeError(`Failed to fetch dynamically imported module: ${ADDRESS}`))

const pageWith = (importAddress: LoaderPage['importAddress'], lost?: 'reloading' | 'replaced') => ({
  clock: new ManualClock(),
  importAddress: vi.fn(importAddress),
  isReplaced: async () => lost !== undefined,
  lost: async () => lost,
  reload: vi.fn(),
})
// A reload time left by another test would count as recent and suppress the reload expected below.
beforeEach(() => tabStored.remove('importReloadAt'))

test('a lost file is asked for again past the caches, and everybody gets the same module', async () => {
  const module = { cards: true }
  // The importer fails at once, `r=2` after 1 s and `r=3` after 2 s more, hence the 3000 below.
  const page = pageWith(async address => (address.endsWith('r=3') ? module : fails()))
  const importer = vi.fn(fails)
  const both = Promise.all([1, 2].map(() => importTry(importer, 'cards', 3, 1000, page)))
  await page.clock.advance(3000)
  expect(await both).toEqual([module, module])
  // Loads are remembered by importer function, so the same function gets the finished promise and
  // starts no new request.
  expect(await importTry(importer, 'cards', 3, 1000, page)).toBe(module)
  expect(importer).toHaveBeenCalledOnce()
  expect(page.importAddress.mock.calls).toEqual([[`${ADDRESS}?r=2`], [`${ADDRESS}?r=3`]])
})

test('who asks for a module that went with its build waits for the new page; else hears of the trouble', async () => {
  const settled = vi.fn()
  // "reloading" leaves the promise pending for good, so neither handler may run.
  importTry(() => fails(), 'cards', 3, 1000, pageWith(fails, 'reloading')).then(settled, settled)
  await expect(importTry(() => fails(), 'cards', 1, 0, pageWith(fails))).rejects.toThrow('Import failed cards')
  expect(settled).not.toHaveBeenCalled()
  const bar = document.querySelector<HTMLElement>('.problem-bar')!
  expect(bar.hidden).toBe(false)
  bar.querySelector<HTMLElement>('[name=close]')!.click()
  expect(bar.hidden).toBe(true)
})

test('a module of a shared file comes with a new page, or else out of the file', async () => {
  const page = pageWith(async () => ({ n: 'manager' }))
  // Each call makes a new function, so the second load is not answered from the first. Its source
  // text must keep the form `.then(file => file.n)`, from which the loader reads the member name.
  const importer = () => () => (fails() as Promise<{ n: string }>).then(file => file.n)
  void importTry(importer(), 'manager', 2, 1000, page)
  await page.clock.advance(1000)
  // The first load asked for a reload and stays pending. This one comes back a second later,
  // within the 120 s pause, so it takes `n` out of the file instead.
  const again = importTry(importer(), 'manager', 2, 1000, page)
  await page.clock.advance(1000)
  expect([await again, page.reload.mock.calls.length]).toEqual(['manager', 1])
})
