/** How pages around the client send commands. Our own code uses `wsGate.sendPlay` and `wsGate.sendCommand`. */
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'

interface ShowOptions {
  /** The caller shows the reply itself. */
  quiet?: boolean
}

const shownBy = ({ quiet }: ShowOptions) => (quiet ? 'nothing' : undefined)
const answerOf = (reply: Reply) => (reply.word === undefined ? reply : reply.word || null)

/** `kobrCore.sendPlay`, `wsGate.play`: gives the reply, {ok: false, error} for a failure, false without a user. */
export async function playFromOutside(command: string, automatic = false, options: ShowOptions = {}): Promise<unknown> {
  if (!session.uid || !command) return false
  const reply = await wsGate.sendPlay(command, { automatic, shows: shownBy(options) })
  return reply.failure ? { ok: false, error: reply.failure } : answerOf(reply)
}

/** `kobrCore.do`, `wsGate.do`: gives the reply, null for a failure. The verb "internal" keeps errors from the user. */
export async function doFromOutside(command: string, verb?: string, options: ShowOptions = {}): Promise<unknown> {
  const isInternal = verb === 'internal'
  const reply = await wsGate.sendCommand(command, {
    ...(verb && !isInternal && { verb }),
    shows: isInternal ? 'effects' : shownBy(options),
  })
  return reply.failure ? null : answerOf(reply)
}
