/*
 * Reads a token's payload to judge how long it is still good and whether its holder may publish.
 */
import { numberOf, recordOf } from '../../gate/read'
import { payloadOf } from '../../gate/token'

/** A token must outlast the time that connecting takes, in seconds. */
const MARGIN = 10

export const tokenPayload = (token: string): Readonly<Record<string, unknown>> | null => payloadOf(token) ?? null

export function isTokenExpired(token: string, now: number): boolean {
  const payload = tokenPayload(token)
  // An exp 9 seconds ahead counts as expired, one 11 seconds ahead does not; a missing payload
  // always does.
  return !payload || (numberOf(payload.exp) ?? Number.POSITIVE_INFINITY) < now / 1000 + MARGIN
}

export const isViewerToken = (token: string): boolean => recordOf(tokenPayload(token)?.video).canPublish === false
