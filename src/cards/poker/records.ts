/*
 * Reads the raw values of a poker table's records into typed ones. POKER_RECORDS adds the poker
 * readers to those of every table, and PokerRoutes derives its handler types from that map, so a
 * reader with another result changes what the handlers have to accept. Numbers that cannot be read
 * end as a default or as undefined. Entries of the bets and combinations stay plain text here,
 * until readBet and readCombine take them apart.
 */
import { decoded } from '../../base/text'
import { flagOf, listOf, numberOf, readText, recordOf } from '../../gate/read'
import { readBySeat, readFields, TABLE_RECORDS } from '../../table/records'
import type { Routes } from '../../table/routes'

export const MOST_SEATS = 10

/** Amounts in the table's currency. */
export interface AmountRange {
  readonly min: number
  readonly max: number
  /** The proposal. */
  readonly value?: number | undefined
  readonly precision: number
}

export type FastBet = readonly [amount: number, name: string]

/** What the user may decide now. */
export interface PokerMove {
  readonly fold: boolean
  /** An amount or a word; empty when neither is offered. */
  readonly callcheck: string
  readonly raise: number | undefined
  readonly slider: AmountRange | undefined
  readonly buttons: readonly FastBet[] | undefined
  readonly dochoice: boolean
  readonly lastchoice: string
}

export function readRange(raw: unknown): AmountRange | undefined {
  const fields = recordOf(raw)
  const [min, max] = [numberOf(fields.min) ?? 0, numberOf(fields.max)]
  // Without a maximum there is no range at all, while a missing minimum counts as 0. A proposal of
  // 0 counts as none, and a precision of 0 becomes 0.01.
  if (max === undefined) return undefined
  return { min, max, value: numberOf(fields.value) || undefined, precision: numberOf(fields.precision) || 0.01 }
}

function readMove(raw: unknown): PokerMove | undefined {
  const fields = readFields(raw)
  if (!fields) return undefined
  const pairs = listOf(fields.buttons).map(listOf)
  // Pairs with an amount of 0 or none are dropped; if nothing is left, the move has undefined
  // instead of an empty list.
  const buttons = pairs.map(([amount, name]): FastBet => [numberOf(amount) ?? 0, readText(name)]).filter(([sum]) => sum)
  return {
    fold: flagOf(fields.fold),
    callcheck: readText(fields.callcheck),
    raise: numberOf(fields.raise) || undefined,
    slider: readRange(fields.slider),
    buttons: buttons.length > 0 ? buttons : undefined,
    dochoice: flagOf(fields.dochoice),
    lastchoice: readText(fields.lastchoice),
  }
}

export interface SeatAction {
  readonly plno: number
  readonly text: string
  /** The chips that it puts in. */
  readonly value: number
}

/** "2 raise", or a record. */
function readAction(raw: unknown): SeatAction | undefined {
  const [seat, word] = readText(raw).split(' ')
  const { plno, text, value } = readFields(raw) ?? { plno: seat, text: word, value: 0 }
  const place = numberOf(plno)
  // Seat 0 is a real place, so only undefined is refused. "2 raise" gives place 2, text "raise"
  // and value 0.
  return place === undefined ? undefined : { plno: place, text: readText(text), value: numberOf(value) ?? 0 }
}

/** "raise 60", "60" or "raise All-In 500". */
export function readBet(entry: string): { action: string; amount: string; isAllIn: boolean } {
  const words = entry.trim().split(' ')
  const amount = words.at(-1)!
  // A lone "60" has no action and counts as a bet. "All-In" is looked for only before the last
  // word, which is always the amount.
  return { action: words.length > 1 ? words[0]! : 'bet', amount, isAllIn: words.slice(0, -1).includes('All-In') }
}

/** "Pair%20of%20aces[Low%208]": what has won, and what has not. */
export function readCombine(entry: string): { win: string; lose: string } {
  // Every part of the pattern may be empty, so it matches any text and the result is never null.
  // Without a closing bracket, lose stays empty.
  const [, win = '', lose = ''] = /^([^[]*)(?:\[(.*)\])?/.exec(entry)!
  return { win: decoded(win), lose: decoded(lose) }
}

const readFlops = (raw: unknown): readonly string[] => readBySeat(raw).slice(0, 2)

export const POKER_RECORDS = {
  ...TABLE_RECORDS,
  poker: (raw: unknown) => readText(recordOf(raw).phase),
  rules: (raw: unknown) => ({ ptype: readText(recordOf(raw).ptype) }),
  pokerstate: readText,
  blinds: (raw: unknown) => numberOf(recordOf(raw).big) || undefined,
  bet: readAction,
  playeracts: readAction,
  bets: readBySeat,
  cash: readBySeat,
  combines: readBySeat,
  hands: readBySeat,
  /** A bit for each seat that is dealt in. */
  indeal: (raw: unknown) => numberOf(raw) ?? 0,
  flops: readFlops,
  addflops: readFlops,
  pot: (raw: unknown) => numberOf(recordOf(raw).bank),
  // Seat 0 can be the dealer, so -1 stands for none.
  dealerbutton: (raw: unknown) => numberOf(raw) ?? -1,
  deallog: readText,
  adddeallog: readText,
  dealproto: readText,
  move: readMove,
  prebuttons: readText,
}

export type PokerRoutes = Routes<typeof POKER_RECORDS>
