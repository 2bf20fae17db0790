import { env } from './env'
import { log } from './log'
import type { Storage, StoredKeys, TabKeys } from './storage'
import { decoded } from './text'

declare module './storage' {
  interface StoredKeys {
    invitations_known: string
    launches: string
  }
  interface TabKeys {
    GUESTUIN: string
    loggedUUID: string
    lastbutton: string
  }
}

const UUID_FORM = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i

export const isUUID = (text: unknown): text is string => typeof text === 'string' && UUID_FORM.test(text)

/** The 32 digits of a random version-4 UUID; `crypto.randomUUID` is missing on pages without a secure scheme. */
export function fastUUID(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}

export const generateUUID = (): string => fastUUID().replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')

/** The decoded value of a cookie. */
export function readCookie(name: string, cookies: string = document.cookie): string | undefined {
  const found = cookies.split('; ').find(cookie => cookie.startsWith(`${name}=`))
  if (found === undefined) return undefined
  return decoded(found.slice(name.length + 1))
}

export interface IdentitySources {
  stored: Storage<StoredKeys>
  tab: Storage<TabKeys>
  query: URLSearchParams
  cookies: string
  writeCookie(cookie: string): void
}

/** Finds out who this device is. Gives the id of whoever was signed in here. */
export function readIdentity({ stored, tab, query, cookies, writeCookie }: IdentitySources): string | undefined {
  // It goes into a cookie and into the gate's lines.
  env.UUID = /^[\w-]+$/.exec(stored.get('UUID') ?? '')?.[0] ?? ''
  const known = stored.json('invitations_known')
  env.invitationsKnown = new Set(Array.isArray(known) ? known.filter(code => typeof code !== 'object').map(String) : [])
  if (!env.UUID) {
    env.UUID = generateUUID()
    stored.set('UUID', env.UUID)
    log(`Generated UUID is ${env.UUID}`)
  }
  writeCookie(`uuid=${env.UUID}; path=/; samesite=lax`)
  if (tab.keys().length === 0) stored.set('launches', String((Number(stored.get('launches')) || 0) + 1))

  env.APP = query.get('app') ?? undefined
  env.AUTH = query.get('authorization') || readCookie('authorization', cookies) || undefined
  if (env.AUTH) tab.set('authorization', env.AUTH)
  else env.AUTH = tab.get('authorization') || undefined
  const user = env.AUTH?.split(':')[0] || undefined
  log(`Readed AUTH: ${env.AUTH && `${user}:…`}`)

  env.GUESTUIN = user ?? tab.get('GUESTUIN')
  // Guests of a device are known by a UUID: they have no account to act for.
  const isAccount = user !== undefined && Number(user) !== 0 && !Number.isNaN(Number(user))
  if (!isAccount) env.AUTH = undefined
  const uid = (isAccount ? user : tab.get('loggedUUID')) || undefined
  env.myself = { uin: uid, _reason: 'INIT' }
  env.lastButton = tab.get('lastbutton')
  tab.remove('lastbutton')
  return uid
}
