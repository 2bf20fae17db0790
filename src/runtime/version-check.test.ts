/*
 * Checks when a page reloads itself for another build, with a clock moved by hand and a tab
 * storage in memory. What varies is the deployed build, how long the user has been idle, and what
 * the tab remembers of its last reload. The tests go through check and lost of VersionCheck,
 * except the last, which calls isGone itself over a stubbed fetch.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ManualClock } from '../base/clock'
import { env } from '../base/env'
import { memoryStorage, Storage, type TabKeys } from '../base/storage'
import { keepPage } from './page-needed'
import { isGone, VersionCheck, type VersionPage } from './version-check'

const MINUTE = 60_000
const DAY = 1440 * MINUTE
const RUNNING = '2026-12-01.1200'
const NEWER = '2026-12-03.0900'
beforeEach(() => {
  // env is shared, and a check writes HALVEXNEEDUPDATE into it: without the reset, a row that
  // expects undefined could find the days of an earlier one.
  env.HALVEXVERSION = RUNNING
  env.HALVEXNEEDUPDATE = undefined
})

/**
 * `idle` counts minutes and moves along with the clock, however far a test advances it. The limit
 * is 5 minutes, so 6 means nobody is there and 1 that somebody is.
 */
function pageWith(deployed: string | undefined, { idle = 0, tab = memoryStorage<TabKeys>() } = {}) {
  const clock = new ManualClock()
  const page = {
    clock,
    tab,
    deployed,
    reload: vi.fn(),
    readDeployed: async () => page.deployed,
    isGone: async (): Promise<boolean | undefined> => true,
    lastActivity: () => clock.now() - idle * MINUTE,
  }
  return page satisfies VersionPage
}
/**
 * Keeps the page needed until the test ends, so that take refuses to reload it.
 */
const play = () => onTestFinished(keepPage(() => true) as () => void)

test.each([
  ['the same build', RUNNING, 6, 0, undefined],
  ['no answer', undefined, 6, 0, undefined],
  ['a newer build and nobody there', NEWER, 6, 1, 2],
  ['a newer build and somebody there', NEWER, 1, 0, 2],
  ['a much newer build that has just come', '2026-12-20.0900', 1, 0, 19],
  ['an older build', '2026-11-20.0900', 1, 0, '2026-11-20.0900'],
])('%s', async (_, deployed, idle, reloads, needUpdate) => {
  // Only the date before the dot counts: 3 December less 1 December gives 2, while an older build
  // gives its name. A build 19 days newer still waits, since the 15 days run from the first check
  // that saw it.
  const page = pageWith(deployed, { idle })
  const versions = new VersionCheck(page)
  await versions.check()
  await versions.check()
  expect(page.reload).toHaveBeenCalledTimes(reloads)
  expect(env.HALVEXNEEDUPDATE).toBe(needUpdate)
})

test('a page takes each version once, also the second one, and after two weeks without waiting for an idle user', async () => {
  const tab = memoryStorage<TabKeys>()
  const reloads = async (deployed: string, idle: number, after = 0) => {
    // Each call stands for a page loaded anew in the same tab: the VersionCheck starts empty, and
    // only `tab` knows the version last reloaded for.
    const page = pageWith(deployed, { idle, tab })
    const versions = new VersionCheck(page)
    await versions.check()
    await page.clock.advance(after)
    await versions.check()
    return page.reload.mock.calls.length
  }
  expect([await reloads(NEWER, 6), await reloads(NEWER, 6), await reloads('2026-12-04.0900', 6)]).toEqual([1, 0, 1])
  // 14 days stay below the limit of 15, and 16 pass it. The first call stores no version, which
  // leaves the second free to reload.
  expect([await reloads('2026-12-05.0900', 1, 14 * DAY), await reloads('2026-12-05.0900', 1, 16 * DAY)]).toEqual([0, 1])
})

test('nothing reloads a page that would lose something, nor a tab that cannot remember it', async () => {
  const forgetful = pageWith(NEWER, { idle: 6, tab: new Storage(() => undefined) })
  await new VersionCheck(forgetful).check()
  // Comes after the forgetful page's check, so that page stayed for want of storage alone.
  play()
  const page = pageWith(NEWER, { idle: 6 })
  const versions = new VersionCheck(page)
  await versions.check()
  await page.clock.advance(16 * DAY)
  await versions.check()
  expect(await versions.lost('bidbox.js')).toBe('replaced')
  expect([forgetful.reload.mock.calls, page.reload.mock.calls]).toEqual([[], []])
})

test.each([
  ['went with its build', true, NEWER, 'reloading'],
  ['is refused since a newer build is there', undefined, NEWER, 'reloading'],
  ['is missing in the build that is deployed, which is tried once', true, RUNNING, 'reloading'],
  ['is there, and only the network failed', false, NEWER, undefined],
  ['cannot be asked for without a network', undefined, undefined, undefined],
])('a lost file that %s', async (_, isGone, deployed, outcome) => {
  const page = { ...pageWith(deployed), isGone: async () => isGone }
  const next = { ...page, readDeployed: async () => deployed }
  expect(await new VersionCheck(next).lost('bidbox.js')).toBe(outcome)
  // The second check shares the tab and finds the version already tried: with a newer build the
  // user is asked, with the running one nothing more happens.
  expect(await new VersionCheck(next).lost('bidbox.js')).toBe(outcome && deployed === NEWER ? 'replaced' : undefined)
})

test.each([
  ['that is missing is gone', 404, 'text/plain', NEWER, true],
  ['answered with the start page is gone', 200, 'text/html', NEWER, true],
  ['answered as everything is, with a page of the network, is not', 200, 'text/html', '<html>Wi-Fi</html>', false],
  ['that is there is not', 200, 'text/javascript', NEWER, false],
])('a file %s', async (_, status, type, deployed, expected) => {
  onTestFinished(() => void vi.unstubAllGlobals())
  // The request for the deployed build gets the row's text, others its status and type. An HTML
  // answer means gone only when that text can name a build; the Wi-Fi page, with its angle
  // brackets, cannot.
  vi.stubGlobal('fetch', async (address: string) =>
    address.includes('stablefoldername')
      ? new Response(deployed)
      : new Response(null, { status, headers: { 'content-type': type } }),
  )
  expect(await isGone('https://s.site.example/bidbox.js')).toBe(expected)
})
