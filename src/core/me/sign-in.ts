import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { hasHostedSignIn } from '../../base/params'
import { bridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { isAnon, isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { loadModule } from '../../runtime/modules/loader'
import { API } from '../commands/api'

declare module '../../base/slots' {
  interface Slots {
    /**
     * Makes sure that somebody is signed in: offers the sign-in window, resolves when the chain is done.
     * "person": a guest asks for it too, to be somebody with a name.
     */
    checkAuth(reason: 'complete' | 'person'): Promise<unknown>
    /** Makes an anonymous hosted session where the edition has them. */
    ensureAnonymous(): Promise<void>
    clearAuthorization(reason: string): Promise<void> | void
  }
}
declare module '../../base/bus' {
  interface BusEvents {
    signin: undefined
    /** A reply asks for a signed-in person. */
    login: undefined
    signout: undefined
  }
}

/** So long a sign-out waits to be heard by the service. */
const PATIENCE_MS = 2000

let waiting: ((isCompleted: boolean) => void) | undefined

/** Makes sure a person is signed in; callers look at `session.uid` afterwards. */
export async function checkAuth(): Promise<unknown> {
  if (session.uid && (env.LOCALTEST || !isAnon())) return undefined
  return slot('checkAuth')?.('complete')
}

/** Whether somebody is there to act for, an anonymous session included. */
export async function ensureSession(): Promise<boolean> {
  if (session.uid) return true
  if (!hasHostedSignIn()) return false
  await slot('ensureAnonymous')?.()
  return Boolean(session.uid)
}

/** Resolves with true when the sign-in chain next completes a sign-in; with false when a later call takes its place. */
export function forceWaitAuth(): Promise<boolean> {
  dropWaitAuth()
  return new Promise(resolve => {
    waiting = resolve
  })
}

export function dropWaitAuth(): void {
  waiting?.(false)
  waiting = undefined
}

/** The sign-in chain tells that it has completed a sign-in. */
export function authCompleted(): void {
  waiting?.(true)
  waiting = undefined
}

/** Signs out and starts the page anew, so that nothing of the former user is left. */
export async function signout(): Promise<void> {
  const told = hasHostedSignIn() ? undefined : API('/signout', {}, 'internal')
  // At once: on a dead line the answer takes a minute, and whoever has pressed goes away.
  await slot('clearAuthorization')?.('/signout')
  // The reload would cut the request off.
  await Promise.race([told, sleep(PATIENCE_MS)])
  // The gate keeps a token for the tab, with which the new page would sign in again.
  wsGate.logout()
  // A reload would cut it off, and the next person could read them.
  await loadModule('mods/chat').then(
    chats => chats?.forgetUser(),
    () => log('The chats of who signed out may still be in the store'),
  )
  location.reload()
}

/** Store reviewers, and app users who are not signed in, see a reduced client. */
export const mayReview = (): boolean =>
  (session.uid !== undefined && session.uid === deployment.reviewAccount) || (bridge() !== null && !session.uid)

/** For what guests cannot do: who plays as one is asked to be somebody with a name. */
export const askForName = () => (isGuest() ? slot('checkAuth')?.('person') : checkAuth())

export function startSignIn(): void {
  Bus.on(['signin', 'login'], () => void askForName())
}
