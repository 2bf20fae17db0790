import { type Clock, systemClock } from '../../base/clock'
import { place } from '../../base/place'
import type { Scope } from '../../base/scope'
import { isRefusal } from '../../gate/reply'
import { asker, session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { toast } from '../../runtime/kit/windows'
import { API, type ApiOptions, type ApiReply } from './api'
import { PATIENCE, type Payment, payOnce } from './pay-once'
import { type Refusal, refusalOf } from './refusal'
import { planReply } from './replies'
import { showResponse } from './show-response'

/**
 * What became of a request that pays or creates. "diverted": the user was sent to the shop, nothing was done.
 * "withheld": the same payment has no answer yet, nothing was sent. "unknown": no reply, so it may have been done.
 */
export type Outcome = { is: 'done'; reply: ApiReply } | { is: 'refused' | 'diverted' | 'withheld' | 'unknown' }

export interface AskOptions extends Pick<ApiOptions, 'needcrells_title'> {
  /** What it pays for: there is one unanswered payment for a thing, whatever window it was made from. */
  payment?: string | Payment
  /** Whether a reply without an error means success; by default it must say `ok`. */
  succeeds?(reply: ApiReply): unknown
  /** The reply is overdue; it may still come. */
  overdue?(): void
  clock?: Clock
}

/** Sends a request that must not be repeated blindly, and tells the user of every end but success. */
export async function askOnce(
  path: string,
  fields: object,
  { payment, ...options }: AskOptions = {},
): Promise<Outcome> {
  const send = () => ask(path, fields, options)
  return payment ? ((await payOnce(payment, send, ({ is }) => is !== 'unknown')) ?? { is: 'withheld' }) : send()
}

/** Only who has asked is told. Where somebody else has come meanwhile, it is for both as if no answer had. */
async function ask(path: string, fields: object, options: Omit<AskOptions, 'payment'>): Promise<Outcome> {
  const { succeeds = reply => reply.ok, overdue, clock = systemClock, ...rest } = options
  let isDiverted = false
  const from = place()
  const isStillHere = asker()
  const tellUnknown = () => isStillHere() && toast('{Outcomeunknown}', 'long')
  const stopWaiting = clock.after(PATIENCE, () => {
    tellUnknown()
    overdue?.()
  })
  const reply = await API(path, fields, 'internal', { ...rest, diverted: () => (isDiverted = true) })
  stopWaiting()
  if (isDiverted) return { is: 'diverted' }
  if (!reply || !isStillHere()) {
    tellUnknown()
    return { is: 'unknown' }
  }
  if (!reply.error && succeeds(reply)) return { is: 'done', reply }
  // A guest is asked to sign in, as after a command.
  if (reply.errcode === 'guest' || reply.errcode === 'noname') showResponse(reply, false, from)
  else showRefusal(reply)
  return { is: 'refused' }
}

/**
 * Asks for what a window is to show. Undefined when there is nothing to show, which the user is told, or when the user has
 * gone elsewhere meanwhile.
 */
export async function askToShow(path: string, fields: object): Promise<ApiReply | undefined> {
  const from = place()
  const reply = await API(path, fields, 'internal')
  if (from.ended) return undefined
  if (reply && !isRefusal(reply)) return reply
  showRefusal(reply)
  return undefined
}

/** An id as requests carry it: a number where it is one. */
export const wireId = (id: string): string | number => (/^\d{1,15}$/.test(id) ? Number(id) : id)

export const showRefusal = (reply: Refusal): void => void toast(refusalOf(reply), 'long')

/** Carries out what a reply asks for or leads to; where it does neither, a word of failure is due. */
export function tellReply(reply: Reply, within?: Scope): void {
  if (planReply(reply, { me: session.uid, quiet: true }).length > 0) showResponse(reply, false, undefined, within)
  else if (!reply.ok && !reply.told) showRefusal(reply)
}
