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
import { isUnanswered, isWithdrawn, mayBeDone, showReply } from '../../gate/reply'
import { asker, session } from '../../gate/session'
import type { Reply, SendOptions } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { readCrells } from '../me/read'
import { core } from '../state'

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

type Former = Readonly<Record<string, unknown>>
const read = (key: Key): Former => recordOf(stored.json(key) ?? unkept.json(key))

/** What a payment without an answer was kept with; undefined when there is none. Nobody remembers it after a day. */
export function unansweredPayment(what: string, clock: Clock = systemClock): Former | undefined {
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

/** What is paid for, and what has to hold until it goes out. A text is enough where nothing but its name is known. */
export interface Payment {
  /** By this it stands in the register: "prize 77". */
  what: string
  /** Lasts as long as it can be paid for, and until it has come by another way. */
  within?: Scope | undefined
  /** How things stood before it, by which whoever has paid sees that it has come. */
  before?: object | undefined
  /** What the user has yet to agree to; undefined when that is nothing. */
  asks?(): (() => Promise<boolean>) | undefined
}

/** For what the user is being asked: a second press asks nothing new. */
const asked = new Set<string>()

/** Asks whether to pay again where no answer came. What becomes of it meanwhile, here or in another tab, ends the question. */
async function asksAgain({ what, within }: Payment, former: Former): Promise<boolean> {
  if (former.isUnderWay) {
    toast('{Payment_underway}', 'long')
    return false
  }
  if (asked.has(what)) return false
  asked.add(what)
  const lasts = within?.child() ?? new Scope()
  const check = () => read(keyOf(what)).idemp === former.idemp || lasts.end()
  lasts.listen(window, 'storage', check)
  lasts.add(Bus.on('paymentended', check))
  // Money came or went meanwhile: it may be this payment, and whoever looks at their balance knows better what to answer.
  const { value: balance } = core.mycrells
  lasts.add(wsGate.subscribe('_me.crells', value => readCrells(value).value !== balance && lasts.end()).release)
  const isAgreed = await askConfirm('{Payment_again}', lasts)
  check()
  const holds = !lasts.ended
  lasts.end()
  asked.delete(what)
  return isAgreed && holds
}

/** Pays, unless it may not be paid for now: then the user knows why, and the result is undefined. */
export async function payOnce<T>(
  payment: string | Payment,
  send: () => Promise<T>,
  isAnswer: (result: T) => boolean,
): Promise<T | undefined> {
  const { what, within, before, asks }: Payment = typeof payment === 'string' ? { what: payment } : payment
  let repeated: Former | undefined
  const question = () => {
    if (within?.ended) return async () => false
    const former = unansweredPayment(what)
    if (!former || (former.idemp === repeated?.idemp && repeated)) return asks?.()
    repeated = former
    return () => asksAgain({ what, within }, former)
  }
  // A question takes its time: by its answer another one may be due. Nothing lies between the last one and the payment.
  for (let ask = question(); ask; ask = question()) if (!(await ask())) return undefined
  const end = enterPayment(what, before)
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
export const TOLD: Reply = { ok: false, told: true }

/** So long a payment waits for the line: what is paid for may cost something else by then. */
const LINE_PATIENCE = 4000

/**
 * Pays by a command to the game service, which `send` sends as it is told to, and tells the user when no answer comes.
 */
export async function payByCommand(
  payment: string | Payment,
  send: (how: SendOptions) => Promise<Reply>,
  clock = systemClock,
): Promise<Reply> {
  const { what, within }: Payment = typeof payment === 'string' ? { what: payment } : payment
  const how = { shows: 'reply', patienceMs: LINE_PATIENCE, within } as const
  // What has come by its records needs no answer any more.
  const tellUnknown = () => unansweredPayment(what) && toast('{Outcomeunknown}', 'long')
  const answer = () => {
    const stopWaiting = clock.after(PATIENCE, tellUnknown)
    return send(how).finally(stopWaiting)
  }
  const isStillHere = asker()
  const reply = await payOnce(payment, answer, each => !mayBeDone(each))
  if (!reply || !isStillHere()) return TOLD
  if (mayBeDone(reply)) tellUnknown()
  else if (isUnanswered(reply)) showReply(reply)
  else if (!isWithdrawn(reply)) return reply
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
