import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { deployment, gateAddress } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { coreParams, hasHostedSignIn } from '../../base/params'
import type { End } from '../../base/scope'
import { fillSlot, slot } from '../../base/slots'
import { stored, tabStored } from '../../base/storage'
import { supabaseReady } from '../../gate/hosted'
import { isAlive } from '../../gate/token'
import type { AuthEvent, Targets } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { GateIndicator } from './indicator'

declare module '../../base/bus' {
  interface BusEvents {
    /** The gate's socket has opened, or is gone. */
    connected: undefined
    disconnected: undefined
  }
}
declare module '../../base/storage' {
  interface StoredKeys {
    /** On a developer's test page: the token to sign in with, and the last one that worked. */
    testUserToken: string
    lastLoginToken: string
  }
}

const indicator = new GateIndicator(systemClock)
let isConnecting = false
let isHostedReady = false

/** The gate may now connect by itself, as soon as somebody needs it. Called once at start. */
export function startGate(): void {
  fillSlot('gateConnect', gateConnect)
}

/** Shows the state of the connection in places that were built just now. */
export const refreshGateProgress = (): void => indicator.apply()

/** Connects the gate, once a page; pages marked `data-nows` have none. */
export function gateConnect(): void {
  if (isConnecting || document.body.dataset.nows !== undefined) return
  isConnecting = true
  performance.mark('gate connect')
  chooseToken()
  followSocket()
  followAuth()
  followPage()
  showProgress()
  forgetDeadToken()
  wsGate.subscribe('server.full', value => log(`gate: server ${JSON.stringify(value)}`))
  wsGate.connect(targets(), { uuid: env.UUID })
}

/** Most editions sign in through their own chain, which calls `login` and `logout` of the gate. */
function chooseToken(): void {
  const token = env.LOCALTEST ? stored.get('testUserToken') : undefined
  const isHosted = hasHostedSignIn()
  if (token && isAlive(token, Date.now())) wsGate.login(token)
  else {
    if (token) log('gate: the test token is not alive — ignored, the hosted session is used instead')
    if (isHosted) wsGate.useSupabase(supabaseReady)
  }
  const ready = () => {
    isHostedReady = true
  }
  supabaseReady.then(ready, ready)
}

/** Marks the page as connected or not; one that is being left stays as it is. */
function showConnection(): void {
  if (env.UNLOAD) return
  document.body.classList.toggle('connected', env.ISCONNECTED)
  document.body.classList.toggle('disconnected', !env.ISCONNECTED)
}

function followSocket(): void {
  wsGate.on('open', () => {
    performance.mark('gate open')
    env.ISCONNECTED = true
    showConnection()
    Bus.fire('connected')
  })
  wsGate.on('close', () => {
    env.ISCONNECTED = false
    showConnection()
    Bus.fire('disconnected')
  })
  wsGate.on('orphanreply', ({ tag, issued, value }) => {
    if (!issued) slot('bugReport')?.(`gate: foreign REPLY tag=${tag}, ${value}`)
  })
}

function followAuth(): void {
  wsGate.on('auth', event => {
    if (event.ok) {
      performance.mark('gate auth')
      if (env.LOCALTEST) stored.set('lastLoginToken', event.token)
    } else {
      notSignedIn(event)
    }
  })
}

function notSignedIn({ error }: AuthEvent & { ok: false }): void {
  const isSignOut = error === 'signed out'
  if (!isSignOut && hasHostedSignIn() && !isHostedReady) {
    log(`gate: login failed (${error}) before supabase is ready — waiting for its token`)
  } else if (isSignOut) {
    Bus.fire('loggedout')
  } else {
    log(`gate: login failed (${error}), session intact — not a logout`)
  }
}

/** A page that is still there by then was not left: the link opened a mail or another app. */
const LEAVING = 2_000

function followPage(): void {
  let stopWaiting: End | undefined
  const setLeaving = (isLeaving: boolean) => {
    stopWaiting?.()
    env.UNLOAD = isLeaving
    indicator.apply()
    showConnection()
  }
  addEventListener('beforeunload', () => {
    setLeaving(true)
    stopWaiting = systemClock.after(LEAVING, () => setLeaving(false))
  })
  addEventListener('pagehide', () => setLeaving(true))
  addEventListener('pageshow', ({ persisted }) => persisted && setLeaving(false))
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') indicator.pageShown()
  })
}

function showProgress(): void {
  let former = wsGate.connPhase.phase
  wsGate.on('progress', state => {
    const { phase, detail, online } = state
    if (phase !== former)
      log(`# progress ${phase}${detail ? ` ${JSON.stringify(detail)}` : ''}${online ? ' (online)' : ''}`)
    former = phase
    indicator.follow(state)
  })
}

function forgetDeadToken(): void {
  const token = tabStored.get('gate:token')
  if (token && !isAlive(token, Date.now())) tabStored.remove('gate:token')
}

function targets(): Targets {
  if (env.LOCALTEST && location.hostname === 'localhost' && deployment.developerGate) return deployment.developerGate
  const { gate } = coreParams()
  const given = typeof gate === 'function' ? gate() : gate
  if (given) return given
  log('gate: coreParams.gate not set — falling back to www/_connect')
  return gateAddress(`www.${env.DOMAIN}`)
}
