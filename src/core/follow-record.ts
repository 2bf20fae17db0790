import type { Subscription } from '../gate/types'
import { wsGate } from '../gate/ws-gate'

/**
 * Follows one record of a topic: "_me.friendsonline". Its value is undefined when the whole topic was emptied, as the
 * user's private records are when somebody else signs in.
 */
export function followRecord(key: string, take: (value: unknown) => void): Subscription {
  const dot = key.indexOf('.')
  const [topic, record] = [key.slice(0, dot), key.slice(dot + 1)]
  return wsGate.subscribe(topic, (value, minor, { type }) => {
    if (minor === null) take(undefined)
    else if (minor === record && type !== 'done') take(value)
  })
}
