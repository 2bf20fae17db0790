import { env } from '../../base/env'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { core, noUser } from '../state'

type Mine = ReturnType<typeof noUser>

/** Whose records the members of the core's state hold. */
const owners = new Map<keyof Mine, string | undefined>()

let gateUser: string | undefined
/** Whose private records the gate mirrors. */
let mirrored: string | undefined

/** The user whom the gate's last sign-in named; undefined when it failed. */
export const signedInOnGate = (): string | undefined => gateUser

/** Keeps what the service says of the user who is signed in on the gate. */
export function fillMine<K extends keyof Mine>(member: K, value: Mine[K]): void {
  Object.assign(core, { [member]: value })
  owners.set(member, gateUser ?? session.uid)
}

/** Whether the service has told the member since the last change of user. */
export const isToldMine = (member: keyof Mine): boolean => owners.has(member)

/** After a change of user. What came for the new one already, in the same breath as the sign-in, stays. */
export function forgetFormerUser(): void {
  const empty = noUser()
  for (const member of Object.keys(empty) as (keyof Mine)[]) {
    if (session.uid && owners.get(member) === session.uid) continue
    Object.assign(core, { [member]: empty[member] })
    owners.delete(member)
  }
  // The page around the client looks at these.
  env.ADMIN = core.ADMIN
}

/** Follows the gate's sign-ins, before any record is heard: with a person their private records end. */
export function followGateUser(): void {
  wsGate.on('auth', event => {
    gateUser = event.ok ? event.uid : undefined
    // A sign-in that was refused may be tried again.
    const isAnswered = event.ok || event.error === 'signed out'
    if (!isAnswered || gateUser === mirrored) return
    mirrored = gateUser
    wsGate.dropLocal('_me')
  })
}
