import { systemClock } from '../base/clock'
import { env } from '../base/env'
import { slot } from '../base/slots'
import { stored } from '../base/storage'
import { versions } from '../runtime/version-check'
import { pickEngine, SolverFront } from './front'
import { type ResultsOptions, ResultsView } from './task/results-view'
import { type Outcome, Task, type TaskOptions } from './task/task'

const script = import.meta.env.DEV ? 'worker.ts' : 'dds_worker.js'
const LIMITS = { boards: 10_000, seconds: 60 }

const log = (text: string) => console.warn(text)
const report = (text: string) => slot('bugReport')?.(text)

function startWorker(): Worker {
  const address = new URL(script, import.meta.url)
  const worker = new Worker(address, { type: 'module', name: 'dds_worker' })
  // An error of its own has a message; without one, the file did not come.
  worker.addEventListener('error', event => event.message || void versions.lost(address.href))
  return worker
}

// One worker serves all single questions of the page. It is part of this build and comes from the page's own origin.
const front = new SolverFront({
  pickEngine: () => pickEngine(env.GETparams.get('ddsengine'), stored),
  startWorker,
  log,
  report,
})

export const request = front.request.bind(front)
export const generate = front.generate.bind(front)

/** Runs a simulation on workers of its own and draws its results into the holder; resolves when it has ended. */
export function simulate({
  distribution,
  signal,
  ...view
}: Omit<TaskOptions, 'limits'> & ResultsOptions): Promise<Outcome> {
  const task = new Task(
    { distribution: structuredClone(distribution), signal, limits: LIMITS },
    { front, clock: systemClock, cores: navigator.hardwareConcurrency || 1, logging: env.LOCALTEST, log, report },
  )
  new ResultsView(task, view)
  return task.outcome
}
