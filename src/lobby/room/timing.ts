import { log } from '../../base/log'
import { stored } from '../../base/storage'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "0": slow steps are not logged. */
    PERFLOG: string
  }
}
declare global {
  interface Window {
    PERFLOG?: boolean
  }
}

/** One frame. */
const SLOW = 16

/** Runs a step, and logs it when it took a frame or more. */
export function timed<T>(step: string, run: () => T): T {
  if (window.PERFLOG === false || stored.get('PERFLOG') === '0') return run()
  const start = performance.now()
  try {
    return run()
  } finally {
    const took = performance.now() - start
    if (took >= SLOW) log(`perf ${step}: ${took.toFixed(1)}ms`, took >= 4 * SLOW ? 'warn' : undefined)
  }
}
