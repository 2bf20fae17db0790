import { deployment } from '../base/deployment'
import { generateUUID } from '../base/identity'
import { coreParams } from '../base/params'
import type { Storage, TabKeys } from '../base/storage'

declare module '../base/storage' {
  interface TabKeys {
    /** What the provider must give back: the answer to a request that this tab has made, and no other. */
    providerstate: string
  }
}

const AUTHORIZATION = 'https://accounts.google.com/o/oauth2/v2/auth'
const RETURN_PATH = '/googleauth'

/** Where to send a person who signs in with Google; undefined where the edition has no such sign-in. */
export function providerAddress(tab: Storage<TabKeys>, origin: string): string | undefined {
  const { webClientId } = coreParams()
  if (!webClientId) return undefined
  const state = generateUUID()
  tab.set('providerstate', state)
  const url = new URL(deployment.google?.authorizationAddress ?? AUTHORIZATION)
  url.search = new URLSearchParams({
    client_id: webClientId,
    redirect_uri: origin + RETURN_PATH,
    response_type: 'token',
    scope: 'openid email profile',
    state,
  }).toString()
  return url.href
}

/** The sign-in request of a person who comes back from the provider. A link that somebody else made is none. */
export function readReturn(path: string, hash: URLSearchParams, tab: Storage<TabKeys>): object | undefined {
  if (path !== RETURN_PATH) return undefined
  const expected = tab.get('providerstate')
  tab.remove('providerstate')
  if (!hash.get('access_token') || !expected || hash.get('state') !== expected) return undefined
  return { provider: 'google', type: 'online', result: Object.fromEntries(hash) }
}
