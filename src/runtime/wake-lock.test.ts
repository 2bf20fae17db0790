/*
 * Runs the wake lock against a fake `navigator.wakeLock`, whose set keeps each lock from its grant
 * to its release.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { wakeLock } from './wake-lock'

afterEach(() => vi.unstubAllGlobals())

test('the screen is held once, and let go also when the player leaves before it is', async () => {
  const held = new Set<object>()
  const request = async () => {
    const lock = { addEventListener() {}, release: async () => void held.delete(lock) }
    held.add(lock)
    return lock
  }
  vi.stubGlobal('navigator', { wakeLock: { request } })
  await Promise.all([wakeLock.request(), wakeLock.request()])
  expect(held.size).toBe(1)
  await wakeLock.release()
  expect(held.size).toBe(0)
  // The release comes while the grant is pending and finds nothing to free, so `request` must let
  // go itself.
  const late = wakeLock.request()
  await wakeLock.release()
  await late
  expect(held.size).toBe(0)
})
