import { Bus } from '../base/bus'
import { systemClock } from '../base/clock'
import { env } from '../base/env'
import { readCookie } from '../base/identity'
import { coreParams } from '../base/params'
import { stored, tabStored } from '../base/storage'
import { API } from '../core/commands/api'
import { setAuth } from '../core/me/identity'
import { authCompleted, checkAuth } from '../core/me/sign-in'
import { bodyParams } from '../core/start/address'
import { core } from '../core/state'
import { User } from '../core/users/user'
import { commandLine } from '../gate/protocol/command-line'
import { recordOf } from '../gate/read'
import { wsGate } from '../gate/ws-gate'
import { getBrowserName } from '../runtime/client-pages'
import { switchMirrorOnNetworkFail } from '../runtime/connection/mirror-domains'
import { askConfirm, leaveWindows, toast } from '../runtime/kit/windows'
import { readReturn } from './provider'
import type { SignInWorld, StartPage } from './world'

const COOKIE = 'authorization'

/** The sign-in's surroundings on the page. */
export const livePage: SignInWorld = {
  clock: systemClock,
  stored,
  tab: tabStored,
  gate: wsGate,
  async api(path, fields) {
    const reply = await API(path, { ...deviceFields(), ...fields }, 'internal')
    if (!reply) await switchMirrorOnNetworkFail()
    return reply
  },
  keep: setAuth,
  accept(reply) {
    Bus.fire('authjson', reply)
    if (reply.head) void User.update(recordOf(reply.head))
  },
  command: type => wsGate.sendCommand(commandLine(type), { shows: 'effects' }),
  writeCookie(value) {
    if (value !== undefined && !location.hostname.startsWith('www.')) return
    const expires = new Date()
    expires.setMonth(expires.getMonth() + 1)
    const life = value === undefined ? 'max-age=-1' : `expires=${expires.toUTCString()}`
    // biome-ignore lint/suspicious/noDocumentCookie: the service reads this one, and every browser can write it so
    document.cookie = `${COOKIE}=${encodeURIComponent(value ?? '')}; secure; path=/; samesite=lax; ${life}`
  },
  tell: text => toast(text, 'long'),
  ask: question => askConfirm(question),
  offer: () => void checkAuth(),
  left: leaveWindows,
  completed: authCompleted,
}

/** What tells the service more of the device than every request does. */
function deviceFields(): object {
  const referrer = URL.parse(core.firstReferrer ?? '')
  return {
    invitations: [...env.invitationsKnown],
    ...(referrer && { firstreferrer: encodeURIComponent(referrer.origin + referrer.pathname) }),
    recentinteract: Date.now() - env.lastInteractTime,
    browser: getBrowserName(),
  }
}

/** Paths that lead to the sign-in and name no place of the client. */
const OWN_PATHS = ['/googleauth', '/register']

/** Reads how the page was opened, and leaves the address to the lobby. At start: the lobby writes its own places. */
export function readStartPage(): StartPage {
  const path = location.pathname
  if (OWN_PATHS.includes(path)) history.replaceState(history.state, '', `/${location.search}`)
  return {
    confirmkey: env.GETparams.get('confirmkey') ?? undefined,
    provided: readReturn(path, env.hashParams, tabStored),
    cookie: readCookie(COOKIE),
    params: { ...coreParams(), ...bodyParams(document.body) },
  }
}
