/**
 * What the service keeps of private and club chats, and of how the user stands with them. Editions without the HTTP API
 * have the chat service for that; where neither is there, a line reaches only those who are online.
 */
import { log } from '../../base/log'
import { hasApi } from '../../base/params'
import { untilAnswered } from '../../base/retries'
import { askQuietly, askUntilAnswered } from '../../core/commands/api'
import { listOf } from '../../gate/read'
import { chatapi } from '../api/chatapi'
import { keyOf } from '../api/keys'
import { type ChatMessage, readMessage } from '../message'
import { type ChatHead, heads } from './heads'

/** Whether somebody who is away finds a line later. */
export const keepsLines = async (): Promise<boolean> => hasApi() || chatapi.viaService()

/** The chat service has no way to forget lines: cleared here, they would come back. */
export const canClear = (): boolean => hasApi() || !chatapi.isService()

/**
 * How the user's chats stand, at least those that have changed since; undefined when nobody tells. It is asked until
 * there is an answer: without one, no badge would tell of what was written meanwhile.
 */
export async function headsSince(seconds: number, isWanted: () => boolean): Promise<readonly unknown[] | undefined> {
  if (!hasApi()) {
    if (!(await keepsLines())) return undefined
    const told = await untilAnswered(async () => answered(await chatapi.list()), isWanted)
    return told?.ok ? listOf(told.items) : undefined
  }
  const reply = await askUntilAnswered('/chat_getall', { fromtime: seconds }, isWanted)
  if (reply?.error) log(`Failed getall chat request: ${reply.error}`)
  return reply && !reply.error ? listOf(reply.chats) : undefined
}

/** A refusal is an answer too. */
const answered = <T extends { isLost?: boolean }>(result: T) => (result.isLost ? undefined : result)

/**
 * The chat's messages from a number on, which may reach beyond `before`; none when nobody tells. `isLost`: another try
 * may bring them.
 */
export async function messagesFrom(
  { chatid, messages: headmessages }: ChatHead,
  fromno: number,
  reason: string,
  before?: number,
): Promise<{ messages?: ChatMessage[]; isLost?: boolean | undefined }> {
  if (!hasApi()) {
    const key = keyOf(chatid)
    if (!key || !(await keepsLines())) return {}
    const { ok, isLost, messages } = await chatapi.historyFrom(key, fromno, before)
    return ok ? { messages: messages.map(message => ({ ...message, no: message.no ?? message.seq })) } : { isLost }
  }
  const found: ChatMessage[] = []
  // What does not fit into one reply is asked for with the next.
  for (let from: number | undefined = fromno; from !== undefined; ) {
    const { reply, isLost } = await askQuietly('/chat_loadmessages', { chatid, fromno: from, reason, headmessages })
    if (!reply || reply.error) return { isLost }
    found.push(...listOf(reply.messages).flatMap(value => readMessage(value) ?? []))
    const next = (found.at(-1)?.no ?? 0) + 1
    from = next > from && next <= headmessages ? next : undefined
  }
  return { messages: found }
}

export function tellRead(head: ChatHead): void {
  const { chatid, lastreadno, messages } = head
  const tell = hasApi()
    ? () => askQuietly('/chat_read', { chatid, lastreadno, messages })
    : () => chatapi.read(keyOf(chatid)!, lastreadno)
  untilHeard(head, tell, () => head.lastreadno === lastreadno)
}

export function tellMute(head: ChatHead, on: boolean): void {
  const { chatid } = head
  const tell = hasApi()
    ? () => askQuietly('/chat_setmute', { chat_id: chatid, mute: on && 'mute' })
    : () => chatapi.mute(keyOf(chatid)!, on)
  untilHeard(head, tell, () => Boolean(head.mute) === on)
}

/** As long as it holds, and the chats are the same user's. */
function untilHeard(head: ChatHead, tell: () => Promise<{ isLost?: boolean }>, holds: () => boolean): void {
  void untilAnswered(
    async () => answered(await tell()),
    () => heads.get(head.chatid) === head && holds(),
  )
}
