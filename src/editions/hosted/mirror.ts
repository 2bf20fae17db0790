import type { AuthChangeEvent, Session } from '@supabase/auth-js'
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { stored, tabStored } from '../../base/storage'
import { User } from '../../core/users/user'
import { recordOf, textOf } from '../../gate/read'
import { isAnon, isGuest, login, logout, type SignInRecord, session } from '../../gate/session'
import { leaveWindows } from '../../runtime/kit/windows'
import type { Supabase } from './client'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1" once somebody with a real account was signed in on this device. */
    supa_hadaccount: string
    /** "1" after the user has signed out, until somebody signs in: other tabs hear only that the session is over. */
    supa_signedout: string
  }
  interface TabKeys {
    /** "1" after the first return with "already registered". */
    supa_relogin: string
  }
}

interface SupaAuth {
  uid: string
  profileId: string
  personId: string | undefined
  session: Session
  email: string | undefined
  info: Record<string, unknown>
}

let current: SupaAuth | undefined

export const supaAuth = (): SupaAuth | undefined => current

export const hadAccount = (): boolean => stored.get('supa_hadaccount') === '1'

export const hasSignedOut = (): boolean => stored.get('supa_signedout') === '1'
export const noteSignOut = (): boolean => stored.set('supa_signedout', '1')

/** Makes the page's session say what the hosted one says. */
export function mirrorSession(event: AuthChangeEvent, hosted: Session | null): void {
  log(`supa: auth event ${event}`)
  if (event === 'TOKEN_REFRESHED') log('supa: the token was refreshed')
  if (hosted) enter(hosted)
  // The user whom the device remembers may have no session any more.
  else if (event === 'SIGNED_OUT' || session.provider === 'cache') leave()
  Bus.delay('initmyself')
}

function enter(hosted: Session): void {
  const { id, email, is_anonymous, app_metadata, user_metadata: info } = hosted.user
  const personId = textOf(app_metadata.person_id) || undefined
  const uid = personId ?? id
  current = { uid: id, profileId: id, personId, session: hosted, email, info }
  stored.remove('supa_signedout')
  const wasAnonymous = uid === session.uid && isAnon()
  login({ uid, profileId: id, personId, info, provider: 'supa', raw: hosted as SignInRecord })
  document.body.classList.toggle('loggedin', !isGuest())
  if (is_anonymous) log('supa: session is ANONYMOUS')
  else {
    stored.set('supa_hadaccount', '1')
    tabStored.remove('supa_relogin')
    // What this page knows of the account is still the guest's.
    if (wasAnonymous) User.set(uid)?.fetch()
  }
}

export function leave(): void {
  log('supa: loggedout')
  if (!isGuest()) leaveWindows()
  current = undefined
  logout()
  tabStored.remove('loggedUUID')
  document.body.classList.remove('loggedin')
}

/** With whom the user played lately. */
export async function loadRecent(client: Supabase): Promise<void> {
  const { uid } = session
  const { data, error } = await client.call('auth_recent_get')
  if (error) return error.anonymous ? undefined : log(`supa: recent failed: ${error.detail ?? error.message}`)
  const reply = recordOf(data)
  if (!reply.ok) return log(`supa: recent refused: ${reply.error}`)
  if (uid !== session.uid) return
  session.recent = reply.data ?? {}
  log(`supa: recent ${Object.keys(recordOf(session.recent)).join()}`)
  Bus.fire('recent')
}
