import { env } from '../../base/env'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { textOf } from '../../gate/read'
import { isRefusal, showReply } from '../../gate/reply'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { serviceContent } from '../../lang/clean'
import { goLocation } from '../../runtime/history'
import { toast } from '../../runtime/kit/windows'

const PATIENCE_MS = 10_000
let wish: { command: string; moment: Scope; reply: Promise<Reply> } | undefined

/**
 * Sends a command that makes a table, and goes there; what the service says instead is shown once. The last wish counts:
 * a former one that still waits for the line is over.
 */
export function openTable(command: string): Promise<Reply> {
  if (wish?.command === command) return wish.reply
  wish?.moment.end()
  const moment = new Scope()
  const reply = make(command, moment).finally(() => wish?.moment === moment && (wish = undefined))
  wish = { command, moment, reply }
  return reply
}

async function make(command: string, within: Scope): Promise<Reply> {
  const from = place()
  const reply = await wsGate.sendPlay(command, { shows: 'nothing', within, patienceMs: PATIENCE_MS })
  const { toast: words = reply.word, jump, ...rest } = reply
  const to = textOf(jump)
  showReply({ ...rest, jump: env.ROUTING ? undefined : to }, from)
  if (to && env.ROUTING) goLocation(`/g/${to.replace(/^game_/, '')}`)
  const text = textOf(words) || (to || isRefusal(reply) ? '' : textOf(reply.message))
  if (text) toast(serviceContent(text))
  return reply
}
