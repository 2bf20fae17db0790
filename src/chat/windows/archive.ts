/**
 * What the service keeps of private and club chats, and of how the user stands with them. Editions without the HTTP API
 * have the chat service for that; where neither is there, a line reaches only those who are online.
 */
import { log } from '../../base/log'
import { hasApi } from '../../base/params'
import { API } from '../../core/commands/api'
import { listOf } from '../../gate/read'
import { chatapi } from '../api/chatapi'
import { keyOf } from '../api/keys'
import { type ChatMessage, readMessage } from '../message'
import type { ChatHead } from './heads'

/** Whether somebody who is away finds a line later. */
export const keepsLines = async (): Promise<boolean> => hasApi() || chatapi.viaService()

/** The chat service has no way to forget lines: cleared here, they would come back. */
export const canClear = (): boolean => hasApi() || !chatapi.isService()

/** How the user's chats stand, at least those that have changed since; undefined when nobody tells. */
export async function headsSince(seconds: number): Promise<readonly unknown[] | undefined> {
  if (!hasApi()) {
    const { ok, items } = (await keepsLines()) ? await chatapi.list() : { ok: false }
    return ok ? listOf(items) : undefined
  }
  const reply = await API('/chat_getall', { fromtime: seconds }, 'internal')
  if (reply?.error) log(`Failed getall chat request: ${reply.error}`)
  return reply && !reply.error ? listOf(reply.chats) : undefined
}

/** The chat's messages from a number on, which may reach beyond `before`; undefined when nobody tells. */
export async function messagesFrom(
  { chatid, messages: headmessages }: ChatHead,
  fromno: number,
  reason: string,
  before?: number,
): Promise<ChatMessage[] | undefined> {
  if (!hasApi()) {
    const key = keyOf(chatid)
    const messages = key && (await keepsLines()) ? await chatapi.historyFrom(key, fromno, before) : undefined
    return messages?.map(message => ({ ...message, no: message.no ?? message.seq }))
  }
  const found: ChatMessage[] = []
  // What does not fit into one reply is asked for with the next.
  for (let from: number | undefined = fromno; from !== undefined; ) {
    const reply = await API('/chat_loadmessages', { chatid, fromno: from, reason, headmessages }, 'internal')
    if (!reply || reply.error) return undefined
    found.push(...listOf(reply.messages).flatMap(value => readMessage(value) ?? []))
    const next = (found.at(-1)?.no ?? 0) + 1
    from = next > from && next <= headmessages ? next : undefined
  }
  return found
}

/** Whether the service has heard it. */
export async function tellRead({ chatid, lastreadno, messages }: ChatHead): Promise<boolean> {
  if (!hasApi()) return (await chatapi.read(keyOf(chatid)!, lastreadno)).ok
  return (await API('/chat_read', { chatid, lastreadno, messages }, 'internal')) !== undefined
}

export function tellMute({ chatid }: ChatHead, on: boolean): void {
  if (hasApi()) void API('/chat_setmute', { chat_id: chatid, mute: on && 'mute' }, 'internal')
  else void chatapi.mute(keyOf(chatid)!, on)
}
