import { log } from '../../base/log'
import type { Fields } from '../../gate/protocol/command-line'
import { recordOf } from '../../gate/read'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'

/** Asks the tournament service: ask('proto', { id: 901 }). Undefined when there is no such service, or no reply came. */
export type AskService = (method: string, fields: Fields) => Promise<Reply | undefined>

export const askTournamentService: AskService = async (method, fields) => {
  const { redirer } = recordOf(wsGate.get('server.full'))
  if (!redirer) return undefined
  log(`protos → ${method} ${JSON.stringify(fields)}`)
  const reply = await wsGate.askService(typeof redirer === 'string' ? redirer : 'redirer', method, fields)
  if (reply.failure !== undefined) {
    log(`protos: redirer.${method} failed — ${reply.failure}`)
    return undefined
  }
  log(`protos ← ${method}: ${JSON.stringify(reply).slice(0, method === 'protos' ? 500 : 300)}`)
  // The gate answers what it cannot do with a bare text.
  return reply.word === undefined ? reply : { ok: false }
}
