import { type Clock, systemClock } from '../../base/clock'
import type { End } from '../../base/scope'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { RECORDS_MS } from '../follow-record'

/** Queues and tournaments in which the user is registered. */
const REGISTRATIONS = /^(?:regers|tours|event_.+)$/

/**
 * A registration that ends while there is no line is told by nobody: it is only missing among what the new connection
 * brings. Whoever waited for a seat would wait for ever.
 */
export function forgetEndedRegistrations(clock: Clock = systemClock): void {
  const held = new Set<string>()
  const untold = new Set<string>()
  let stopWaiting: End | undefined
  wsGate.addParser('user_*', (value, record, { postfix, type }) => {
    if (!record || postfix !== session.uid || type === 'snapshot' || !REGISTRATIONS.test(record)) return
    untold.delete(record)
    if (value) held.add(record)
    else held.delete(record)
  })
  wsGate.on('close', () => {
    stopWaiting?.()
    for (const record of held) untold.add(record)
  })
  wsGate.on('auth', ({ ok }) => {
    stopWaiting?.()
    if (ok && untold.size > 0) stopWaiting = clock.after(RECORDS_MS, forget)
  })

  function forget(): void {
    const topic = `user_${session.uid}`
    for (const record of untold) {
      if (wsGate.getMap(`${topic}.${record}`)) wsGate.feed(`MSET ${topic}.${record} -\n`)
      else wsGate.setLocal(topic, { [record]: '' })
    }
  }
}
