import { type Clock, systemClock } from '../base/clock'
import { type End, Scope } from '../base/scope'
import type { Subscription } from '../gate/types'
import { wsGate } from '../gate/ws-gate'

export type Follower = Pick<Subscription, 'release'>

/** So long after the sign-in a new connection has told what there is. */
export const RECORDS_MS = 2000

/** Calls `lose` when the line is lost, and `trust` when a new connection has told what there is. */
export function followLine(scope: Scope, lose: () => void, trust: () => void, clock: Clock = systemClock): void {
  let stopWaiting: End | undefined
  const lost = () => {
    stopWaiting?.()
    lose()
  }
  const signedIn = ({ ok }: { ok: boolean }) => {
    stopWaiting?.()
    if (ok) stopWaiting = scope.after(clock, RECORDS_MS, trust)
  }
  scope.add(wsGate.on('close', lost))
  scope.add(wsGate.on('auth', signedIn))
}

/**
 * Follows one record of a topic: "_me.friendsonline". Its value is undefined when the whole topic was emptied, as the
 * user's private records are when somebody else signs in, and when a new connection does not bring the record again.
 */
export function followRecord(key: string, take: (value: unknown) => void): Follower {
  const dot = key.indexOf('.')
  const [topic, record] = [key.slice(0, dot), key.slice(dot + 1)]
  const scope = new Scope()
  let isOutdated = false
  const tell = (value: unknown) => {
    isOutdated = false
    take(value)
  }
  const { release } = wsGate.subscribe(topic, (value, minor, { type }) => {
    if (minor === null) tell(undefined)
    else if (minor === record && type !== 'done') tell(value)
  })
  scope.add(release)
  followLine(
    scope,
    () => (isOutdated = true),
    () => isOutdated && tell(undefined),
  )
  return { release: () => scope.end() }
}
