import { env } from '../base/env'
import { slot } from '../base/slots'
import { stored } from '../base/storage'
import { pickEngine, SolverFront } from './front'

const script = import.meta.env.DEV ? 'worker.ts' : 'dds_worker.js'

// One worker serves all single questions of the page. It is part of this build and comes from the page's own origin.
const front = new SolverFront({
  pickEngine: () => pickEngine(env.GETparams.get('ddsengine'), stored),
  startWorker: () => new Worker(new URL(script, import.meta.url), { type: 'module', name: 'dds_worker' }),
  log: text => console.warn(text),
  report: text => slot('bugReport')?.(text),
})

export const request = front.request.bind(front)
export const generate = front.generate.bind(front)
