import type { End } from '../../base/scope'
import type { Attempt } from '../diagnostics/timing'
import type { Tools } from '../tools'
import type { Target, Targets } from '../types'
import { Dial, type Opening } from './dial'
import { type AdoptedSocket, adopt, bury } from './early'
import { Race } from './race'
import type { GateSocket } from './socket'
import { SpeedTest } from './speed-test'
import type { TargetList } from './targets'

const FIRST_DELAY = 500
const LONGEST_DELAY = 15_000
/** To the next address after a failed dial, while the round of all addresses is not over. */
const NEXT_ADDRESS = 200
/** After a restart the gate is back within seconds, so dials keep close. */
const RESTART_DELAY = 700
/** For the close event of a socket that was closed here. */
const CLOSE_WAIT = 2_000
const GATE_RESTARTS = 1001

export interface ConnectionHooks {
  /** A socket is open and in use: sign in, subscribe. */
  opened(target: Target): void
  frame(text: string): void
  /** Frames that came before the gate took the early socket. */
  earlyFrames(texts: readonly string[]): void
  /** The socket is gone, or the dial came to nothing. */
  closed(): void
}

/** Keeps one socket to one of the gate's addresses: opens it, notices its end, opens the next. */
export class Connection {
  /** Open connections lost. */
  drops = 0
  /** Until then topics that are not found are asked for again: the gate has just restarted. */
  restartGraceUntil = 0
  /** The next reconnect leaves the current address. */
  leavesAddress = false
  private readonly speedTest: SpeedTest
  private opening: Opening | undefined
  private stopWaiting: End | undefined
  private delay = FIRST_DELAY
  /** Failed dials since the last full round over the addresses. */
  private attempts = 0
  private hadSession = false
  private sawRestart = false
  private hurryUntil = 0

  constructor(
    private readonly tools: Tools,
    private readonly targets: TargetList,
    private readonly hooks: ConnectionHooks,
  ) {
    this.speedTest = new SpeedTest(tools, targets)
  }

  connect(given: Targets): void {
    this.targets.set(given)
    if (this.targets.size === 0) {
      this.tools.journal.failure(new Error('gate: no valid address to connect to'))
      return
    }
    const early = this.takeEarly()
    const isFresh = this.targets.areSpeedsFresh(this.tools.settings.speedTtlMs)
    if (early && (early.openAt !== undefined || this.targets.size === 1 || isFresh)) {
      this.targets.use(early.target)
      this.tools.phases.set('target', { url: early.target.url, early: true })
      this.dial(early)
    } else if (this.targets.size > 1 && !isFresh) {
      this.race(early)
    } else {
      const target = this.targets.fastest()
      this.targets.use(target)
      const ms = target && this.targets.speedOf(target.url)?.ms
      this.tools.phases.set('target', { url: target?.url, ...(ms !== undefined && { ms }) })
      this.dial()
    }
    this.speedTest.start()
  }

  /** Closes the open socket. Its close event may never come, so the end is taken for granted after a while. */
  close(code: number): void {
    const { socket } = this.tools.wire
    if (!socket) return
    socket.close()
    this.tools.clock.after(CLOSE_WAIT, () => {
      if (this.tools.wire.socket !== socket) return
      bury(socket)
      this.closed({ code })
    })
  }

  /** The page came back to life and is not connected: dials now, unless a dial is young enough to succeed. */
  hurry(): void {
    if (this.stopWaiting) {
      this.stopWaiting()
    } else if (this.opening) {
      const age = this.tools.clock.now() - this.opening.startedAt
      if (age < this.opening.patienceMs) return
      this.tools.journal.note(`wake: a ${this.opening.kind} has been in flight ${Math.round(age / 1000)}s — burying it`)
      this.opening.abandon()
    }
    if (this.targets.size === 0) return
    this.tools.journal.detail('wake: reconnecting immediately')
    this.delay = FIRST_DELAY
    this.dial()
  }

  private takeEarly(): AdoptedSocket | undefined {
    const early = this.tools.page.takeEarly()
    if (!early?.ws) return undefined
    const { ws } = early
    const adopted = adopt({ ...early, ws }, this.targets.all, this.tools.settings.subprotocol, this.tools.clock.now())
    if (typeof adopted !== 'string') return adopted
    this.tools.journal.note(`early socket not used (${adopted})`)
    bury(ws)
    return undefined
  }

