import { env } from '../base/env'
import { messageOf } from '../base/failure'
import { log } from '../base/log'
import { bridge } from '../base/phone-app'
import { place } from '../base/place'
import type { Scope } from '../base/scope'
import { slot } from '../base/slots'
import { NEEDS_SAME_USER } from './calls'
import { Gate } from './gate'
import { commandLine, type Fields, fieldLine, plain } from './protocol/command-line'
import { askedFrom, failedReply, readReply, showReply, tellsOutage } from './reply'
import { asker, session } from './session'
import type { CallOptions, Handler, Reply, SendOptions, Subscription } from './types'

declare module '../base/slots' {
  interface Slots {
    /** Starts the gate's connection; does its work once. */
    gateConnect(): void
  }
}

/** The user's own commands survive a lost connection, and are worth waiting for. */
const OWN_COMMAND: CallOptions = { retry: true, timeoutMs: 60_000 }

/** The gate with what this application adds: it connects on first use and knows the game service's commands. */
export class GameGate extends Gate {
  /** How often the window has lost the focus; the service judges by it who is at the table. */
  focusLosses = 0
  /** When the last command went out that was not the user's own play, ms. */
  private lastCommandTime = 0
  /** When the game service was last seen to be away, ms; 0: never. */
  lastOutageTime = 0
  /** By verb or service, the last command that waits for its answer. */
  private readonly unanswered = new Map<
    string,
    { line: string; within: Scope | undefined; uid: string | undefined; reply: Promise<Reply> }
  >()

  override subscribe(spec: string, handler: Handler): Subscription {
    if (!spec.startsWith('_')) slot('gateConnect')?.()
    return super.subscribe(spec, handler)
  }

  override async call(method: string, args?: unknown, options: CallOptions = {}): Promise<unknown> {
    slot('gateConnect')?.()
    const madeAt = options.madeAt ?? this.clock.now()
    const owner = options.owner ?? (options.allowAnonymous ? undefined : session.uid)
    // The page may know its user before the gate does: a call in that name waits for the sign-in. Until then the gate
    // would do it for nobody, or for the guest who was here before.
    const isTooEarly = () => this.uid === undefined || (this.uid !== owner && this.isSigningIn)
    const mayGo = () => this.isOnline && (owner === undefined || !isTooEarly())
    const isOrphan = () => owner !== undefined && owner !== session.uid
    const mustWait = !mayGo()
    if (mustWait) await this.until(() => mayGo() || isOrphan() || Boolean(options.within?.ended), options.patienceMs)
    const isOther = mustWait && owner !== undefined && (this.uid ?? owner) !== owner
    if (isOrphan() || isOther) throw new Error(`gate: ${NEEDS_SAME_USER}`)
    const isGivenUp = options.patienceMs !== undefined && !mayGo() && !options.within?.ended
    if (isGivenUp) throw new Error('gate: not connected')
    return super.call(method, args, { ...options, owner, madeAt })
  }

  /** Resolves when the gate is online, or after `limitMs` in any case. */
  ready(limitMs?: number): Promise<void> {
    return this.until(() => this.isOnline, limitMs)
  }

  private get isOnline(): boolean {
    return this.connPhase.phase === 'online'
  }

  private until(holds: () => boolean, limitMs = 12_000): Promise<void> {
    if (holds()) return Promise.resolve()
    return new Promise(resolve => {
      const stopTimer = this.clock.after(limitMs, () => {
        const { phase, detail } = this.connPhase
        const state = `phase=${phase} ${JSON.stringify(detail)}`
        log(`gate: call waited ${limitMs}ms, still not online (${state}) — sending anyway`)
        end()
      })
      const check = () => holds() && end()
      const listeners = [this.on('progress', check), this.on('auth', check)]
      const end = () => {
        stopTimer()
        for (const stop of listeners) stop()
        resolve()
      }
    })
  }

