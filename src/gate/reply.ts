/** What became of a command to the game service. */
import type { Scope } from '../base/scope'
import { slot } from '../base/slots'
import { readText, recordOf } from './read'
import type { Reply } from './types'

declare module '../base/slots' {
  interface Slots {
    /**
     * Carries out what a reply of the game service asks for: notices, windows, jumps. Quietly: without its error. `from`
     * is the place where it was asked for, `within` the moment that it is about.
     */
    showResponse(reply: Reply, isQuiet?: boolean, from?: Scope, within?: Scope): void
  }
}

/** A call that the service refused with words for the user. */
const REFUSAL = /^REPLY error:\s*(\S.*)/is

/** The gate does not reach the game service. */
const OUTAGE = /service is not connected/i

/** No connection, no answer, no sign-in in time, or no service behind the gate. */
const GIVEN_UP = RegExp(
  `^gate: (?:call timed out|not connected|connection lost|connected but|call needs a|the user who)|${OUTAGE.source}`,
  'i',
)

/** With one of these a reply asks the user for something first: nothing has been done. */
const CONDITIONS = 'error errcode confirm needcrells needloots badloots paygame money minmoney needfixfio'.split(' ')

/** Whoever says yes may leave `ok` out, or say nothing at all. Here it is filled in: callers may rely on it. */
export function readReply(value: unknown): Reply {
  if (value === null || typeof value !== 'object') {
    const word = readText(value)
    return word ? { word } : { ok: true, word }
  }
  const reply = value as Reply
  if (reply.ok !== undefined || Array.isArray(value)) return reply
  return { ...reply, ok: !(CONDITIONS.some(name => reply[name]) || recordOf(reply.crells).need) }
}

/** The reply that stands for a failed call. */
export function failedReply(failure: string): Reply {
  const words = GIVEN_UP.test(failure) ? undefined : REFUSAL.exec(failure)?.[1]
  return { ok: false, failure, ...(words && { error: words }) }
}

/** The service said no, or the command did not get there. A solo table gives no reply and refuses nothing. */
export const isRefusal = (reply: Reply | undefined): boolean =>
  reply !== undefined && (reply.ok === false || Boolean(reply.error || reply.errcode))

/** No answer came. */
export const isUnanswered = ({ failure = '' }: Pick<Reply, 'failure'>): boolean => GIVEN_UP.test(failure)

/** No answer came to a command that was sent: it may have been done all the same. */
export const mayBeDone = ({ failure = '' }: Pick<Reply, 'failure'>): boolean =>
  /^gate: (?:call timed out|connection lost|withdrawn without)/.test(failure)

/** It was not sent: what it was for had ended, which the user sees. */
export const isWithdrawn = ({ failure = '' }: Pick<Reply, 'failure'>): boolean => failure.startsWith('gate: withdrawn:')

export const tellsOutage = (reply: Reply): boolean => OUTAGE.test(reply.failure ?? readText(reply.error))

/** Where the user was who has asked for this: one that its sender shows later is still for them there. */
export const askedFrom = new WeakMap<object, Scope>()

/** Shows the user all that came of a command, also that no answer did. */
export function showReply(reply: Reply, from?: Scope, within?: Scope): void {
  slot('showResponse')?.(isUnanswered(reply) ? { error: '{Noanswertryagain}' } : reply, false, from, within)
}
