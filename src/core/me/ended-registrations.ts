import { type Clock, systemClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { followLine } from '../follow-record'

/** Queues and tournaments in which the user is registered. */
const REGISTRATIONS = /^(?:regers|tours|event_.+)$/

/**
 * A registration that ends while there is no line is told by nobody: it is only missing among what the new connection
 * brings. Whoever waited for a seat would wait for ever. So it is with the table that somebody has left.
 */
export function forgetEndedRegistrations(clock: Clock = systemClock): void {
  /** Topics and records: "user_17 regers". */
  const held = new Set<string>()
  const untold = new Set<string>()
  wsGate.addParser('user_*', (value, record, { postfix, type }) => {
    if (!record || type === 'snapshot') return
    if (record !== 'where' && (postfix !== session.uid || !REGISTRATIONS.test(record))) return
    const key = `user_${postfix} ${record}`
    untold.delete(key)
    if (value) held.add(key)
    else held.delete(key)
  })
  const lose = () => {
    for (const key of held) untold.add(key)
  }
  const forget = () => {
    for (const key of untold) {
      const [topic = '', record = ''] = key.split(' ')
      if (wsGate.getMap(`${topic}.${record}`)) wsGate.feed(`MSET ${topic}.${record} -\n`)
      else wsGate.setLocal(topic, { [record]: '' })
    }
  }
  followLine(new Scope(), lose, forget, clock)
}
