import { Bus } from '../base/bus'
import { systemClock } from '../base/clock'
import { env } from '../base/env'
import { log } from '../base/log'
import { coreParams } from '../base/params'
import { stored, tabStored } from '../base/storage'
import { dropWaitAuth, forceWaitAuth } from '../core/me/sign-in'
import { core } from '../core/state'
import { User } from '../core/users/user'
import { isGuest, session } from '../gate/session'
import { importTry, loadModule } from '../runtime/modules/loader'
import { cssInject } from '../runtime/styles'
import { signInChain } from './live'
import type { LoginWindow } from './login/window'
import { isDeviceGuest } from './reply'

declare module '../base/slots' {
  interface Slots {
    /** Makes a guest of this device where nobody is signed in; {force: true} comes from those who cannot do without. */
    checkAuthGuest(more?: object): Promise<void>
  }
}

const loadWindow = () => import('./login/window')
const loadAuthBox = () => import('./auth-box')
const loadCompletion = () => import('./complete')

/** By then the first screen is complete. */
const PREPARE_AFTER = 2000

/** The sign-in window, once it was needed. */
let form: LoginWindow | undefined

async function loadForm(): Promise<LoginWindow> {
  const { loginForm } = await importTry(loadWindow, 'sign-in window')
  return (form = loginForm())
}

/**
 * Makes sure that somebody is signed in; "person" also offers it to a guest, who then asks to be somebody with a name.
 * Callers look at `session.uid` afterwards: a window can be closed.
 */
export async function offerSignIn(reason: 'complete' | 'person'): Promise<void> {
  dropWaitAuth()
  if (await completeAccount()) return
  if (reason === 'complete') {
    const { auth } = core
    const isNamed = auth.uid && !isDeviceGuest(auth) && auth.info?.showname
    if (signInChain.isAsking || (isNamed && !auth.server)) {
      // Whoever has pressed something else since no longer waits for this.
      if (!(await forceWaitAuth()) || session.uid) return
    } else if (isNamed || (session.uid && env.AUTH)) return
  }
  // A guest who only looks at the window keeps identity and seat.
  if (!session.uid || !env.AUTH) signInChain.stopRenewing()
  await (await loadForm()).open()
  // What they are asked next would close as the former user's, before all have heard who is here.
  const told = Bus.next('sessionchanged')
  Bus.delay('sessionchanged')
  await told
  // What they go on with must not lie over it.
  await completeAccount()
}

/** Lets the user go on as whoever is here, or sign in. "check" asks a guest once in a tab; "info" shows the account. */
export async function offerAuthBox(reason: 'check' | 'info'): Promise<void> {
  dropWaitAuth()
  const isSettled = User.getNick(session.uid) && (!isDeviceGuest(core.auth) || tabStored.get('authoffered'))
  if ((reason === 'check' && isSettled) || (await completeAccount())) return
  const { showAuthBox } = await importTry(loadAuthBox, 'who is here')
  await showAuthBox(reason)
}

/** Has the window at hand before a guest wants it: the first press then waits for no network. */
export function prepareSignIn(): void {
  systemClock.after(PREPARE_AFTER, () => {
    if (!isGuest()) return
    loadWindow().catch(failure => log(`sign-in window not prepared: ${failure}`))
    void cssInject('login')
  })
}

/** Signs in as the guest of this device where nobody is signed in yet, else offers to sign in. */
export async function checkAuthGuest(more?: object): Promise<void> {
  if (session.uid) return
  await signInChain.enterAsGuest({ create: true, ...more })
  if (!session.uid) await offerSignIn('complete')
}

/** Asks for what the account still has to choose; whether there was anything. */
export async function completeAccount(mayLeave = false): Promise<boolean> {
  if (!core.auth.needselect) return false
  const completion = await importTry(loadCompletion, 'account completion')
  if (!completion.isIncomplete()) return false
  await completion.completeAccount(mayLeave)
  return true
}

/** A click on the own picture: the sign-up that is under way, the account, or the way to sign in. */
export async function clickMyself(): Promise<void> {
  if (isGuest() && (form?.isSigningUp || stored.get('signingUP'))) return offerSignIn('person')
  if (!core.auth.server) return offerSignIn('complete')
  if (await completeAccount(true)) return
  await (await loadModule('mods/team'))?.teamMember()
}

/** A page that was opened to sign up does so once it is known that nobody with a name is signed in. */
export async function checkStartAction(): Promise<void> {
  const params = coreParams()
  if (params.startAction !== 'register') return
  params.startAction = undefined
  if (!isGuest()) return
  await (await loadForm()).open(true)
}
