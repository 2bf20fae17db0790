/**
 * The register of what costs money and has no answer yet, one for the whole page. A payment goes by what it is for
 * ("prize 77"), from whatever window it is made. The browser keeps it, so that it outlives a reload and holds in the
 * other tabs too.
 */
import { Bus } from '../../base/bus'
import { type Clock, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { generateUUID } from '../../base/identity'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { memoryStorage, type StoredKeys, stored } from '../../base/storage'
import { DAY_MS } from '../../base/time'
import { numberOf, recordOf } from '../../gate/read'
import { isUnanswered, mayBeDone, showReply } from '../../gate/reply'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { setContent } from '../../lang/phrases'
import { askConfirm, toast } from '../../runtime/kit/windows'

declare module '../../base/storage' {
  interface StoredKeys {
    /** A payment without an answer, by who pays and what for: what it is repeated with, and how long it may take. */
    [key: `payment_${string}`]: string
  }
}

declare module '../../base/bus' {
  interface BusEvents {
    /** A payment for this was answered, or will not be any more. */
    paymentended: string
  }
}

/** After so long without an answer the user is told that the outcome is unknown. */
export const PATIENCE = 20_000
/** No request waits longer for its answer, not even one that a reloaded page has left behind. */
const LONGEST_WAIT = 75_000

type Key = `payment_${string}`
/** For browsers that keep nothing. */
const unkept = memoryStorage<StoredKeys>()
const keyOf = (what: string): Key => `payment_${session.uid}_${what}`

function keep(key: Key, fields: object): void {
  if (!stored.setJson(key, fields)) unkept.setJson(key, fields)
}

function forget(key: Key): void {
  stored.remove(key)
  unkept.remove(key)
}

const read = (key: Key) => recordOf(stored.json(key) ?? unkept.json(key))

/** What a payment without an answer was kept with; undefined when there is none. Nobody remembers it after a day. */
export function unansweredPayment(
  what: string,
  clock: Clock = systemClock,
): Readonly<Record<string, unknown>> | undefined {
  const key = keyOf(what)
  const fields = read(key)
  const until = numberOf(fields.until)
  if (until === undefined) return undefined
  if (until + DAY_MS > clock.now()) return { ...fields, isUnderWay: until > clock.now() }
  forget(key)
  return undefined
}

/**
 * Enters a payment that goes out now, with the fields that a repetition needs. The result takes it out again, unless no
 * answer came.
 */
export function enterPayment(what: string, fields: object = {}, clock: Clock = systemClock) {
  const key = keyOf(what)
  const entry = { idemp: generateUUID(), ...fields }
  keep(key, { ...entry, until: clock.now() + LONGEST_WAIT })
  return (isAnswered: boolean): void => {
    // It may have been dropped, and another one made.
    if (read(key).idemp !== entry.idemp) return
    if (isAnswered) forget(key)
    // A reload cuts the request off: its answer may be on its way all the same.
    else if (!env.UNLOAD) keep(key, { ...entry, until: clock.now() })
    Bus.fire('paymentended', what)
  }
}

/** The user gives up a payment without an answer: what is paid next is another one. */
export function dropPayment(what: string): void {
  forget(keyOf(what))
  Bus.fire('paymentended', what)
}

/** For what the user is being asked: a second press asks nothing new. */
const asked = new Set<string>()

/** Asks whether to pay again where no answer came. What another tab does about it meanwhile ends the question. */
async function asksAgain(what: string, { idemp }: Readonly<Record<string, unknown>>): Promise<boolean> {
  if (asked.has(what)) return false
  asked.add(what)
  const lasts = new Scope()
  lasts.add(() => asked.delete(what))
  const check = () => read(keyOf(what)).idemp === idemp || lasts.end()
  lasts.listen(window, 'storage', check)
  const isAgreed = await askConfirm('{Payment_again}', lasts)
  check()
  const holds = !lasts.ended
  lasts.end()
  return isAgreed && holds
}

/** Whether this may be paid for now: not while the last payment for it is under way, and after a lost one we ask. */
export async function mayPay(what: string): Promise<boolean> {
  const former = unansweredPayment(what)
  if (former && !former.isUnderWay && !(await asksAgain(what, former))) return false
  if (unansweredPayment(what)?.isUnderWay) {
    toast('{Payment_underway}', 'long')
    return false
  }
  forget(keyOf(what))
  return true
}

/** Pays, unless the same payment may not be made now: then the user knows why, and the result is undefined. */
export async function payOnce<T>(
  what: string,
  send: () => Promise<T>,
  isAnswer: (result: T) => boolean,
): Promise<T | undefined> {
  // Of two presses in one moment the second finds the first one's payment.
  if (unansweredPayment(what) && !(await mayPay(what))) return undefined
  const end = enterPayment(what)
  let isAnswered = false
  try {
    const result = await send()
    isAnswered = isAnswer(result)
    return result
  } finally {
    end(isAnswered)
  }
}

/** The user knows already why nothing came of it. */
const TOLD: Reply = { ok: false, told: true }

/** Pays by a command to the game service, and tells the user when no answer comes: `send` need not. */
export async function payByCommand(what: string, send: () => Promise<Reply>, clock = systemClock): Promise<Reply> {
  const tellUnknown = () => toast('{Outcomeunknown}', 'long')
  const answer = () => {
    const stopWaiting = clock.after(PATIENCE, tellUnknown)
    return send().finally(stopWaiting)
  }
  const reply = await payOnce(what, answer, each => !mayBeDone(each))
  if (!reply) return TOLD
  if (mayBeDone(reply)) tellUnknown()
  else if (isUnanswered(reply)) showReply(reply)
  else return reply
  return TOLD
}

/** What there is to say of the last payment for this; nothing when it was answered. */
export function unansweredText(what: string): string {
  const payment = unansweredPayment(what)
  return payment ? (payment.isUnderWay ? '{Payment_underway}' : '{Outcomeunknown}') : ''
}

/** Where a window says what `tellUnanswered` has to tell. */
export const UNANSWERED = markup`<p class="unanswered hideempty" role="status"></p>`

/** Says in a window that opens now that the last payment for this has no answer, for as long as that is so. */
export function tellUnanswered(place: Element, what: string): void {
  const draw = () => setContent(place, unansweredText(what))
  draw()
  const stop = Bus.on('paymentended', ended => {
    if (ended !== what) return
    if (place.isConnected) draw()
    else stop()
  })
}
