/*
 * Steps a manual clock through states of progress and notes which state held when the waiting task
 * ran.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../base/clock'
import { type Progress, Retelling } from './retelling'

test('a table waits for its player to be signed in again, and for nobody else', async () => {
  const heardAfter = async (states: readonly [Progress, seconds: number][]) => {
    const clock = new ManualClock()
    const heard: string[] = []
    let progress: Progress = 'nothing'
    const retelling = new Retelling({ clock, progress: () => progress, resume: hear => hear() })
    retelling.begin()
    retelling.hear(() => heard.push(progress))
    for (const [state, seconds] of states) {
      progress = state
      await clock.advance(seconds * 1000)
    }
    return heard
  }
  // 40 seconds use 800 of the 1200 ticks; "all" then cuts the rest to one.
  expect(
    await heardAfter([
      ['unsigned', 40],
      ['all', 1],
    ]),
  ).toEqual(['all'])
  // 200 ticks of 50 ms are 10 seconds, so the task runs before "all" comes.
  expect(
    await heardAfter([
      ['nothing', 11],
      ['all', 1],
    ]),
  ).toEqual(['nothing'])
  expect(await heardAfter([['unsigned', 70]])).toEqual(['unsigned'])
})
