import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { cutBytes } from '../../base/text'
import type { GameGate } from '../../gate/game-gate'
import { commandLine, encoded, quoted, single } from '../../gate/protocol/command-line'
import { isRefusal, isUnanswered } from '../../gate/reply'

export const CHAT_MAX_BYTES = 2000

export interface ChatResult {
  ok: boolean
  error?: string | undefined
  /** The error is the gate's, and not for people to read. */
  isLost?: boolean
  readonly [field: string]: unknown
}

export function failed(what: string, failure: unknown): ChatResult {
  const message = messageOf(failure)
  log(`chatapi: ${what} failed: ${message}`)
  const error = message.replace(/^.*?error:/s, '').trim()
  const isLost = !error || message.startsWith('gate:') || isUnanswered({ failure: message })
  return { ok: false, error: error || 'failed', isLost }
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

/** Says a line through the game service. */
export async function sendChatCommand(
  gate: Pick<GameGate, 'sendCommand'>,
  { recipient, text, seed, item }: ChatCommand,
): Promise<ChatResult> {
  const data = encoded(cutBytes(text, CHAT_MAX_BYTES))
  const fields = { recipient: quoted(recipient), seed: single(seed ?? ''), data, item: item || undefined }
  const reply = await gate.sendCommand(commandLine('chat', fields), { shows: 'effects' })
  return { ...reply, ok: !isRefusal(reply) }
}
