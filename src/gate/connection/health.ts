import type { End } from '../../base/scope'
import type { Calls } from '../calls'
import type { Subscriptions } from '../mirror/subscriptions'
import type { SignIn } from '../signin'
import type { Tools } from '../tools'
import type { Connection } from './connection'
import type { TargetList } from './targets'

/** Ms without an answer after which a connection counts as sick, and how such connections are treated. */
const LOGIN_LIMIT = 10_000
const SUBSCRIBE_LIMIT = 20_000
const PROBE_LIMIT = 10_000
/** The first check comes as long after the opening. */
const CHECK_EVERY = 5_000
/** A forced reconnect that helped is not followed by another for so long. */
const STORM_PAUSE = 60_000
/** After some that did not help, the gate leaves the connection alone for so long. */
const FUTILE_PAUSE = 300_000
const FUTILE_COUNT = 3
/** A sick address is passed over for so long. */
const PENALTY = 300_000
/** A user who was away for so long is told to the service at once. */
const AWAY = 60_000
/** Silence after which a waking page tests the line. */
const DOUBTFUL_SILENCE = 20_000
/** Browsers run the timers of hidden pages once a minute. */
const HIDDEN_TICK = 60_000

/** Close codes for sockets that were given up here. */
const ZOMBIE = 4998
const SICK = 4999

const seconds = (ms: number) => Math.round(ms / 1000)

/** Keeps the socket alive, measures the line, and gives up connections on which nothing comes back. */
export class Health {
  /** The service's clock less ours, in ms. */
  clockOffset = 0
  /** By how much that may be wrong: half the way that the answer took. */
  private clockDoubt = Number.POSITIVE_INFINITY
  averageLatency: number | null = null
  latencyCount = 0
  forcedTotal = 0
  private lastInputAt: number
  private lastTick = 0
  /** How long after the last tick the next one may come. */
  private tickMs = 0
  private probeSentAt = 0
  private probeAnsweredAt = 0
  private streakProbeAt = 0
  private lastForcedAt = 0
  private forcedInRow = 0
  private hasHealed = true
  private isFutileNoted = false
  private lastWakeAt = 0
  private stopTimers: End | undefined

  constructor(
    private readonly tools: Tools,
    private readonly connection: Connection,
    private readonly signIn: SignIn,
    private readonly targets: TargetList,
    private readonly calls: Calls,
    private readonly subscriptions: Subscriptions,
  ) {
    this.lastInputAt = tools.clock.now()
  }

  opened(): void {
    this.tick()
    const stopPing = this.tools.clock.every(this.tools.settings.keepAliveMs, () => {
      // After a sleep this may come before the page is told that it is shown: then the silence is judged there.
      if (!this.isOverdue()) this.tick()
      this.probe()
    })
    const stopCheck = this.tools.clock.every(CHECK_EVERY, () => this.check())
    this.stopTimers = () => {
      stopPing()
      stopCheck()
    }
  }

  closed(): void {
    this.stopTimers?.()
    this.probeSentAt = 0
    this.probeAnsweredAt = 0
    this.streakProbeAt = 0
  }

  /** Asks the gate for its time: the answer shows that the line works. */
  probe(): void {
    this.probeSentAt = this.tools.clock.now()
    this.tools.wire.write(`PING -idle=${Math.max(0, this.probeSentAt - this.lastInputAt)}`)
  }

  /** Takes the service's time. One that waited for the gate to start says nothing about the clock. */
  time(value: number, isReplay: boolean): void {
    const now = this.tools.clock.now()
    if (this.probeSentAt !== 0) {
      this.probeAnsweredAt = now
      this.tick()
    }
    this.tools.timing.mark('timeAt')
    // The gate also tells its time unasked, right after the opening. Which was later cannot be told by the clock: it may
    // have been put back since.
    const askedAt = this.probeSentAt || this.tools.wire.openedAt
    if (askedAt === 0 || Number.isNaN(value) || isReplay) return
    this.measureClock(value - (askedAt + now) / 2, Math.abs(now - askedAt) / 2)
    this.latencyCount++
    const before = this.averageLatency ?? now - askedAt
    this.averageLatency = before + (now - askedAt - before) / this.latencyCount
  }

  /** An answer that was held up tells less than an earlier one, unless a clock has been set since. */
  private measureClock(offset: number, doubt: number): void {
    const isKnownBetter = this.clockDoubt < doubt && Math.abs(offset - this.clockOffset) <= doubt + this.clockDoubt
    if (isKnownBetter) return
    this.clockOffset = offset
    this.clockDoubt = doubt
    this.tools.journal.events.emit('clockoffset', offset)
  }

  userDidSomething(): void {
    const now = this.tools.clock.now()
    const wasAway = now - this.lastInputAt > AWAY
    this.lastInputAt = now
    if (wasAway && this.tools.wire.connected) this.probe()
  }

