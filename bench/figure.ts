/*
 * Gives the sections one shape for their results and one way to print them. `below`, `atMost` and
 * `atLeast` judge the value at once and store the verdict in the figure, while `noted` stores
 * none. `lineOf` then only prints what was decided.
 */
import type { House } from '../e2e/harness'

/** One thing measured. A figure without an aim only informs. */
export interface Figure {
  what: string
  value: number
  unit: string
  aim?: { text: string; isMet: boolean }
}

/** Measures one field. The house that it opens is closed for it. */
export type Section = (open: () => Promise<House>) => AsyncIterable<Figure> | Iterable<Figure>

/**
 * The raw value is judged, not the printed one: 7.999 against `below(8)` prints as 8 and is still
 * ok.
 */
const aiming =
  (words: string, meets: (value: number, limit: number) => boolean) =>
  (limit: number, what: string, value: number, unit = ''): Figure => ({
    what,
    value,
    unit,
    aim: { text: `${words} ${digits(limit)}`, isMet: meets(value, limit) },
  })

export const below = aiming('below', (value, limit) => value < limit)
export const atMost = aiming('at most', (value, limit) => value <= limit)
export const atLeast = aiming('at least', (value, limit) => value >= limit)
export const noted = (what: string, value: number, unit = ''): Figure => ({ what, value, unit })

export function lineOf({ what, value, unit, aim }: Figure): string {
  const verdict = aim ? `${aim.text.padEnd(14)} ${aim.isMet ? 'ok' : 'MISSED'}` : ''
  return `${what.padEnd(72)} ${digits(value).padStart(7)} ${unit.padEnd(7)} ${verdict}`.trimEnd()
}

/**
 * Three significant digits below 100, whole numbers from there on: 0.04567 gives 0.0457 and 1234.6
 * gives 1235.
 */
const digits = (value: number): string =>
  String(Math.abs(value) < 100 ? Number(value.toPrecision(3)) : Math.round(value))