  /**
   * Sends what the user does at tables and in queues. It waits for the line, is written again
   * after a lost one, and is done once. `automatic` marks what the client does by itself, which is not repeated.
   */
  sendPlay(line: string, options: SendOptions & { automatic?: boolean } = {}): Promise<Reply> {
    return options.automatic
      ? this.writePlay(line, options)
      : this.once('PLAY', line, options, () => this.writePlay(line, options))
  }

  private async writePlay(
    line: string,
    { automatic = false, ...options }: SendOptions & { automatic?: boolean },
  ): Promise<Reply> {
    if (!session.uid || !line) return { ok: false }
    const now = this.clock.now()
    const state = automatic ? `interacted=${Math.max(0, now - env.lastInteractTime)}` : `focus=${this.focusLosses}`
    if (!automatic) env.lastInteractTime = now
    const method = `ludrano.PLAY ${line} ${state}${bridge() ? ' app=1' : ''}`
    return this.ask(method, automatic ? { shows: 'reply', ...options } : options, automatic ? {} : OWN_COMMAND)
  }

  /** Sends whatever else the game service is asked. What is under way when the line is lost is lost with it. */
  sendCommand(line: string, { verb = 'DO', ...options }: SendOptions & { verb?: string } = {}): Promise<Reply> {
    this.lastCommandTime = this.clock.now()
    return this.once(verb, line, options, () => this.ask(`ludrano.${verb} ${line}`, options))
  }

  /**
   * The same command again, before the first one is answered, is a second press and not a second wish. In another moment,
   * or after another command, it is one.
   */
  private once(verb: string, line: string, { within }: SendOptions, send: () => Promise<Reply>): Promise<Reply> {
    const last = this.unanswered.get(verb)
    const { uid } = session
    if (last?.line === line && last.within === within && last.uid === uid) return last.reply
    const reply = send().finally(() => {
      if (this.unanswered.get(verb)?.reply === reply) this.unanswered.delete(verb)
    })
    this.unanswered.set(verb, { line, within, uid, reply })
    return reply
  }

  /** Asks a service that has its own name, as a tournament's: the caller shows the reply. */
  askService(service: string, method: string, fields: Fields): Promise<Reply> {
    const line = `${plain(service)}.${method} ${fieldLine(fields)}`
    return this.once(service, line, {}, () => this.ask(line, { shows: 'nothing' }))
  }

  /** The user is back. No wish of theirs: what they pressed before is still pressed. */
  tellPresent(): void {
    void this.writePlay(commandLine('interact'), { shows: 'nothing' })
  }

  /** Tells the service that the user is still here, unless a command did so within the last `ms`. */
  checkAlive(ms: number): void {
    if (this.clock.now() - this.lastCommandTime < ms) return
    void this.sendPlay(commandLine('void'), { automatic: true, shows: 'nothing' })
  }

  private async ask(method: string, { shows, ...moment }: SendOptions, options?: CallOptions): Promise<Reply> {
    const from = place()
    const isStillHere = asker()
    const answer = await this.call(method, null, { ...options, ...moment }).then(readReply, failure => {
      log(`gate: ${method} failed — ${messageOf(failure)}`)
      return failedReply(messageOf(failure))
    })
    // Whoever has gone elsewhere is not taken from there.
    const reply = answer.jump && from.ended ? { ...answer, jump: undefined } : answer
    if (tellsOutage(reply)) this.lastOutageTime = this.clock.now()
    const { within } = moment
    askedFrom.set(reply, from)
    if (!isStillHere()) return reply
    if (!shows) showReply(reply, from, within)
    else if (shows !== 'nothing') slot('showResponse')?.(reply, shows === 'effects', from, within)
    return reply
  }

  /** A record of the signed-in user's public topic. */
  getMy(record?: string): unknown {
    return session.uid ? this.get(record ? `user_${session.uid}.${record}` : `user_${session.uid}`) : undefined
  }
}
