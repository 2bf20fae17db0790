import { numberOf, recordOf } from './read'
import type { TokenSource } from './types'

/** A token for a log: its beginning tells two apart and lets nobody in. */
export function masked(token: TokenSource | null | undefined): string {
  if (typeof token === 'function') return '(fn)'
  if (typeof token !== 'string') return '(none)'
  return token.length > 8 ? `${token.slice(0, 8)}…` : '…'
}

/** Whether a token "<head>.<payload>.<signature>" has ended by then. An unreadable one is left for the service to judge. */
export function expiresBy(token: string, time: number): boolean {
  const exp = numberOf(payloadOf(token)?.exp)
  return exp !== undefined && exp * 1000 < time
}

/** Whether the token can be read and has not ended. */
export function isAlive(token: string, now: number): boolean {
  const payload = payloadOf(token)
  const exp = numberOf(payload?.exp)
  return payload !== undefined && (exp === undefined || exp * 1000 > now)
}

/** What the middle part of a signed token says; undefined when it is no such token. */
export function payloadOf(token: string): Readonly<Record<string, unknown>> | undefined {
  try {
    const bytes = atob((token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/'))
    const payload: unknown = JSON.parse(new TextDecoder().decode(Uint8Array.from(bytes, byte => byte.charCodeAt(0))))
    return payload !== null && typeof payload === 'object' ? recordOf(payload) : undefined
  } catch {
    return undefined
  }
}
