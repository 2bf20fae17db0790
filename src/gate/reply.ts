/** What became of a command to the game service. */
import { slot } from '../base/slots'
import { readText } from './read'
import type { Reply } from './types'

declare module '../base/slots' {
  interface Slots {
    /** Carries out what a reply of the game service asks for: notices, windows, jumps. Quietly: without its error. */
    showResponse(reply: Reply, isQuiet?: boolean): void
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

export const readReply = (value: unknown): Reply =>
  value !== null && typeof value === 'object' ? (value as Reply) : { word: readText(value) }

/** The reply that stands for a failed call. */
export function failedReply(failure: string): Reply {
  const words = GIVEN_UP.test(failure) ? undefined : REFUSAL.exec(failure)?.[1]
  return { ok: false, failure, ...(words && { error: words }) }
}

/** The service said no, or the command did not get there. Whoever says yes may leave `ok` out. */
export const isRefusal = (reply: Reply | undefined): boolean =>
  reply !== undefined && (reply.ok === false || Boolean(reply.error || reply.errcode))

/** No answer came: the command may have been done all the same. */
export const isUnanswered = (reply: Reply): boolean => GIVEN_UP.test(reply.failure ?? '')

export const tellsOutage = (reply: Reply): boolean => OUTAGE.test(reply.failure ?? readText(reply.error))

/** Shows the user all that came of a command, also that no answer did. */
export function showReply(reply: Reply): void {
  slot('showResponse')?.(isUnanswered(reply) ? { error: '{Noanswertryagain}' } : reply)
}
