import { env } from '../../base/env'
import { textOf } from '../../gate/read'
import { isRefusal, showReply } from '../../gate/reply'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { serviceContent } from '../../lang/clean'
import { goLocation } from '../../runtime/history'
import { toast } from '../../runtime/kit/windows'

/** Sends a command that makes a table, and goes there; what the service says instead is shown once. */
export async function openTable(command: string): Promise<Reply> {
  const reply = await wsGate.sendPlay(command, { shows: 'nothing' })
  const { toast: words = reply.word, jump, ...rest } = reply
  const to = textOf(jump)
  showReply({ ...rest, jump: env.ROUTING ? undefined : to })
  if (to && env.ROUTING) goLocation(`/g/${to.replace(/^game_/, '')}`)
  const text = textOf(words) || (to || isRefusal(reply) ? '' : textOf(reply.message))
  if (text) toast(serviceContent(text))
  return reply
}
