import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { cutBytes, encodeText } from '../../base/text'
import { showResponse } from '../../core/commands/commands'
import { recordOf, textOf } from '../../gate/read'
import type { CallOptions } from '../../gate/types'

export const CHAT_MAX_BYTES = 2000

export interface ChatResult {
  ok: boolean
  error?: string | undefined
  /** The error is the gate's, and not for people to read. */
  isLost?: boolean
  readonly [field: string]: unknown
}

export interface Caller {
  call(method: string, args?: unknown, options?: CallOptions): Promise<unknown>
}

export function failed(what: string, failure: unknown): ChatResult {
  const message = messageOf(failure)
  log(`chatapi: ${what} failed: ${message}`)
  const error = message.replace(/^.*?error:/s, '').trim()
  return { ok: false, error: error || 'failed', isLost: !error || !message.includes('error:') }
}

/** What the writer of a line that did not arrive is told. */
export const whyNotSent = ({ error, isLost }: ChatResult): string => (!isLost && error) || '{Messagenotsent}'

export interface ChatCommand {
  recipient: string
  text: string
  seed?: string | undefined
  /** The table at which it is said. */
  item?: string | undefined
}

const bare = (text: string) => text.replace(/["'\s]/g, '')

/** Says a line through the game service. Only a reply that says so counts as sent. */
export async function sendChatCommand(gate: Caller, { recipient, text, seed, item }: ChatCommand): Promise<ChatResult> {
  const data = encodeText(cutBytes(text, CHAT_MAX_BYTES))
  const command = `type=chat recipient="${bare(recipient)}" seed='${seed ?? ''}' data="${data}"`
  try {
    const reply = await gate.call(`ludrano.DO ${command}${item ? ` item=${bare(item)}` : ''}`)
    if (!reply) return failed('send', '')
    const fields = recordOf(showResponse(reply, true))
    const error = textOf(fields.error)
    return { ...fields, ok: fields.ok !== false && !error, error }
  } catch (failure) {
    return failed('send', failure)
  }
}
