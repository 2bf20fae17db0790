import { Bus } from '../base/bus'
import { env } from '../base/env'
import { log } from '../base/log'
import { reportTroubles, watchSilence } from './diagnostics/bug-reports'
import { GameGate } from './game-gate'
import { livePage } from './page'
import { fillDynamic, session } from './session'
import type { Change } from './types'

declare module '../base/bus' {
  interface BusEvents {
    /** The device's clock turned out to differ from the service's by another time than was thought: it was put right. */
    clockset: undefined
  }
}

/** The one gate of the page. It connects with the first subscription or call. */
export const wsGate = new GameGate(livePage, { logging: log })

/** Resolves when the gate is online, or after `limitMs` in any case. */
export const gateReady = (limitMs?: number): Promise<void> => wsGate.ready(limitMs)

const ALIVE_EVERY = 10_000
const ALIVE_AFTER = 20_000

/** Called once at start: the session follows the user's records, and the gate's troubles become reports. */
export function startHub(): void {
  countFocusLosses()
  wsGate.clock.every(ALIVE_EVERY, () => wsGate.checkAlive(ALIVE_AFTER))
  wsGate.on('clockoffset', followServiceClock)
  reportTroubles(wsGate)
  watchSilence(wsGate)
  wsGate.subscribe('_me', keep)
  wsGate.addParser('user_*', (value, record, change) => {
    if (change.postfix === session.uid || change.postfix === wsGate.uid) keep(value, record, change)
  })
}

/** Answers take their time, by which each measure is a little wrong. */
const CLOCK_SLACK = 1000
let toldDiff = 0

function followServiceClock(offset: number): void {
  env.TIMESERVERDIFF = -Math.round(offset)
  if (Math.abs(env.TIMESERVERDIFF - toldDiff) <= CLOCK_SLACK) return
  toldDiff = env.TIMESERVERDIFF
  Bus.fire('clockset')
}

function keep(value: unknown, record: string | null, { type }: Change): void {
  if (record !== null && type !== 'done') fillDynamic(wsGate.uid, record, value)
}

function countFocusLosses(): void {
  const lost = () => wsGate.focusLosses++
  addEventListener('blur', lost)
  document.addEventListener('visibilitychange', () => document.visibilityState === 'hidden' && lost())
}
