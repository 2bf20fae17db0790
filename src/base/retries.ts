import { Bus } from './bus'
import { type Clock, systemClock } from './clock'

const LONGEST = 60_000

/** When to ask again for what did not come: in pauses that grow, and at once when the line is back. */
export class Retries {
  constructor(
    private pause = 2000,
    private readonly clock: Clock = systemClock,
  ) {}

  next(): Promise<void> {
    const { pause, clock } = this
    this.pause = Math.min(pause * 2, LONGEST)
    return new Promise(resolve => {
      const go = () => {
        stop()
        stopListening()
        globalThis.removeEventListener?.('online', go)
        resolve()
      }
      const stop = clock.after(pause, go)
      const stopListening = Bus.on('connected', go)
      globalThis.addEventListener?.('online', go)
    })
  }
}

/** Asks until there is an answer, for as long as anybody wants it. */
export async function untilAnswered<T>(
  ask: () => Promise<T | undefined>,
  isWanted: () => boolean,
  retries = new Retries(),
): Promise<T | undefined> {
  while (isWanted()) {
    const answer = await ask()
    if (answer !== undefined) return answer
    await retries.next()
  }
  return undefined
}
