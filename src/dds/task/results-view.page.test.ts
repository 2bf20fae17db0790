/*
 * Checks what the results view says when a simulation ends without a single board: that no deal
 * was found, that the runner failed, or, after a stop by the user, just the plain count of boards
 * and seconds.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { localizePlain } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import type { SolverWorker } from '../front'
import { ResultsView } from './results-view'
import { Task } from './task'

test.each([
  ['finds nothing in its time', '{Sim_nodeals}'],
  ['cannot start its runner', '{Sim_failed}'],
  ['is stopped', '{sim_boardsin,0,0}'],
])('a simulation without a board that %s says so', async (end, text) => {
  const [clock, signal, holder] = [new ManualClock(), new AbortController(), construct('div')]
  const worker = { postMessage() {}, terminate() {} } as unknown as SolverWorker
  const front = { createWorker: () => worker, tasks: new Map() }
  const task = new Task(
    { distribution: { runners: 1 }, limits: { boards: 100, seconds: 5 }, signal },
    { front, clock, cores: 8, logging: false, log() {}, report() {} },
  )
  new ResultsView(task, { holder })
  if (end === 'cannot start its runner') task.take(undefined, worker)
  if (end === 'is stopped') signal.abort()
  // The limit of 5 seconds must be exceeded, not just reached, so the check at 6 seconds is the
  // one that ends the first case.
  await clock.advance(6000)
  expect(holder.textContent).toContain(localizePlain(text))
})
