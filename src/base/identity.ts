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

function digitsOf(bytes: Uint8Array, version: number): string {
  bytes[6] = (bytes[6]! & 0x0f) | (version << 4)
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}

const withDashes = (digits: string) => digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')

/** The 32 digits of a random version-4 UUID; `crypto.randomUUID` is missing on pages without a secure scheme. */
export const fastUUID = (): string => digitsOf(crypto.getRandomValues(new Uint8Array(16)), 4)

export const generateUUID = (): string => withDashes(fastUUID())

/** Odd numbers without a pattern: each lane of the sum mixes the text in its own way. */
const LANES = [0x9e3779b1, 0x85ebca6b, 0xc2b2ae35, 0x27d4eb2f]

/** The UUID of a text, the same on every device. It tells texts apart and keeps none secret. */
export function uuidOf(text: string): string {
  const sums = LANES.map(lane => {
    let sum = lane
    for (const unit of [...text, '\n', '\n']) {
      sum = Math.imul(sum ^ unit.codePointAt(0)!, lane)
      sum ^= sum >>> 15
    }
    return sum
  })
  return withDashes(digitsOf(new Uint8Array(Int32Array.from(sums).buffer), 8))
}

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