  private dial(early?: AdoptedSocket): void {
    const target = this.targets.current
    if (!target) return
    this.tools.journal.events.emit('connecting', target)
    this.tools.phases.set('connecting', { url: target.url, attempt: this.attempts + 1 })
    const outcome = {
      opened: (socket: GateSocket, attempt: Attempt) => this.opened(socket, target, attempt),
      closed: (event: { code?: number }) => this.closed(event),
      failed: () => this.reconnect(),
    }
    let dial: Dial
    try {
      dial = new Dial(this.tools, target, outcome, early)
    } catch (error) {
      this.tools.journal.failure(error, target)
      this.reconnect()
      return
    }
    this.opening = dial
    if (early?.openAt === undefined) return
    dial.opened(this.tools.clock.now() - early.openAt)
    if (this.tools.wire.socket === early.socket) this.hooks.earlyFrames(early.frames)
  }

  private race(early?: AdoptedSocket): void {
    const runners = this.targets.dialable()
    this.tools.phases.set('racing', { targets: this.targets.size })
    const race = new Race(this.tools, {
      measured: (target, ms) => this.speedTest.measured(target, ms),
      won: (socket, target, attempt) => {
        this.targets.use(target)
        this.opened(socket, target, attempt)
      },
      failed: () => {
        this.targets.use(undefined)
        this.reconnect()
      },
    })
    this.opening = race
    race.start(runners, early)
  }

  private opened(socket: GateSocket, target: Target, attempt: Attempt): void {
    this.opening = undefined
    socket.onopen = null
    socket.onmessage = ({ data }: { data: unknown }) => {
      if (typeof data === 'string') this.hooks.frame(data)
    }
    socket.onerror = (event: unknown) => this.tools.journal.failure(event, target)
    socket.onclose = (event: { code?: number }) => this.closed(event)
    this.tools.timing.connected(attempt)
    this.tools.wire.socket = socket
    this.tools.wire.openedAt = this.tools.clock.now()
    this.restartGraceUntil = this.sawRestart ? this.tools.clock.now() + this.tools.settings.restartGraceMs : 0
    this.sawRestart = false
    this.hurryUntil = 0
    this.hadSession = true
    this.attempts = 0
    this.delay = FIRST_DELAY
    this.hooks.opened(target)
  }

  private closed({ code = 0 }: { code?: number }): void {
    if (code === GATE_RESTARTS) {
      this.sawRestart = true
      this.hurryUntil = this.tools.clock.now() + this.tools.settings.restartRetryMs
    }
    if (this.tools.wire.connected) this.drops++
    this.tools.wire.socket = undefined
    this.hooks.closed()
    this.tools.journal.events.emit('close', { code })
    this.reconnect()
  }

  /** Chooses the next address and dials it after a pause. */
  private reconnect(): void {
    this.opening = undefined
    const delay = Math.round(this.nextDelay() * (0.5 + this.tools.page.random()))
    const dialAt = this.tools.clock.now() + delay
    const show = () =>
      this.tools.phases.set('waiting', { retryInMs: dialAt - this.tools.clock.now(), attempt: this.attempts })
    this.stopWaiting?.()
    const stopDial = this.tools.clock.after(delay, () => {
      this.stopWaiting?.()
      this.dial()
    })
    const stopShowing = this.tools.clock.every(1000, () => dialAt - this.tools.clock.now() > 500 && show())
    this.stopWaiting = () => {
      this.stopWaiting = undefined
      stopDial()
      stopShowing()
    }
    show()
  }

  private nextDelay(): number {
    const delay = this.hadSession ? this.afterDrop() : this.afterFailure()
    if (this.tools.clock.now() >= this.hurryUntil) return delay
    this.delay = FIRST_DELAY
    return Math.min(delay, RESTART_DELAY)
  }

  private afterDrop(): number {
    this.hadSession = false
    this.targets.advance(this.leavesAddress ? 'current' : 'top')
    this.leavesAddress = false
    this.attempts = 0
    return this.delay
  }

  private afterFailure(): number {
    this.targets.advance('current')
    if (++this.attempts < this.targets.size) return NEXT_ADDRESS
    this.attempts = 0
    this.delay = Math.min(this.delay * 2, LONGEST_DELAY)
    return this.delay
  }
}
