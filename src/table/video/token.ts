import { numberOf, recordOf } from '../../gate/read'

/** A token must outlast the time that connecting takes, in seconds. */
const MARGIN = 10

export function tokenPayload(token: string): Readonly<Record<string, unknown>> | null {
  try {
    const bytes = atob((token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/'))
    return recordOf(JSON.parse(new TextDecoder().decode(Uint8Array.from(bytes, byte => byte.charCodeAt(0)))))
  } catch {
    return null
  }
}

export function isTokenExpired(token: string, now: number): boolean {
  const payload = tokenPayload(token)
  return !payload || (numberOf(payload.exp) ?? Number.POSITIVE_INFINITY) < now / 1000 + MARGIN
}

export const isViewerToken = (token: string): boolean => recordOf(tokenPayload(token)?.video).canPublish === false
