import { log } from '../../base/log'
import type { Reply } from '../../core/commands/commands'
import { recordOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'

export type CallFields = Readonly<Record<string, string | number | undefined>>

const BARE = /^[\w.-]*$/

/** Fields that the service wants in another form than bare. */
const WRITERS: Readonly<Record<string, (value: string) => string>> = {
  quotedUser: value => `user="${value}"`,
  system: value => `prefs=${JSON.stringify({ system: value })}`,
}

/** "event=77 on=1". Undefined when a value could end its field and begin another: such a call is not made. */
export function commandLine(fields: CallFields): string | undefined {
  const words: string[] = []
  for (const [name, value] of Object.entries(fields)) {
    if (value === undefined) continue
    if (!BARE.test(String(value))) {
      log(`tournament: the value of "${name}" is no plain word, call refused`, 'warn')
      return undefined
    }
    words.push(WRITERS[name]?.(String(value)) ?? `${name}=${value}`)
  }
  return words.join(' ')
}

/** A reply may be a plain text; null stands for every failure. */
export type TourReply = Reply | string | null

const replyOf = (value: unknown): TourReply =>
  typeof value === 'string' ? value : value && typeof value === 'object' ? recordOf(value) : null

/** The members of a reply; none for a text or a failure. */
export const fieldsOf = (reply: TourReply | undefined): Reply => recordOf(reply)

/** A command to the main service, whose reply the caller shows. */
export async function tourCommand(fields: CallFields): Promise<TourReply> {
  const line = commandLine(fields)
  return line === undefined ? null : replyOf(await wsGate.do(line, 'DO', { quiet: true }))
}

/** A call of a tournament's own service, or of the lobby service. */
export async function serviceCall(service: string, method: string, fields: CallFields): Promise<TourReply> {
  const line = commandLine(fields)
  if (line === undefined || !BARE.test(service)) return null
  return wsGate.call(`${service}.${method} ${line}`).then(replyOf, () => null)
}
