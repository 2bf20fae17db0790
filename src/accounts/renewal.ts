import type { Clock } from '../base/clock'

const PAUSE = 30_000
const TRIES = 3
const TRIES_OF_PAGE = 50

/** How often a refused sign-in is renewed with the long token before it is given up. */
export class RenewalLimits {
  private left = TRIES
  private leftInPage = TRIES_OF_PAGE
  private last = 0

  constructor(private readonly clock: Clock) {}

  /** Milliseconds to wait before the next try; undefined: no more tries. A try at once is counted. */
  next(): number | undefined {
    if (this.left === 0 || this.leftInPage === 0) return undefined
    const wait = this.last + PAUSE - this.clock.now()
    // A longer wait comes from a clock that was put back.
    if (wait > 0 && wait <= PAUSE) return wait
    this.last = this.clock.now()
    this.left--
    this.leftInPage--
    return 0
  }

  /** The service accepted a sign-in. */
  renew(): void {
    this.left = TRIES
  }

  /** A person is asked to sign in: what is stored is not tried behind their back any more. */
  giveUp(): void {
    this.left = 0
  }
}
