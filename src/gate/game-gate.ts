import { env } from '../base/env'
import { messageOf } from '../base/failure'
import { log } from '../base/log'
import { bridge } from '../base/phone-app'
import { slot } from '../base/slots'
import { NEEDS_SAME_USER } from './calls'
import { Gate } from './gate'
import type { CallOptions, Handler, Subscription } from './types'

declare module '../base/slots' {
  interface Slots {
    /** Starts the gate's connection; does its work once. */
    gateConnect(): void
    /** Shows what a reply of the game service asks for: notices, windows, jumps. */
    showResponse(reply: Readonly<Record<string, unknown>>): void
  }
}

export interface ShowOptions {
  /** The caller shows the reply itself. */
  quiet?: boolean | undefined
}

/** A call that the service refused with words for the user. */
const REFUSAL = /^REPLY error:\s*(\S.*)/is

/** No connection, no answer, or a gate that does not reach the game service itself. */
const GIVEN_UP =
  /^gate: (?:call timed out|not connected|connection lost|connected but not authenticated)|service is not connected/i

/** The user's own commands survive a lost connection, and are worth waiting for. */
const OWN_COMMAND: CallOptions = { retry: true, timeoutMs: 60_000 }

/** The gate with what this application adds: it connects on first use and knows the game service's commands. */
export class GameGate extends Gate {
  /** How often the window has lost the focus; the service judges by it who is at the table. */
  focusLosses = 0

  override subscribe(spec: string, handler: Handler): Subscription {
    if (!spec.startsWith('_')) slot('gateConnect')?.()
    return super.subscribe(spec, handler)
  }

  override async call(method: string, args?: unknown, options: CallOptions = {}): Promise<unknown> {
    slot('gateConnect')?.()
    const owner = options.owner ?? (options.allowAnonymous ? undefined : env.UIN)
    // The page may know its user before the gate does: a call in that name waits for the sign-in. Until then the gate
    // would do it for nobody, or for the guest who was here before.
    const isTooEarly = () => this.uid === undefined || (this.uid !== owner && this.isSigningIn)
    const mayGo = () => this.isOnline && (owner === undefined || !isTooEarly())
    const isOrphan = () => owner !== undefined && owner !== env.UIN
    const mustWait = !mayGo()
    if (mustWait) await this.until(() => mayGo() || isOrphan())
    const isOther = mustWait && owner !== undefined && (this.uid ?? owner) !== owner
    if (isOrphan() || isOther) throw new Error(`gate: ${NEEDS_SAME_USER}`)
    return super.call(method, args, { ...options, owner })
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
   * A command of the table or lobby in the user's name: "type=sit item=game_31". It is never lost and never done twice.
   * `automatic` commands are sent by the client itself. Gives the reply, {ok: false, error} when it failed,
   * false when nobody is signed in.
   */
  async play(command: string, automatic = false, { quiet }: ShowOptions = {}): Promise<unknown> {
    if (!env.UIN || !command) return false
    const now = this.clock.now()
    const state = automatic ? `interacted=${Math.max(0, now - env.lastInteractTime)}` : `focus=${this.focusLosses}`
    if (!automatic) env.lastInteractTime = now
    const text = `${command} ${state}${bridge() ? ' app=1' : ''}`
    try {
      return show(await this.call(`ludrano.PLAY ${text}`, null, automatic ? {} : OWN_COMMAND), quiet)
    } catch (failure) {
      const error = messageOf(failure)
      log(`sendPlay: ${text} failed — ${error}`)
      showRefusal(error, quiet)
      if (!automatic && !quiet) showGivenUp(error)
      return { ok: false, error }
    }
  }

  /** A command to the service's `verb` ("DO" unless given). Gives the reply, null when it failed. */
  async do(command: string, verb = 'DO', { quiet }: ShowOptions = {}): Promise<unknown> {
    try {
      return show(await this.call(`ludrano.${verb} ${command}`), quiet)
    } catch (failure) {
      const error = messageOf(failure)
      log(`do: ${verb} ${command} failed — ${error}`)
      showRefusal(error, quiet)
      if (!quiet) showGivenUp(error)
      return null
    }
  }

  /** A record of the signed-in user's public topic. */
  getMy(record?: string): unknown {
    return env.UIN ? this.get(record ? `user_${env.UIN}.${record}` : `user_${env.UIN}`) : undefined
  }
}

function show(reply: unknown, quiet: boolean | undefined): unknown {
  if (!quiet && reply !== null && typeof reply === 'object') {
    slot('showResponse')?.(reply as Readonly<Record<string, unknown>>)
  }
  return reply
}

function showRefusal(text: string, quiet: boolean | undefined): void {
  const error = REFUSAL.exec(text)?.[1]
  if (error && !quiet && !GIVEN_UP.test(text)) slot('showResponse')?.({ error })
}

/** Tells the user of a command that found no service, or no answer. */
export function showGivenUp(failure: string): void {
  if (GIVEN_UP.test(failure)) slot('showResponse')?.({ error: '{Noanswertryagain}' })
}
