import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { gzipSync } from 'node:zlib'
import { sum } from '../src/base/numbers'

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

export const average = (values: readonly number[]): number => sum(values) / values.length
export const median = (values: readonly number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN
/** Of nothing there is no worst, and no aim is met by it. */
export const worst = (values: readonly number[]): number => values.toSorted((a, b) => b - a)[0] ?? NaN

/** Kilobytes of files that are each sent compressed. */
export const compressed = (files: readonly (string | Buffer)[]): number =>
  sum(files.map(file => gzipSync(file, { level: 9 }).length)) / 1024

/** What the program holds, in megabytes, once its garbage is gone. */
export function memory(): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  const { heapUsed, arrayBuffers } = process.memoryUsage()
  return (heapUsed + arrayBuffers) / 2 ** 20
}
