import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { eventStatus } from '../../base/latches'
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { fillSlot, slot } from '../../base/slots'
import { stored } from '../../base/storage'
import { textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { loadModule } from '../../runtime/modules/loader'
import { tellReports } from '../../runtime/reports/facts'
import { API } from '../commands/api'
import { showResponse } from '../commands/show-response'
import { startKeys } from '../keys'
import { followIdentity } from '../me/identity'
import { followGateUser } from '../me/owner'
import { isClubPayer, paysKnown } from '../me/payments'
import { startPresence } from '../me/presence'
import { followMyRecords } from '../me/records'
import { signout } from '../me/sign-in'
import { followMyTopics, followService } from '../me/topics'
import { followAliases, loadAliases } from '../places/aliases'
import { goBack } from '../places/back'
import { followReloads } from '../places/location'
import { core } from '../state'
import { User } from '../users/user'
import { readStartAddress, startLobby } from './address'
import { checkStartActions } from './runner'

declare module '../../base/slots' {
  interface Slots {
    /** Starts the sign-in of the page; does its work once. */
    firstAuth(): void
  }
}
declare module '../../base/storage' {
  interface StoredKeys {
    /** The address that led to the first visit of this browser. */
    firstreferrer: string
    signingUP: string
  }
}
declare module '../../base/bus' {
  interface BusEvents {
    /** What the page was given by the server before the client loaded. */
    fromserver: unknown
  }
}
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    /** Proposals of new features: loading it is enough. */
    'mods/propose': unknown
  }
}
declare global {
  interface Window {
    ludData?: unknown
  }
}

const PROPOSE_MS = 20_000

/** Answers what lower floors ask of the core; before anything is shown. */
export function answerSlots(): void {
  fillSlot('API', API)
  fillSlot('showResponse', showResponse)
  fillSlot('coreState', () => core)
  fillSlot('goBackInCore', goBack)
  fillSlot('signout', signout)
  fillSlot('paysNothing', () => paysKnown() && !isClubPayer())
  fillSlot(
    'namedRecord',
    (origin, wanted = true) => User.get(origin) ?? ((wanted && /\d/.test(origin) && User.set(origin)) || undefined),
  )
  tellReports('vt_uname', () => User.getNick(session.uid))
  Bus.on('phrasescame', () => User.phrasesCame())
}

/** Starts the core: from here on it follows the service, the user and the page. Called once by `boot/`. */
export function startCore(): void {
  void loadModule('mods/links')
  loadAliases()
  startPresence()
  startKeys()
  core.lang = document.documentElement.lang.toLowerCase() || 'ru'
  followGateUser()
  followAliases()
  followReloads()
  followMyRecords()
  followMyTopics()
  followConnection()
  takeServerInput()
  noteReferrer()
  if (document.readyState === 'complete') onload()
  else window.addEventListener('load', onload, { once: true })
  followIdentity()
  followService()
  if (!bridge()) slot('firstAuth')?.()
  if (env.DEBUG) systemClock.after(PROPOSE_MS, () => void loadModule('mods/propose'))
}

/** Links that start a lesson or a replay wait for the connection. */
function followConnection(): void {
  // The page's early socket is often open by now.
  eventStatus('connected', env.ISCONNECTED)
  Bus.on('connected', () => eventStatus('connected', true))
  Bus.on('disconnected', () => eventStatus('connected', false))
}

function takeServerInput(): void {
  if (window.ludData === undefined || window.ludData instanceof Element) return
  log(`STORED INPUT ${JSON.stringify(window.ludData)}`)
  Bus.fire('fromserver', window.ludData)
}

function noteReferrer(): void {
  log(`Referrer is ${document.referrer}, apptype is ${textOf(core.params.apptype) ?? 'web'}`)
  const signup = stored.get('signingUP')
  if (signup) log(`Stored Signup ${signup}`)
  if (bridge()) return
  core.firstReferrer = stored.get('firstreferrer')
  if (core.firstReferrer !== undefined) return
  core.firstReferrer = document.referrer
  stored.set('firstreferrer', document.referrer)
}

/** What needs the whole page: the place where it was opened, and what the address asks for. */
function onload(): void {
  log('Core: onload')
  // Chats have a store of their own by now; these keys only fill the space.
  for (const key of stored.keys()) if (/^chat(param)?_/.test(key)) stored.remove(key as 'signingUP')
  readStartAddress(location, document.body)
  void startLobby()
  checkStartActions()
}
