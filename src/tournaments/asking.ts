import { type Clock, systemClock } from '../base/clock'
import { API, type ApiOptions, type ApiReply } from '../core/commands/api'
import { showResponse } from '../core/commands/show-response'
import { readText } from '../gate/read'
import { serviceContent } from '../lang/clean'
import type { Content } from '../lang/phrases'
import { toast } from '../runtime/kit/windows'

/**
 * What became of a request that pays or creates. "diverted": the user was sent to the shop, nothing was done.
 * "unknown": no reply, so it may have been done.
 */
export type Outcome = { is: 'done'; reply: ApiReply } | { is: 'refused' | 'diverted' | 'unknown' }

export interface AskOptions extends Pick<ApiOptions, 'needcrells_title'> {
  /** Whether a reply without an error means success; by default it must say `ok`. */
  succeeds?(reply: ApiReply): unknown
  /** The reply is overdue; it may still come. */
  overdue?(): void
  clock?: Clock
}

/** After so long without a reply the user is told that the outcome is unknown. */
export const PATIENCE = 20_000

/** Sends a request that must not be repeated blindly, and tells the user of every end but success. */
export async function askOnce(path: string, fields: object, options: AskOptions = {}): Promise<Outcome> {
  const { succeeds = reply => reply.ok, overdue, clock = systemClock, ...rest } = options
  let isDiverted = false
  const stopWaiting = clock.after(PATIENCE, () => {
    toast('{Outcomeunknown}', 'long')
    overdue?.()
  })
  const reply = await API(path, fields, 'internal', { ...rest, diverted: () => (isDiverted = true) })
  stopWaiting()
  if (isDiverted) return { is: 'diverted' }
  if (!reply) {
    toast('{Outcomeunknown}', 'long')
    return { is: 'unknown' }
  }
  if (!reply.error && succeeds(reply)) return { is: 'done', reply }
  // A guest is asked to sign in, as after a command.
  if (reply.errcode === 'guest' || reply.errcode === 'noname') showResponse(reply)
  else showRefusal(reply)
  return { is: 'refused' }
}

type Refusal = { error?: unknown } | null | undefined

export const showRefusal = (reply: Refusal): void => void toast(refusalOf(reply), 'long')

/** Why something was not done. Errors that are codes ("#nodeal") are not for people. */
export function refusalOf(reply: Refusal): Content {
  const error = readText(reply?.error)
  return error && !error.startsWith('#') && error !== 'notauthorized' ? serviceContent(error) : '{Error}'
}
