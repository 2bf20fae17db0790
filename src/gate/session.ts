import { Bus } from '../base/bus'
import { env } from '../base/env'
import { isUUID } from '../base/identity'
import { log } from '../base/log'
import { slot } from '../base/slots'
import { stored } from '../base/storage'
import { mapOf, recordOf } from './read'

declare module '../base/bus' {
  interface BusEvents {
    /** The user who was signed in no longer is. The session may already be another user's. */
    loggedout: undefined
    loggedin: undefined
    /** Something of the session changed, perhaps only its details. */
    sessionchanged: undefined
  }
}
declare module '../base/storage' {
  interface StoredKeys {
    /** The last user who signed in on this device with a name. */
    lastUid: string
    /** The last anonymous user of the hosted sign-in. */
    lastAnonUid: string
  }
}
declare module '../base/slots' {
  interface Slots {
    /** The hosted sign-in's own record, while there is one. */
    supaAuth(): { profileId?: string } | null | undefined
    /** The person record of the sign-in by name. */
    ME(): { type?: string } | null | undefined
  }
}

/** "socket": by name or device; "supa": by the hosted service; "cache": remembered, not confirmed yet. */
export type SessionProvider = 'socket' | 'supa' | 'cache'

/** What the sign-in chains know of the person who signed in. */
export interface SignedIn {
  uid?: string | undefined
  /** The person's record as the sign-in gave it. */
  info?: Readonly<Record<string, unknown>> | undefined
  provider?: SessionProvider | undefined
  /** The sign-in chain's own record. */
  raw?: SignInRecord | undefined
  profileId?: string | undefined
  personId?: string | undefined
}

export interface SignInRecord {
  /** "uuid": a guest known by the device. */
  type?: string
  guest?: unknown
  /** The hosted account. */
  user?: { is_anonymous?: boolean; app_metadata?: { provider?: string; role?: string } }
}

/** The user's private records and own public ones, by record name, as the gate last told them. */
export interface DynamicRecords {
  /** Ids of the user's registrations. */
  regers?: unknown
  /** Running games; `playsOf` reads them. */
  plays?: unknown
  [record: string]: unknown
}

/** The user's running games by their items: {"game_31":{"game":"cards.BRIDGE"}}. The service may say "31" for "game_31". */
export const playsOf = (value: unknown): Readonly<Record<string, unknown>> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).map(([key, entry]) => [/^\d+$/.test(key) ? `game_${key}` : key, entry]),
  )

export interface Session extends SignedIn {
  /** The remembered id is an anonymous one, and no sign-in has come yet. */
  anonCached?: boolean | undefined
  readonly dynamic: DynamicRecords
  isReged(id: string | number): boolean
  isPlaying(id: string | number): boolean
}

/**
 * Who is signed in. Read it anywhere; only this file changes it. An id without a provider is only what the page was
 * opened with.
 */
export const session: Session = {
  dynamic: newDynamic(),
  isReged: id => mapOf(session.dynamic.regers).has(String(id)),
  isPlaying: id => {
    const plays = playsOf(session.dynamic.plays)
    return Object.hasOwn(plays, String(id)) || Object.hasOwn(plays, `game_${id}`)
  },
}

/**
 * Takes the last user of this device, with what is known of them, so that own records show before the sign-in is
 * confirmed. Once, at start.
 */
export function restoreSession(known: Pick<SignedIn, 'uid' | 'info' | 'raw'> = {}): void {
  const lastUid = stored.get('lastUid')
  const uid = lastUid || stored.get('lastAnonUid')
  if (!uid) return
  setUid(uid, 'remembered')
  session.provider = 'cache'
  if (uid === known.uid) Object.assign(session, { info: known.info, raw: known.raw })
  if (!lastUid) session.anonCached = true
}

/** Changes the user's id alone: when the page opens, and for pages around the client. */
export function setUid(id: string | undefined, reason: string): void {
  const uid = isUUID(id) ? id.toLowerCase() : id || undefined
  if (uid === session.uid) return
  log(`UIN: ${session.uid} -> ${uid} [${reason}]`)
  session.uid = uid
}

/** Who had signed in by now, not only was here when the page was opened. */
const signedIn = () => (session.provider ? session.uid : undefined)

export function login(fields: SignedIn): void {
  const { uid, info, provider, raw, profileId, personId } = fields
  const former = signedIn()
  const isNew = uid !== former || !session.provider || session.provider === 'cache'
  if (former && uid !== former) {
    Bus.delay('loggedout')
    // The new user's first records may have come before this call.
    if (dynamicOwner !== uid) clearDynamic()
  }
  setUid(uid, provider ?? 'login')
  Object.assign(session, { info, provider, raw, profileId, personId, anonCached: undefined })
  rememberUser()
  if (isNew) Bus.delay('loggedin')
  Bus.delay('sessionchanged')
}

export function logout(): void {
  const former = signedIn()
  setUid(undefined, 'logout')
  const nobody = { info: undefined, provider: undefined, raw: undefined, anonCached: undefined }
  Object.assign(session, nobody, { profileId: undefined, personId: undefined })
  stored.remove('lastUid')
  stored.remove('lastAnonUid')
  clearDynamic()
  Bus.delay('sessionchanged')
  if (former) Bus.delay('loggedout')
}

/** The user is an anonymous account of the hosted sign-in. */
export function isAnon(): boolean {
  if (session.anonCached && !session.raw) return true
  const account = session.raw?.user
  return !!account?.is_anonymous || account?.app_metadata?.provider === 'anonymous'
}

/** The user has no account with a name: plays as a guest of the device, anonymously, or not at all. */
export function isGuest(): boolean {
  if (signedIn()) return isAnon() || session.raw?.type === 'uuid' || !!session.raw?.guest
  if (slot('supaAuth')?.()) return false
  return !session.uid || slot('ME')?.()?.type === 'uuid'
}

/** Whose it is what is done here now. A guest has no name: what they leave goes with whoever signs in, maybe they themselves. */
export const person = (): string | undefined => (isGuest() ? undefined : session.uid)

/** Tells later whether whoever asks for something now is still here: what comes of it is shown to nobody else. */
export function asker(): () => boolean {
  const by = person()
  return () => by === undefined || by === session.uid
}

export function isAdmin(): boolean {
  return env.LOCALTEST || session.raw?.user?.app_metadata?.role === 'admin'
}

export function isMe(id: string | number | null | undefined): boolean {
  if (id === null || id === undefined || id === '') return false
  return session.uid === String(id)
}

export function myProfileId(): string | undefined {
  return session.profileId || slot('supaAuth')?.()?.profileId
}

function newDynamic(): DynamicRecords {
  return { regers: new Map() }
}

/** Whose records `dynamic` holds, when the gate filled it. */
let dynamicOwner: string | undefined

function clearDynamic(): void {
  for (const record of Object.keys(session.dynamic)) delete session.dynamic[record]
  Object.assign(session.dynamic, newDynamic())
  dynamicOwner = undefined
}

/** Keeps a record of the user `owner`; records of a former user are dropped first. */
export function fillDynamic(owner: string | undefined, record: string, value: unknown): void {
  if (owner !== undefined && owner !== dynamicOwner) {
    if (dynamicOwner !== undefined) clearDynamic()
    dynamicOwner = owner
  }
  session.dynamic[record] = value
}

function rememberUser(): void {
  const anonymous = isAnon()
  if (anonymous || session.uid) stored.remove(anonymous ? 'lastUid' : 'lastAnonUid')
  if (session.uid) stored.set(anonymous ? 'lastAnonUid' : 'lastUid', session.uid)
}
