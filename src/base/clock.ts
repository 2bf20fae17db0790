import type { End } from './scope'

/** Time as a feature sees it, handed in so that a test can run minutes in a millisecond. */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number
  /** Runs `task` once after `ms`; the result cancels it. */
  after(ms: number, task: () => void): End
  /** Runs `task` every `ms` until cancelled. */
  every(ms: number, task: () => void): End
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, task) {
    const timer = setTimeout(task, ms)
    return () => clearTimeout(timer)
  },
  every(ms, task) {
    const timer = setInterval(task, ms)
    return () => clearInterval(timer)
  },
}

/** Resolves after `ms`. */
export const sleep = (ms: number, clock: Clock = systemClock): Promise<void> =>
  new Promise(resolve => clock.after(ms, resolve))

/** A number from 0 up to 1, like the platform's own; handed in where lots are drawn. */
export type Random = () => number

/** The same numbers in every run: for tests and measurements. */
export function seededRandom(seed: number): Random {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** A clock that moves only when told to: for tests. */
export class ManualClock implements Clock {
  private readonly timers = new Map<number, { at: number; task: () => void; every?: number }>()
  private lastId = 0

  constructor(private time = 1_767_000_000_000) {}

  now(): number {
    return this.time
  }

  after(ms: number, task: () => void): End {
    return this.plan({ at: this.time + Math.max(0, ms), task })
  }

  every(ms: number, task: () => void): End {
    return this.plan({ at: this.time + ms, task, every: ms })
  }

  /** Moves the time forward, running what falls due in its order; pending promises settle between the steps. */
  async advance(ms: number): Promise<void> {
    const end = this.time + ms
    await settle()
    for (;;) {
      const due = [...this.timers]
        .filter(([, timer]) => timer.at <= end)
        .sort((a, b) => a[1].at - b[1].at || a[0] - b[0])
      const next = due[0]
      if (!next) break
      const [id, timer] = next
      this.time = Math.max(this.time, timer.at)
      if (timer.every === undefined) this.timers.delete(id)
      else timer.at += timer.every
      timer.task()
      await settle()
    }
    this.time = end
  }

  private plan(timer: { at: number; task: () => void; every?: number }): End {
    const id = ++this.lastId
    this.timers.set(id, timer)
    return () => this.timers.delete(id)
  }
}

async function settle(): Promise<void> {
  for (let turn = 0; turn < 10; turn++) await Promise.resolve()
}
