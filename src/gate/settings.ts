import { DAY_MS } from '../base/time'
import type { TokenSource } from './types'

/** How the gate behaves; `connect` may change each of these. Times in ms. */
export interface GateSettings {
  subprotocol: string
  /** A dial that has not opened by then is given up. */
  dialTimeoutMs: number
  /** The same for each address of a race and of a speed test. */
  raceWindowMs: number
  /** How long a measured speed spares the race. */
  speedTtlMs: number
  /** How often the other addresses are measured; 0 for never. */
  retestIntervalMs: number
  keepAliveMs: number
  /** After a restart of the gate: how long missing topics are asked for again, and how long dials hurry. */
  restartGraceMs: number
  restartRetryMs: number
  /** Whether a topic that ended is asked for again while somebody holds it, and the longest pause between. */
  endedRetry: boolean
  endedRetryMaxMs: number
  /** The device's id, sent with every sign-in. */
  uuid: string | undefined
  token: TokenSource | undefined
  /** Takes the gate's log: its notes and what it sends line by line, the lines of a "received" message together. */
  logging: ((text: string, kind?: 'received') => void) | undefined
}

export const defaultSettings = (): GateSettings => ({
  subprotocol: 'simpleplay',
  dialTimeoutMs: 8_000,
  raceWindowMs: 5_000,
  speedTtlMs: DAY_MS,
  retestIntervalMs: 20 * 60_000,
  keepAliveMs: 30_000,
  restartGraceMs: 15_000,
  restartRetryMs: 30_000,
  endedRetry: true,
  endedRetryMaxMs: 30_000,
  uuid: undefined,
  token: undefined,
  logging: undefined,
})
