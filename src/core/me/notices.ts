import type { RecordHandler } from '../../gate/types'

/**
 * Shows a notice once. The service may send it as an event, or keep it as a record, which it then tells again with
 * each new connection. `connection` numbers them.
 */
export function shownOnce(show: RecordHandler, connection: () => number): RecordHandler {
  let last: { text: string; connection: number } | undefined
  return (value, record, change) => {
    const now = { text: JSON.stringify(value), connection: connection() }
    const isRepeated = change.type !== 'send' && last?.text === now.text && last.connection !== now.connection
    last = now
    if (!isRepeated) show(value, record, change)
  }
}
