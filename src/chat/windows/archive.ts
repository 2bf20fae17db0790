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

/** The chat's messages from a number on; undefined when nobody tells. */
export async function messagesFrom(
  { chatid, messages: headmessages }: ChatHead,
  fromno: number,
  reason: string,
): Promise<ChatMessage[] | undefined> {
  if (!hasApi()) {
    const key = keyOf(chatid)
    if (!key || !(await keepsLines())) return undefined
    const { ok, messages } = await chatapi.history(key, undefined, Math.max(1, headmessages - fromno + 1))
    return ok ? messages.map(message => ({ ...message, no: message.no ?? message.seq })) : undefined
  }
  const reply = await API('/chat_loadmessages', { chatid, fromno, reason, headmessages }, 'internal')
  return reply && !reply.error ? listOf(reply.messages).flatMap(value => readMessage(value) ?? []) : undefined
}

export function tellRead({ chatid, lastreadno, messages }: ChatHead): void {
  if (hasApi()) void API('/chat_read', { chatid, lastreadno, messages }, 'internal')
  else void chatapi.read(keyOf(chatid)!, lastreadno)
}

export function tellMute({ chatid }: ChatHead, on: boolean): void {
  if (hasApi()) void API('/chat_setmute', { chat_id: chatid, mute: on && 'mute' }, 'internal')
  else void chatapi.mute(keyOf(chatid)!, on)
}
