import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { recordOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'

export type ServiceReply = Readonly<Record<string, unknown>>

/** Asks the tournament service: ask('proto', 'id=901'). Undefined when there is no such service, or no reply came. */
export type AskService = (method: string, fields: string) => Promise<ServiceReply | undefined>

export const askTournamentService: AskService = async (method, fields) => {
  const { redirer } = recordOf(wsGate.get('server.full'))
  if (!redirer) return undefined
  const call = `${typeof redirer === 'string' ? redirer : 'redirer'}.${method} ${fields}`
  log(`protos → ${call}`)
  try {
    const reply = await wsGate.call(call)
    log(`protos ← ${method}: ${JSON.stringify(reply)?.slice(0, method === 'protos' ? 500 : 300)}`)
    // The gate answers what it cannot do with a bare text.
    return reply && typeof reply === 'object' ? recordOf(reply) : { ok: false }
  } catch (failure) {
    log(`protos: redirer.${method} failed — ${messageOf(failure)}`)
    return undefined
  }
}
