/**
 * What became of the requests for a transfer: one state that every window, chat line and tab follows. A request goes by
 * its place in the chat, "17/5".
 */
import { Bus } from '../base/bus'
import { stored } from '../base/storage'
import { listOf, numberOf, recordOf, textOf } from '../gate/read'
import { isRefusal } from '../gate/reply'
import { session } from '../gate/session'
import { toast } from '../runtime/kit/windows'
import { API } from './commands/api'
import { refusalOf } from './commands/refusal'

declare module '../base/bus' {
  interface BusEvents {
    /** The request at this place was paid, refused or withdrawn. */
    requestsettled: string
  }
}

declare module '../base/storage' {
  interface StoredKeys {
    /** What the user answered to a request, until the service has it: without that, it would be paid again. */
    [key: `request_${string}`]: string
  }
}

const OUTCOMES = new Map([
  ['accept', '{Done}'],
  ['reject', '{Rejected}'],
  ['cancel', '{Cancelled}'],
])

const told = new Map<string, string>()
const keyOf = (path: string) => `request_${session.uid}_${path}` as const

function placeOf(path: string) {
  const [chat_id, no] = path.split('/')
  return { chat_id, messageno: Number(no) }
}

/** "accept", "reject" or "cancel"; undefined while the request is open. */
export const outcomeOf = (path: string): string | undefined => stored.get(keyOf(path)) ?? told.get(keyOf(path))

/** What a window or a line says of a settled request; nothing of an open one. */
export const outcomeText = (path: string): string | undefined => OUTCOMES.get(outcomeOf(path) ?? '')

/** The service tells how a request stands. It may not have heard the user's own answer yet. */
export function requestTold(path: string, state: string | undefined): void {
  const answer = stored.get(keyOf(path))
  // What was paid on another device is paid, whatever was refused here without a line.
  if (answer && answer !== state && state !== 'accept') void tellService(path, answer)
  else if (state && OUTCOMES.has(state)) {
    stored.remove(keyOf(path))
    follow(path, state)
  }
}

/** Asks the service how a request stands: it tells that live, and the connection may have been lost then. */
export async function refreshRequest(path: string): Promise<void> {
  const { chat_id: chatid, messageno } = placeOf(path)
  const fields = { chatid, fromno: messageno, headmessages: messageno, reason: 'transferrequest' }
  const reply = path ? await API('/chat_loadmessages', fields, 'internal') : undefined
  const line = listOf(reply?.messages)
    .map(recordOf)
    .find(({ no }) => numberOf(no) === messageno)
  if (line) requestTold(path, textOf(line.state))
}

/** The user has paid a request or refused it. Without a place it came from no chat. */
export function answerRequest(path: string, outcome: 'accept' | 'reject'): void {
  if (!path) return
  stored.set(keyOf(path), outcome)
  follow(path, outcome)
  void tellService(path, outcome)
}

/** The user takes an own request back. Until the service has that, it can still be paid. */
export async function withdrawRequest(path: string): Promise<void> {
  const reply = await tellService(path, 'cancel')
  if (reply && !isRefusal(reply)) follow(path, 'cancel')
  else toast(refusalOf(reply), 'long')
}

function follow(path: string, outcome: string): void {
  if (told.get(keyOf(path)) === outcome) return
  told.set(keyOf(path), outcome)
  Bus.fire('requestsettled', path)
}

async function tellService(path: string, newstate: string) {
  const reply = await API('/chat_setmessagestate', { ...placeOf(path), newstate }, 'internal')
  if (reply && !isRefusal(reply) && stored.get(keyOf(path)) === newstate) stored.remove(keyOf(path))
  return reply
}
