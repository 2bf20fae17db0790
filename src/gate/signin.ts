import type { End } from '../base/scope'
import { readJson, recordOf, textOf } from './read'
import { expiresBy, masked } from './token'
import type { Tools } from './tools'
import type { TokenSource } from './types'

declare module '../base/storage' {
  interface TabKeys {
    /** The token of the last good sign-in of this tab. */
    'gate:token': string
  }
}

export interface SignInHooks {
  clockOffset(): number
  /** The service answered something. */
  answered(): void
  /** Calls may go out: write those that wait for the connection. */
  ready(): void
  /** The user may now be allowed topics that were refused. */
  askDeniedAgain(): void
  /** Whatever waited for the end of a sign-in may go on. */
  settled(): void
}

/** A refused sign-in of the hosted session is tried again after so long, and each time after twice that. */
const RETRY_PAUSE = 2_000
const LONGEST_PAUSE = 60_000

/** Who the gate believes us to be, from the moment a socket opens. A sign-out always wins over a sign-in before it. */
export class SignIn {
  /** Calls may go out: signed in, or known to be nobody. */
  authed = false
  mode: 'anonymous' | 'token' | 'guest' | null = null
  isAnonymousAccount = false
  uid: string | undefined
  failures = 0
  lastError: string | null = null
  /** When the sign-in went out that is not answered yet; 0 for none. */
  sentAt = 0
  /** Sign-ins that a later one or a sign-out overtook. */
  cancelled = 0
  /** The answer is known on this connection, whatever it is. */
  isResolved = false
  /** What the hosted sign-in gives its tokens by. */
  hostedSource: TokenSource | undefined
  /** The last user, kept while the connection is down: whose calls wait for it. */
  lastUid: string | undefined
  private asked: TokenSource | undefined
  private sentToken = ''
  /** `login` calls whose token is still being fetched. */
  private resolving = 0
  /** Raised by every sign-out: what was asked for earlier is void. */
  private generation = 0
  /** How many answers are to come, and how many of the first of them are void: only the last sign-in counts. */
  private owed = 0
  private toDiscard = 0
  private stopRetry: End | undefined

  constructor(
    private readonly tools: Tools,
    private readonly hooks: SignInHooks,
  ) {}

  /** A sign-in is on its way, perhaps while somebody else is signed in. */
  get isUnderWay(): boolean {
    return this.tools.wire.connected && (this.resolving > 0 || this.sentAt !== 0)
  }

  /** The first user of the connection is being signed in: what needs a user does well to wait. */
  get isInFlight(): boolean {
    return this.uid === undefined && this.isUnderWay
  }

  login(source: TokenSource): void {
    this.asked = source
    if (this.tools.wire.connected) void this.resolve(source, 'login() gave no token')
    else this.tools.journal.note(`login() queued (${masked(source)}): no live connection yet, will send once one opens`)
  }

  logout(): void {
    this.tools.settings.token = undefined
    this.asked = undefined
    this.signOut()
  }

  /** A token of the present session that comes by itself, or the news that there is none any more. */
  sessionChanged(token: string | undefined): void {
    if (token) this.send(token, this.generation)
    else this.signOut()
  }

  /** Signs in on a new socket: as last asked, else with the tab's token and the session's, else as nobody. */
  opened(): void {
    this.isResolved = false
    if (this.asked) {
      void this.resolve(this.asked, 'login() gave no token')
      return
    }
    const stored = this.storedToken()
    if (stored) this.send(stored, this.generation)
    const source = this.hostedSource ?? this.tools.settings.token
    if (source) void this.resolve(source, 'the token source gave no token')
    else if (!stored) this.beNobody()
  }

  closed(): void {
    this.authed = false
    this.isResolved = false
    this.mode = null
    this.isAnonymousAccount = false
    this.uid = undefined
    this.sentToken = ''
    this.sentAt = 0
    this.owed = 0
    this.toDiscard = 0
    this.stopRetry?.()
  }

  /** Takes the answer to a sign-in: AUTH {"uid":"17"}, AUTH {"error":"bad token"}. */
  answer(json: string): void {
    const record = recordOf(readJson(json))
    const uid = textOf(record.uid) || undefined
    const error = textOf(record.error)
    this.owed = Math.max(0, this.owed - 1)
    if (this.toDiscard > 0) {
      this.toDiscard--
      this.hooks.answered()
      const what = error ? `error: ${error}` : `uid ${uid ?? textOf(record.uuid) ?? '?'}`
      this.tools.journal.note(`AUTH discarded (${what}): it answers a login that was overtaken`)
      return
    }
    this.tools.timing.mark('authAt')
    this.sentAt = 0
    this.hooks.answered()
    this.isResolved = true
    if (error) this.refused(error)
    else this.accepted(uid, record.anonymous === true)
  }

  private refused(error: string): void {
    // Whoever renews the sign-in may get the same token again.
    this.sentToken = ''
    this.failures++
    this.lastError = error
    this.tools.phases.set('authenticating', { failures: this.failures, error })
    this.tools.journal.events.emit('auth', { ok: false, error })
    this.hooks.askDeniedAgain()
    this.hooks.settled()
    this.retryLater()
  }

