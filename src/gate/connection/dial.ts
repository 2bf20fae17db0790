import type { End } from '../../base/scope'
import type { Attempt } from '../diagnostics/timing'
import type { Tools } from '../tools'
import type { Target } from '../types'
import { type AdoptedSocket, bury } from './early'
import type { GateSocket } from './socket'

/** A way to get an open socket that is under way. There is one at most, and none while a socket is open. */
export interface Opening {
  readonly startedAt: number
  /** How long it may take before a page that wakes up starts afresh. */
  readonly patienceMs: number
  readonly kind: 'dial' | 'race'
  /** Gives it up; nothing more is heard of its sockets. */
  abandon(): void
}

/** After its error a socket normally reports its close at once; some never do. */
const AFTER_ERROR = 300

export interface DialOutcome {
  opened(socket: GateSocket, attempt: Attempt): void
  /** The socket closed before it opened. */
  closed(event: { code?: number }): void
  failed(): void
}

/** Opens a socket to one address, or waits for the early socket to open. */
export class Dial implements Opening {
  readonly kind = 'dial'
  readonly patienceMs = 3_000
  readonly startedAt: number
  private readonly attempt: Attempt
  private readonly socket: GateSocket
  private stopTimer: End

  /** Throws when the address cannot be dialled at all. */
  constructor(
    private readonly tools: Tools,
    private readonly target: Target,
    private readonly outcome: DialOutcome,
    early?: AdoptedSocket,
  ) {
    const { clock, timing, settings, journal } = tools
    this.socket = early?.socket ?? tools.page.openSocket(target.url, settings.subprotocol)
    this.startedAt = early?.at ?? clock.now()
    this.attempt = timing.attempt(target.url, early ? 'early' : 'dial', clock.now() - this.startedAt)
    this.socket.onmessage = null
    this.socket.onopen = () => this.opened()
    this.socket.onerror = (event: unknown) => {
      journal.failure(event, target)
      this.failAfter(AFTER_ERROR, 'error')
    }
    this.socket.onclose = (event: { code?: number }) => {
      this.stopTimer()
      timing.failed(this.attempt, 'closed')
      outcome.closed(event)
    }
    this.stopTimer = () => {}
    this.failAfter(settings.dialTimeoutMs, 'timeout')
  }

  abandon(): void {
    this.stopTimer()
    bury(this.socket)
  }

  /** The socket is open; an early one may have been so for `openMs`. */
  opened(openMs = 0): void {
    this.stopTimer()
    this.tools.timing.opened(this.attempt, openMs)
    this.outcome.opened(this.socket, this.attempt)
  }

  private failAfter(ms: number, why: 'timeout' | 'error'): void {
    this.stopTimer()
    this.stopTimer = this.tools.clock.after(ms, () => {
      const { journal, timing } = this.tools
      if (why === 'timeout') journal.note(`dial to ${this.target.url} not answered in ${ms}ms — abandoning it`)
      timing.failed(this.attempt, why)
      this.abandon()
      this.outcome.failed()
    })
  }
}
