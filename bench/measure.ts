import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** Milliseconds that a run takes. */
export function time(run: () => unknown): number {
  const start = performance.now()
  run()
  return performance.now() - start
}

export function summary(times: readonly number[]): string {
  const average = times.reduce((sum, ms) => sum + ms) / times.length
  return `${average.toFixed(2)} ms on average, ${Math.max(...times).toFixed(1)} ms at worst (${times.length} runs)`
}

/** What the program holds, in megabytes, once its garbage is gone. */
export function memory(): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  const { heapUsed, arrayBuffers } = process.memoryUsage()
  return (heapUsed + arrayBuffers) / 2 ** 20
}
