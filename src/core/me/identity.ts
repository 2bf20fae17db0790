import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { phraseWith } from '../../base/text'
import { commandLine } from '../../gate/protocol/command-line'
import { numberOf, recordOf } from '../../gate/read'
import { isGuest, playsOf, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { core, type SignInReply } from '../state'
import { User } from '../users/user'
import { forgetFormerUser } from './owner'
import { forgetPaysRequest } from './payments'

declare module '../../base/bus' {
  interface BusEvents {
    /** The sign-in by name or device gave a reply. */
    authjson: SignInReply
    /** Whoever plays here as a guest signs in: nobody sits or waits in the guest's place any more. */
    guestleaves: undefined
  }
}

/** Keeps the reply of the sign-in by name or device, and what it says of the person. */
export function setAuth(reply: SignInReply): void {
  const { uid, id, long_token, info } = reply
  core.auth = reply
  core.authTime = Date.now()
  env.AUTH = uid && long_token ? `${uid}:${long_token}` : undefined
  if (info) core.mycrells.value = numberOf(info.crells) ?? 0
  log(`Core auth set: ${JSON.stringify(reply)}`)
  if (!uid || !info?.showname) return
  const user = User.set(uid, { name: info.showname, picture: info.picture || info.avatarid })
  if (user && id) user.emailid = id
  env.MYNAME = info.showname
}

/** At the tables where they sit a game could begin with a ghost. */
function leaveSeats(): void {
  for (const item of Object.keys(playsOf(session.dynamic.plays)))
    void wsGate.sendPlay(commandLine('leave', { item }), { shows: 'nothing' })
}

function takeSignIn(reply: SignInReply): void {
  // A user who is only remembered has no connection to sign out of; the command would reach the new one's.
  if (wsGate.uid && wsGate.uid !== reply.uid) {
    if (isGuest()) Bus.fire('guestleaves')
    void wsGate.sendCommand(commandLine('logout'), { shows: 'reply' })
  }
  setAuth(reply)
  core.loginPending = Boolean(reply.token)
  if (!reply.token) {
    wsGate.logout()
    return
  }
  wsGate.login(reply.token)
  if (bridge() && reply.uid && !reply.guest)
    toast(phraseWith('Welcomename', reply.info?.showname ?? reply.uid), 'short')
}

async function greetService(): Promise<void> {
  if (session.uid && !(Number(session.uid) < 0)) {
    const reply = await wsGate.sendCommand(commandLine('login'), { shows: 'reply' })
    if (!reply.failure && reply.word === undefined) Object.assign(env.myself, recordOf(reply.data ?? reply))
  }
  await loadModule('custom/invitations')
}

/** Follows sign-ins and sign-outs. */
export function followIdentity(): void {
  Bus.on('authjson', takeSignIn)
  Bus.on('guestleaves', leaveSeats)
  Bus.on('loggedin', () => void greetService())
  Bus.on('loggedout', () => {
    forgetFormerUser()
    forgetPaysRequest()
    if (!core.pays) delete env.myself.pays
  })
}
