/** Entering a tournament: what it costs, and one payment for it from whatever place. */
import { systemClock } from '../base/clock'
import { markup } from '../base/markup'
import { flagOf, numberOf, readText, recordOf } from '../gate/read'
import type { Reply } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { askConfirm } from '../runtime/kit/windows'
import { payByCommand } from './commands/pay-once'
import { RECORDS_MS } from './follow-record'
import { type Price, priceMarkup } from './prices'

/** By this an entry stands in the register of payments; `tour` is the tournament's number. */
export const entryTo = (tour: string): string => `entry ${tour}`

/**
 * What a tournament's record says that an entry costs; undefined when it is free. "100+10" stays as the service wrote it.
 * To come back may cost something where the first entry did not.
 */
export function readEntryPrice(full: unknown, isReentry = false): Price | undefined {
  const { buyin, fee, reentry } = recordOf(full)
  const { value, clubmoney } = recordOf(buyin)
  const price = numberOf(value) ?? readText(value)
  if (price) return { value: price, clubmoney: flagOf(clubmoney) ? readText(clubmoney) : '' }
  const crells = numberOf(fee) || (isReentry && numberOf(recordOf(reentry).price))
  return crells ? { value: crells, clubmoney: '' } : undefined
}

/** What is not told yet is not free. */
const UNTOLD: Price = { value: '?', clubmoney: '' }

/** What an entry costs as far as this page has been told. */
export function entryPriceOf(tour: string | number, isReentry = false): Price | undefined {
  const full = wsGate.get(`event_${tour}.full`)
  return full ? readEntryPrice(full, isReentry) : UNTOLD
}

/**
 * A button that enters closes its window only once the price was told: until then nobody could agree to it. It can be
 * pressed all the same, so that a press which meets the price does not count.
 */
export function offerEntry(button: HTMLElement, price: Price | undefined): void {
  button.ariaDisabled = String(price === UNTOLD)
  if (price === UNTOLD) delete button.dataset.closeselect
  else button.dataset.closeselect = 'accept'
}

/**
 * Whether the user still wants to enter: asks when it costs something else by now than the pressed button named, until
 * they have agreed to what holds.
 */
export async function agreesTo(price: () => Price | undefined, shown: Price | undefined): Promise<boolean> {
  const words = (each: Price) => priceMarkup(each).html
  // Nobody has agreed to what was not told.
  let agreed = shown && shown !== UNTOLD ? words(shown) : undefined
  for (let now = price(); now && words(now) !== agreed; now = price()) {
    if (!(await askConfirm(markup`{Entryfee}: ${priceMarkup(now)}. {Register}?`))) return false
    agreed = words(now)
  }
  return true
}

/** Enters by a command that may take the fee. `send` need not tell that no answer came. */
export const enterTournament = (tour: string, send: () => Promise<Reply>): Promise<Reply> =>
  payByCommand(entryTo(tour), send)

/** A tournament as an invitation shows it. */
export interface TourTerms {
  full: Readonly<Record<string, unknown>>
  price: Price | undefined
  /** The record came anew. */
  changed(): void
  release(): void
}

/** Follows a tournament's record. Resolves when that is known, or after a while when nobody tells. */
export function followTerms(tour: string): Promise<TourTerms> {
  return new Promise(resolve => {
    const { release } = wsGate.subscribe(`event_${tour}`, (value, record) => {
      // Where there is no such tournament, nobody will tell.
      const isNowhere = value === 'NOTFOUND' && terms.price === UNTOLD
      if (!isNowhere && (record !== 'full' || !value)) return
      const full = isNowhere ? {} : recordOf(value)
      Object.assign(terms, { full, price: readEntryPrice(full) })
      terms.changed()
      resolve(terms)
    })
    const terms: TourTerms = { full: {}, price: UNTOLD, changed: () => {}, release }
    systemClock.after(RECORDS_MS, () => resolve(terms))
  })
}
