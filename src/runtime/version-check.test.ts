import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '../base/clock'
import { env } from '../base/env'
import { fillSlot } from '../base/slots'
import { memoryStorage, Storage, type TabKeys } from '../base/storage'
import { checkMyVersion, type VersionPage } from './version-check'

const MINUTE = 60_000
let tables = 0
beforeEach(() => {
  env.HALVEXVERSION = '2026-12-01.1200'
  env.HALVEXNEEDUPDATE = undefined
  tables = 0
  fillSlot('countPlayTables', () => tables)
})

function pageWith(deployed: string | undefined, idle: number, tab = memoryStorage<TabKeys>()) {
  const clock = new ManualClock()
  const reload = vi.fn()
  const since = clock.now() - idle
  return { clock, tab, reload, readDeployed: async () => deployed, lastActivity: () => since } satisfies VersionPage
}

test.each([
  ['the same build', '2026-12-01.1200', 6, 0, 0, undefined],
  ['an error page', '<html>Not found</html>', 6, 0, 0, undefined],
  ['no answer', undefined, 6, 0, 0, undefined],
  ['a newer build and nobody there', '2026-12-03.0900', 6, 0, 1, 2],
  ['a newer build and somebody there', '2026-12-03.0900', 1, 0, 0, 2],
  ['a newer build during a game', '2026-12-03.0900', 6, 1, 0, 2],
  ['a much newer build, whatever goes on', '2026-12-20.0900', 1, 1, 1, 19],
  ['an older build', '2026-11-20.0900', 1, 0, 0, '2026-11-20.0900'],
])('%s', async (_, deployed, idleMinutes, playing, reloads, needUpdate) => {
  tables = playing
  const page = pageWith(deployed, idleMinutes * MINUTE)
  await checkMyVersion(page)
  await checkMyVersion(page)
  expect(page.reload).toHaveBeenCalledTimes(reloads)
  expect(env.HALVEXNEEDUPDATE).toBe(needUpdate)
})

test('a tab that keeps nothing is left alone: it would reload for ever', async () => {
  const page = pageWith('2026-12-20.0900', 6 * MINUTE, new Storage(() => undefined))
  await checkMyVersion(page)
  expect(page.reload).not.toHaveBeenCalled()
})
