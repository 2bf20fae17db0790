/*
 * Checks through preloadSound that a failed sound leaves the cache.
 */
import { expect, test, vi } from 'vitest'
import { preloadSound } from './sounds'

test('a sound that could not be fetched is asked for again when it is next wanted', async () => {
  const made = vi.spyOn(document, 'createElement')
  const filesAfterAsking = () => {
    preloadSound('no-such-sound')
    return made.mock.calls.length
  }
  // The ogg and mp3 sources make 2; the second asking finds the cached sound.
  expect([filesAfterAsking(), filesAfterAsking()]).toEqual([2, 2])
  await expect.poll(filesAfterAsking).toBe(4)
})
