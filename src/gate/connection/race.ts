/*
 * Opens sockets to several addresses side by side and hands the first that opens to the outcome,
 * or reports failure once none is left. Each runner stays in a shared set until it wins, closes or
 * runs out of time. The decision falls once, but slower runners go on after a win so that their
 * time can be measured, and are then closed.
 */
import type { End } from '../../base/scope'
import type { Attempt } from '../diagnostics/timing'
import type { Tools } from '../tools'
import type { Target } from '../types'
import type { Opening } from './dial'
import { type AdoptedSocket, bury } from './early'
import type { GateSocket } from './socket'

export interface RaceOutcome {
  /** Also told of those who come second: their time is worth knowing. */
  measured(target: Target, ms: number): void
  won(socket: GateSocket, target: Target, attempt: Attempt): void
  /** Nobody opened in time. */
  failed(): void
}

interface Runner {
  socket: GateSocket
  stopTimer: End
}

/** Dials several addresses at once; the first to open is used. */
export class Race implements Opening {
  readonly kind = 'race'
  readonly patienceMs: number
  readonly startedAt: number
  private readonly running = new Set<Runner>()
  private isDecided = false

  constructor(
    private readonly tools: Tools,
    private readonly outcome: RaceOutcome,
  ) {
    this.startedAt = tools.clock.now()
    // A second more than the runners get, so their own timers end the race first.
    this.patienceMs = tools.settings.raceWindowMs + 1000
  }

  start(targets: readonly Target[], early: AdoptedSocket | undefined): void {
    // No runner would take over this socket, so it is closed here.
    if (early && !targets.includes(early.target)) bury(early.socket)
    for (const target of targets) this.run(target, early?.target === target ? early : undefined)
    // Needed when every dial threw, as no handler or timer would then report the failure. It waits
    // for the whole loop: after one failed dial the set may be empty with other addresses still
    // untried.
    this.endIfLost()
  }

  abandon(): void {
    this.isDecided = true
    for (const runner of this.running) this.leave(runner)
  }

  private run(target: Target, early: AdoptedSocket | undefined): void {
    const { journal, timing, clock, settings, page } = this.tools
    journal.events.emit('connecting', target)
    let socket: GateSocket
    try {
      socket = early?.socket ?? page.openSocket(target.url, settings.subprotocol)
    } catch (error) {
      journal.failure(error, target)
      return
    }
    // An early socket counts from its own start, so its measured time includes what passed before
    // the race.
    const startedAt = early?.at ?? clock.now()
    const attempt = timing.attempt(target.url, early ? 'early' : 'race', clock.now() - startedAt)
    const stopTimer = clock.after(settings.raceWindowMs, () => {
      timing.failed(attempt, 'cutoff')
      this.leave(runner)
      this.endIfLost()
    })
    const runner = { socket, stopTimer }
    this.running.add(runner)
    socket.onopen = () => {
      timing.opened(attempt)
      this.outcome.measured(target, clock.now() - startedAt)
      this.arrive(runner, target, attempt)
    }
    socket.onerror = (event: unknown) => {
      if (!this.isDecided) journal.failure(event, target)
    }
    socket.onclose = () => {
      timing.failed(attempt, 'closed')
      this.leave(runner)
      this.endIfLost()
    }
  }

  private arrive(runner: Runner, target: Target, attempt: Attempt): void {
    if (this.isDecided) {
      attempt.lost = true
      this.leave(runner)
      return
    }
    this.isDecided = true
    runner.stopTimer()
    // Out of the set, the winner is not closed by a later abandon().
    this.running.delete(runner)
    this.outcome.won(runner.socket, target, attempt)
  }

  private leave(runner: Runner): void {
    runner.stopTimer()
    this.running.delete(runner)
    bury(runner.socket)
  }

  private endIfLost(): void {
    // After a win the last slow runner also empties the set, which must not count as a failure.
    if (this.isDecided || this.running.size > 0) return
    this.isDecided = true
    this.outcome.failed()
  }
}
