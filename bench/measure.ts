import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** Milliseconds that a run takes. */
export function time(run: () => unknown): number {
  const start = performance.now()
  run()
  return performance.now() - start
}

/** The best times of several tasks that take turns: what else the machine does only ever adds time. */
export function fastest(...runs: (() => unknown)[]): number[] {
  const rounds = Array.from({ length: 20 }, () => runs.map(time))
  return runs.map((_, index) => Math.min(...rounds.map(times => times[index]!)))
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
