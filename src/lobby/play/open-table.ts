import { env } from '../../base/env'
import { type Reply, sendPlay, showResponse } from '../../core/commands/commands'
import { showGivenUp } from '../../gate/game-gate'
import { recordOf, textOf } from '../../gate/read'
import { serviceContent } from '../../lang/clean'
import { goLocation } from '../../runtime/history'
import { toast } from '../../runtime/kit/windows'

/** Sends a command that makes a table, and goes there; what the service says instead is shown once. */
export async function openTable(command: string): Promise<Reply> {
  const answer: unknown = await sendPlay(command, false, { quiet: true })
  const reply: Reply = typeof answer === 'string' ? { toast: answer } : recordOf(answer)
  const { toast: words, jump, error, ...rest } = reply
  const failure = textOf(error)
  if (failure?.startsWith('gate: ')) {
    showGivenUp(failure)
    return reply
  }
  const to = textOf(jump)
  showResponse({ ...rest, error: failure?.replace(/^REPLY error:\s*/i, ''), jump: env.ROUTING ? undefined : to })
  if (to && env.ROUTING) goLocation(`/g/${to.replace(/^game_/, '')}`)
  const text = textOf(words) || (to || failure ? '' : textOf(reply.message))
  if (text) toast(serviceContent(text))
  return reply
}