  /** Nobody else renews a hosted session's sign-in, and the gate may only have been busy. */
  private retryLater(): void {
    const { hostedSource, asked, tools, failures } = this
    if (!hostedSource || asked) return
    const pause = Math.min(RETRY_PAUSE * 2 ** (failures - 1), LONGEST_PAUSE)
    this.stopRetry?.()
    this.stopRetry = tools.clock.after(pause, () => void this.resolve(hostedSource, 'the token source gave no token'))
  }

  private accepted(uid: string | undefined, isAnonymousAccount: boolean): void {
    const token = this.sentToken
    this.authed = true
    this.mode = uid ? 'token' : 'guest'
    this.isAnonymousAccount = isAnonymousAccount
    this.uid = uid
    this.lastUid = uid
    this.failures = 0
    this.lastError = null
    this.tools.page.tabStored.set('gate:token', token)
    this.tools.phases.set('online', { authMode: this.mode })
    this.tools.journal.events.emit('auth', { ok: true, uid, token })
    this.hooks.ready()
    this.hooks.settled()
    this.hooks.askDeniedAgain()
  }

  /** Fetches the token and sends it. Without one the connection is nobody's, unless another sign-in is on its way. */
  private async resolve(source: TokenSource, ifNone: string): Promise<void> {
    const { generation } = this
    const { socket } = this.tools.wire
    let token: string | null | undefined
    let missing = ifNone
    this.resolving++
    try {
      token = typeof source === 'function' ? await source() : source
    } catch (error) {
      this.tools.journal.failure(error)
      missing = 'the token source failed'
    }
    this.resolving--
    if (token) this.send(token, generation)
    else if (this.tools.wire.socket === socket) this.giveUp(missing)
    this.hooks.settled()
  }

  private send(token: string, generation: number): void {
    const skipped = (why: string) => this.tools.journal.note(`LOGIN ${why}`)
    if (generation < this.generation) {
      this.cancelled++
      skipped(`not sent (${masked(token)}): a logout came after this login was asked for — logout wins`)
    } else if (!this.tools.wire.connected) {
      skipped(`skipped (${masked(token)}): no live connection`)
    } else if (token === this.sentToken) {
      skipped(`skipped (${masked(token)}): already sent on this connection`)
    } else {
      this.sentToken = token
      this.sentAt = this.tools.clock.now()
      this.overtake()
      this.owed++
      if (this.uid === undefined) this.tools.phases.set('authenticating')
      this.tools.timing.mark('loginAt')
      const { uuid } = this.tools.settings
      this.tools.wire.write(`LOGIN -tag=auth token=${token}${uuid ? ` uuid=${uuid}` : ''}`)
    }
  }

  /** The answers that are still to come are void; gives how many of them were not before. */
  private overtake(): number {
    this.stopRetry?.()
    const overtaken = this.owed - this.toDiscard
    this.toDiscard = this.owed
    this.cancelled += overtaken
    return overtaken
  }

  private giveUp(reason: string): void {
    if (!this.tools.wire.connected || this.authed || this.isResolved || this.owed > 0 || this.resolving > 0) return
    this.tools.journal.note(`no login on this connection (${reason}) — anonymous`)
    this.beNobody()
    this.hooks.askDeniedAgain()
  }

  private beNobody(): void {
    this.authed = true
    this.isResolved = true
    this.mode = 'anonymous'
    this.tools.phases.set('online', { authMode: 'anonymous' })
    this.hooks.ready()
  }

  private signOut(): void {
    const { connected } = this.tools.wire
    const wasUser = this.authed && this.mode !== 'anonymous'
    if (wasUser) this.tools.journal.events.emit('leaving', undefined)
    this.sentToken = ''
    this.uid = undefined
    this.lastUid = undefined
    this.failures = 0
    this.lastError = null
    this.tools.page.tabStored.remove('gate:token')
    this.generation++
    const overtaken = this.overtake()
    if (overtaken > 0 || this.resolving > 0) {
      const detail = overtaken
        ? `${overtaken} LOGIN on the wire — LOGOUT sent behind it, its AUTH will be discarded`
        : 'token not resolved yet — it will not be sent'
      this.tools.journal.note(`logout() overtook a login in flight (${detail}): logout wins`)
    }
    this.sentAt = 0
    if (connected && (wasUser || overtaken > 0)) this.tools.wire.write('LOGOUT')
    this.isResolved = true
    this.authed = connected
    this.mode = connected ? 'anonymous' : null
    this.isAnonymousAccount = false
    this.tools.journal.events.emit('auth', { ok: false, error: 'signed out' })
    if (connected) {
      this.tools.phases.set('online', { authMode: 'anonymous' })
      this.hooks.ready()
    }
    this.hooks.settled()
  }

  /** The tab's token, unless it ends before it could serve. */
  private storedToken(): string | undefined {
    const token = this.tools.page.tabStored.get('gate:token')
    if (!token || !expiresBy(token, this.tools.clock.now() + this.hooks.clockOffset() + 30_000)) return token
    this.tools.journal.note(`cached token (${masked(token)}) has expired — forgotten, not sent`)
    this.tools.page.tabStored.remove('gate:token')
    return undefined
  }
}
