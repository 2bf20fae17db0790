import type { End, Scope } from '../base/scope'
import { decodeValue, encodeValue } from './protocol/values'
import type { SignIn } from './signin'
import type { Tools } from './tools'
import type { CallOptions } from './types'

interface PendingCall {
  readonly method: string
  readonly args: unknown
  readonly allowAnonymous: boolean
  readonly resolve: (value: unknown) => void
  readonly reject: (failure: Error) => void
  stopTimer: End
  /** When it was last written; 0: never. */
  sentAt: number
  /** For calls that outlive a connection: by it the service knows a call that it has had before. */
  readonly idemp: number | undefined
  /** Whose call it is; another user's connection must not carry it out. */
  readonly owner: string | undefined
  isParked: boolean
  readonly within: Scope | undefined
  readonly isTooLate: () => boolean
  /** Lets go of the moment that the call belongs to. */
  leaveMoment: End
}

const NEEDS_USER = 'call needs a logged-in connection (pass { allowAnonymous: true } if the gate allows anon_call)'
export const NEEDS_SAME_USER = 'the user who made this call is no longer signed in'
const WITHDRAWN = 'withdrawn: what the call was for is over'
const WITHDRAWN_LATE = 'withdrawn without its answer: what the call was for is over'
const TOO_LATE = 'not connected: the computer slept'
const PATIENCE = 15_000
const plural = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`

/** Calls to the service and their replies, matched by tag. */
export class Calls {
  /** Calls in a row that got no reply. */
  timeoutStreak = 0
  readonly stats = { count: 0, averageMs: 0, longestMs: 0 }
  private readonly pending = new Map<number, PendingCall>()
  private lastTag = 0
  private retryCount = 0
  private readonly idempBase: number
  /** Calls made while somebody is being signed in: each is made again from the start when that is over. */
  private held: (() => void)[] = []

  constructor(
    private readonly tools: Tools,
    private readonly signIn: SignIn,
  ) {
    this.idempBase = tools.clock.now() * 1000
  }

  /** `again` makes a held call anew. */
  call(method: string, args: unknown, options: CallOptions, again: () => Promise<unknown>): Promise<unknown> {
    if (this.signIn.isInFlight) return new Promise(resolve => this.held.push(() => resolve(again())))
    const { noReply = false } = options
    const refusal = this.refusal(options)
    if (refusal && !noReply) return Promise.reject(new Error(`gate: ${refusal}`))
    if (refusal) this.tools.journal.detail(`noReply call ${method} not sent: ${refusal}`)
    if (refusal) return Promise.resolve(false)
    if (!noReply) return new Promise((resolve, reject) => this.start(method, args, options, resolve, reject))
    this.write(0, method, args)
    return Promise.resolve(true)
  }

  /** A sign-in came to its end: makes the held calls, unless another one is on its way. */
  release(): void {
    if (this.held.length === 0 || this.signIn.isInFlight) return
    for (const make of this.held.splice(0)) make()
  }

  /** The connection can be used: writes again what was parked. */
  flush(): void {
    if (!this.isReady) return
    let written = 0
    for (const [tag, call] of [...this.pending]) {
      if (!call.isParked || this.isInDoubt(call.within)) continue
      call.isParked = false
      const { uid } = this.signIn
      // What was written once may have been done: its answer is lost, whoever is here now.
      const refuse = (why: string) => this.fail(tag, `gate: ${call.sentAt ? 'connection lost' : why}`)
      if (call.isTooLate()) refuse(TOO_LATE)
      else if (!uid && !call.allowAnonymous) refuse(NEEDS_USER)
      else if (call.owner !== undefined && call.owner !== uid) refuse(NEEDS_SAME_USER)
      else {
        this.send(tag, call)
        written++
      }
    }
    if (written > 0) this.tools.journal.note(`${plural(written, 'parked call')} re-sent`)
  }

  closed(): void {
    this.timeoutStreak = 0
    let parked = 0
    for (const [tag, call] of [...this.pending]) {
      if (call.idemp === undefined) {
        this.fail(tag, 'gate: connection lost')
      } else {
        call.isParked = true
        parked++
      }
    }
    if (parked > 0) this.tools.journal.note(`${plural(parked, 'retryable call')} parked until the next connection`)
  }

  reply(tag: number, value: string): void {
    const call = this.pending.get(tag)
    if (!call) {
      this.orphan(tag, value)
      return
    }
    this.timeoutStreak = 0
    this.count(this.tools.clock.now() - call.sentAt)
    this.leave(tag)
    if (value.startsWith('error:')) call.reject(new Error(value.slice(6).trim()))
    else call.resolve(decodeValue(value))
  }

  private get isReady(): boolean {
    return this.tools.wire.connected && this.signIn.authed
  }

  /** Why the call cannot go out now; calls that outlive a connection may wait for the next one. */
  private refusal(options: CallOptions): string | undefined {
    const { retry, noReply, allowAnonymous, within } = options
    if (within?.ended) return WITHDRAWN
    if (this.isTooLate(options)) return TOO_LATE
    if (this.isReady) return this.signIn.uid || allowAnonymous ? undefined : NEEDS_USER
    if (retry && !noReply) return undefined
    return this.tools.wire.connected ? 'connected but not authenticated yet' : 'not connected'
  }

  /** By the date: while the computer sleeps, timers stand still. */
  private isTooLate({ timeoutMs = PATIENCE, madeAt = Number.POSITIVE_INFINITY }: CallOptions): boolean {
    return timeoutMs > 0 && this.tools.clock.now() - madeAt >= timeoutMs
  }

  private start(
    method: string,
    args: unknown,
    options: CallOptions,
    resolve: (value: unknown) => void,
    reject: (failure: Error) => void,
  ): void {
    const { clock, journal, wire } = this.tools
    const { timeoutMs = PATIENCE, retry = false, allowAnonymous = false, within } = options
    const owner = options.owner ?? (allowAnonymous ? undefined : this.signIn.lastUid)
    const tag = ++this.lastTag
    const idemp = retry ? this.idempBase + ++this.retryCount : undefined
    const isParked = !this.isReady || this.isInDoubt(within)
    const stopTimer = timeoutMs === 0 ? () => {} : clock.after(timeoutMs, () => this.timedOut(tag, method, timeoutMs))
    const leaveMoment = () => {}
    const call = {
      method,
      args,
      allowAnonymous,
      resolve,
      reject,
      stopTimer,
      sentAt: 0,
      idemp,
      owner,
      isParked,
      within,
      isTooLate: () => this.isTooLate(options),
      leaveMoment,
    }
    this.pending.set(tag, call)
    if (within) call.leaveMoment = within.add(() => this.withdraw(tag))
    if (!isParked) this.send(tag, call)
    else {
      journal.note(`call ${method} (tag=${tag}) parked: ${wire.connected ? 'not authenticated yet' : 'not connected'}`)
    }
  }

  private send(tag: number, call: PendingCall): void {
    call.sentAt = this.tools.clock.now()
    this.write(tag, call.method, call.args, call.idemp)
  }

  private write(tag: number, method: string, args: unknown, idemp?: number): void {
    const flag = idemp === undefined ? '' : ` -idemp=${idemp}`
    this.tools.wire.write(`CALL -tag=${tag}${flag} ${method} ${encodeValue(args)}`)
  }

  private timedOut(tag: number, method: string, ms: number): void {
    const wasSent = this.pending.get(tag)?.sentAt !== 0
    const text = `${wasSent ? 'call timed out' : 'not connected'} (tag=${tag} ${method} after ${ms}ms)`
    this.timeoutStreak++
    this.tools.journal.note(text)
    this.fail(tag, `gate: ${text}`)
  }

  private fail(tag: number, text: string): void {
    const call = this.pending.get(tag)
    this.leave(tag)
    call?.reject(new Error(text))
  }

  /** After a lost connection a call waits until it is known whether its moment lasts. */
  private isInDoubt(within: Scope | undefined): boolean {
    const doubt = within?.doubt
    void doubt?.then(() => this.flush())
    return doubt !== undefined
  }

  /** One that was written before the line was lost too: done or not, it would now meet something else. */
  private withdraw(tag: number): void {
    const call = this.pending.get(tag)
    if (call?.isParked) this.fail(tag, `gate: ${call.sentAt ? WITHDRAWN_LATE : WITHDRAWN}`)
  }

  private leave(tag: number): void {
    const call = this.pending.get(tag)
    this.pending.delete(tag)
    call?.stopTimer()
    call?.leaveMoment()
  }

  private count(ms: number): void {
    const { stats } = this
    stats.count++
    stats.averageMs += (ms - stats.averageMs) / stats.count
    stats.longestMs = Math.max(stats.longestMs, ms)
  }

  /** A reply that nobody waits for: late, repeated, or meant for somebody else. */
  private orphan(tag: number, value: string): void {
    const { journal } = this.tools
    if (tag === 0) {
      journal.detail(`reply to a noReply call (ignored): ${value}`)
      return
    }
    const issued = tag >= 1 && tag <= this.lastTag
    const which = issued
      ? 'a tag this client did issue — late after a timeout/disconnect, or a duplicate'
      : 'a tag this client NEVER issued — misrouted?'
    const text = `REPLY with no matching CALL (tag=${tag}, ${which}): ${value}`
    if (issued) journal.note(text)
    else journal.anomaly('misrouted-reply', text, { tag })
    journal.events.emit('orphanreply', { tag, issued, value })
  }
}
