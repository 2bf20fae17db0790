import { Bus } from '../base/bus'
import { systemClock } from '../base/clock'
import { hasHostedSignIn } from '../base/params'
import { fillSlot } from '../base/slots'
import { tabStored } from '../base/storage'
import { isGuestPlaying } from '../core/core'
import { core } from '../core/state'
import { isGuest, restoreSession, session } from '../gate/session'
import type { AuthEvent } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { signInChain } from './live'
import { checkAuthGuest, checkStartAction, clickMyself, completeAccount, offerAuthBox, offerSignIn } from './offer'
import { readStartPage } from './page'

declare module '../base/bus' {
  interface BusEvents {
    /** A feature needs a person who is signed in; with a reason, going on as a guest is offered too. */
    checkauth: 'check' | 'info' | undefined
  }
}

const GAME_LOOK_MS = 3000
let stopWaiting = () => {}

/** Takes over who is signed in on this device; a guest who plays keeps the seat until the table is left. */
function followDevice(): void {
  stopWaiting()
  if (isGuestPlaying()) stopWaiting = systemClock.after(GAME_LOOK_MS, followDevice)
  else signInChain.followDevice()
}

/**
 * The sign-in by name or device. Called once, before the core starts, which then begins it; editions with the hosted
 * sign-in have theirs.
 */
export function startAccounts(): void {
  if (hasHostedSignIn()) return
  const page = readStartPage()
  const known = signInChain.stored
  if (known) restoreSession({ uid: known.uid, info: known.info, raw: known })
  // Here the gate gets its tokens from this chain alone: the one that the tab has kept may be a former user's.
  tabStored.remove('gate:token')

  fillSlot('ME', () => core.auth)
  fillSlot('checkAuth', offerSignIn)
  fillSlot('checkAuthGuest', checkAuthGuest)
  fillSlot('clickMyself', clickMyself)
  fillSlot('clearAuthorization', reason => signInChain.forget(reason))
  fillSlot('restoreAuthorization', () => signInChain.restore())
  const hear = (event: AuthEvent) => signInChain.onAuth(event)
  fillSlot('firstAuth', () => {
    wsGate.on('auth', hear)
    void signInChain.begin(page)
  })

  // A page that comes back from the browser's cache has heard nothing meanwhile.
  for (const type of ['storage', 'pageshow']) addEventListener(type, followDevice)
  Bus.on('signout', () => void signInChain.signOut())
  Bus.on('checkauth', reason => void (reason ? offerAuthBox(reason) : offerSignIn('complete')))
  Bus.on('saveauthinfo', () => signInChain.store())
  Bus.on('loggedin', () => {
    void checkStartAction()
    void completeAccount()
  })
  Bus.on('sessionchanged', () => {
    document.body.classList.toggle('loggedin', session.uid !== undefined && !isGuest())
  })
}
