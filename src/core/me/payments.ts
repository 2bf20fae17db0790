import { type Clock, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { commandLine } from '../../gate/protocol/command-line'
import { isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { core } from '../state'
import { isToldMine, signedInOnGate } from './owner'
import { findPayable } from './read'

const GRACE_MS = 3000
const OUTAGE_MS = 60_000

/** Whether the service has said since the last sign-out what the user pays for. */
export const paysKnown = (): boolean => isToldMine('pays')

export function isPremium(): boolean {
  if (assumePayer()) return true
  return core.pays !== null && (core.pays.premium ?? 0) + env.TIMESERVERDIFF >= clock.now()
}

export function isHallPayer(hall: string): boolean {
  if (env.LOCALTEST || assumePayer()) return true
  const halls = core.pays?.halls
  const isPaid = typeof halls === 'string' ? halls.includes(hall) : halls?.some(id => String(id) === hall)
  return core.pays !== null && (isPremium() || isPaid === true)
}

/** Any payment counts for clubs, a premium that has run out too. */
export function isClubPayer(): boolean {
  if (assumePayer()) return true
  const { premium, halls, club } = core.pays ?? {}
  return Boolean(premium || halls?.length || club)
}

/** The first of the ids ("a;b") that the user can pay with. */
export const canpayfor = (ids: string): string | undefined | false => findPayable(ids, core.canpayids)

let clock: Clock = systemClock
let asked = false

/**
 * Nobody is shown a closed door because a record is late: until it comes, everybody counts as a payer. Once for each
 * sign-in the service is asked for it.
 */
function assumePayer(): boolean {
  if (paysKnown()) return false
  if (!asked && session.uid && !isGuest() && env.ISCONNECTED && signedInOnGate()) {
    asked = true
    void askForPays(session.uid)
  }
  return true
}

async function askForPays(asker: string): Promise<void> {
  log('pays: not received while logged in — payer fallback + getme; report in 3s unless delivered')
  void wsGate.sendCommand(commandLine('getme'), { shows: 'reply' })
  await new Promise<void>(resolve => clock.after(GRACE_MS, resolve))
  if (paysKnown()) log('pays: delivered within grace window, no report')
  else if (session.uid !== asker || isGuest() || !signedInOnGate())
    log(`pays: identity changed while waiting (${asker} → ${session.uid}), no report`)
  else if (clock.now() - wsGate.lastOutageTime < OUTAGE_MS)
    log('pays: game service is not connected to the gate — server-side outage, no report')
  else slot('bugReport')?.('pays field not received while logged in')
}

/** The next user is asked for anew. */
export function forgetPaysRequest(ticking: Clock = clock): void {
  clock = ticking
  asked = false
}