  /** The page was shown, focused, or has a network again. */
  wake(): void {
    const now = this.tools.clock.now()
    if (Math.abs(now - this.lastWakeAt) < 1000) return
    this.lastWakeAt = now
    if (!this.tools.wire.connected) {
      this.connection.hurry()
      return
    }
    const silence = now - this.lastTick
    if (this.isOverdue()) {
      const reason = `keep-alive silent ${seconds(silence)}s`
      this.tools.journal.detail(`wake: ${reason} — assuming a zombie socket`)
      // From here on calls wait for the next connection.
      this.tools.phases.set('sick', { reason })
      this.connection.close(ZOMBIE)
    } else if (silence > DOUBTFUL_SILENCE) {
      this.probe()
    }
  }

  private isOverdue(): boolean {
    return this.tools.clock.now() - this.lastTick > this.tickMs * 1.5
  }

  private tick(): void {
    const { page, settings, clock } = this.tools
    this.lastTick = clock.now()
    this.tickMs = page.isHidden() ? Math.max(settings.keepAliveMs, HIDDEN_TICK) : settings.keepAliveMs
  }

  /** The service answers what it is asked: earlier troubles are over. */
  answered(): void {
    if (!this.tools.wire.connected || this.signIn.sentAt !== 0 || this.subscriptions.pending.size > 0) return
    this.forcedInRow = 0
    this.hasHealed = true
  }

  private check(): void {
    const now = this.tools.clock.now()
    if (!this.tools.wire.connected || this.tools.page.isHidden()) return
    const reason = this.requestUnanswered(now) ?? this.callsUnanswered(now) ?? this.probeUnanswered(now)
    if (reason) this.forceReconnect(reason, now)
  }

  private requestUnanswered(now: number): string | undefined {
    const { sentAt } = this.signIn
    if (sentAt !== 0 && now - sentAt > LOGIN_LIMIT) return `LOGIN unanswered for ${seconds(now - sentAt)}s`
    for (const [topic, askedAt] of this.subscriptions.pending) {
      if (now - askedAt > SUBSCRIBE_LIMIT) return `SUBSCRIBE ${topic} unanswered for ${seconds(now - askedAt)}s`
    }
    return undefined
  }

  /** Calls that time out may mean a slow service or a dead line: a PING tells which. */
  private callsUnanswered(now: number): string | undefined {
    const timeouts = this.calls.timeoutStreak
    if (timeouts < 2) {
      this.streakProbeAt = 0
    } else if (this.streakProbeAt === 0) {
      this.probe()
      this.streakProbeAt = now
    } else if (this.probeAnsweredAt >= this.streakProbeAt) {
      this.tools.journal.note(
        `${timeouts} consecutive call timeouts, but the gate answers PING — ` +
          'the service is slow or away, the connection is fine',
      )
      this.calls.timeoutStreak = 0
      this.streakProbeAt = 0
    } else if (now - this.streakProbeAt > PROBE_LIMIT) {
      const waited = seconds(now - this.streakProbeAt)
      return `${timeouts} consecutive call timeouts, and the PING sent after them unanswered for ${waited}s`
    }
    return undefined
  }

  private probeUnanswered(now: number): string | undefined {
    const waited = now - this.probeSentAt
    if (this.probeSentAt === 0 || waited <= PROBE_LIMIT || this.probeAnsweredAt >= this.probeSentAt) return undefined
    if (this.tools.wire.lastInboundAt < this.probeSentAt)
      return `no inbound at all for ${seconds(waited)}s after a PING`
    // A gate that never answers PING is fine as long as anything comes.
    if (this.probeAnsweredAt === 0) return undefined
    return `PING unanswered for ${seconds(waited)}s while other inbound keeps arriving`
  }

  private forceReconnect(reason: string, now: number): void {
    const sinceLast = now - this.lastForcedAt
    if (this.lastForcedAt !== 0 && this.hasHealed && sinceLast < STORM_PAUSE) return
    if (this.forcedInRow >= Math.max(FUTILE_COUNT, this.targets.size + 1) && sinceLast < FUTILE_PAUSE) {
      if (!this.isFutileNoted) {
        const count = `${this.forcedInRow} forced reconnects healed nothing`
        this.tools.journal.note(`sick connection (${reason}) — ${count}; trying again in 5 min`)
      }
      this.isFutileNoted = true
      return
    }
    this.isFutileNoted = false
    this.lastForcedAt = now
    this.forcedInRow++
    this.forcedTotal++
    this.hasHealed = false
    this.targets.punishCurrent(PENALTY)
    this.connection.leavesAddress = true
    const { lastInboundAt } = this.tools.wire
    const inbound = lastInboundAt === 0 ? 'never' : `${seconds(now - lastInboundAt)}s ago`
    const pending = this.subscriptions.pending.size
    const state = `last inbound ${inbound}, pending subscribes ${pending}`
    this.tools.journal.note(`sick connection (${reason}; ${state}) — forcing a reconnect`)
    this.tools.phases.set('sick', { reason })
    this.tools.journal.events.emit('sick', { reason })
    this.connection.close(SICK)
  }
}
