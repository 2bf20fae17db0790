import type { Scope } from '../../base/scope'
import { askedFrom } from '../../gate/reply'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { carryOut } from './effects'
import { planReply } from './replies'

const handled = new WeakSet<object>()

/** Carries out what a reply asks of the page, once for each reply record, and gives the reply back. */
export function showResponse<T>(reply: T, isQuiet = false, from?: Scope, within?: Scope): T {
  if (reply === null || typeof reply !== 'object' || handled.has(reply)) return reply
  handled.add(reply)
  carryOut(planReply(reply as Reply, { me: session.uid, quiet: isQuiet }), from ?? askedFrom.get(reply), within)
  return reply
}
