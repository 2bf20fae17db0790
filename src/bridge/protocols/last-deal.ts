/*
 * Turns the raw "lastdeal" record, and the outcome that a protocol also carries, into typed
 * values, with empty defaults for what cannot be read. Scores and results stay North-South's until
 * seenFrom() turns them to a seat.
 */
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { seenFrom } from '../elements/protocol-list'

/** How a deal ended. The score is North-South's. */
export interface Outcome {
  /** Without the declarer's digit. */
  contract: string
  declarer: string | undefined
  result: string
  score: number | undefined
}

/** The record "lastdeal". */
export interface LastDeal {
  /** Dotted hands from seat 0 on. */
  deal: string
  number: number
  dealset: string | undefined
  /**
   * The index is the seat, so an unreadable user becomes '' and is not dropped.
   */
  users: readonly string[]
  /** "N/None". */
  initial: string
  url: string
  outcome: Outcome
}

/**
 * The leading digit goes only if something follows it: "2s4" becomes "s4". The field res counts
 * only where result is missing.
 */
export function readOutcome(raw: unknown): Outcome {
  const { contract, declarer, result, res, score } = recordOf(raw)
  return {
    contract: (textOf(contract) ?? '').replace(/^\d(?=.)/, ''),
    declarer: textOf(declarer),
    result: textOf(result ?? res) ?? '',
    score: numberOf(score),
  }
}

export function readLastDeal(raw: unknown): LastDeal {
  const { deal, number, dealset, users, initial, url } = recordOf(raw)
  return {
    deal: textOf(deal) ?? '',
    number: numberOf(number) ?? 0,
    dealset: textOf(dealset) || undefined,
    users: listOf(users).map(user => textOf(user) ?? ''),
    initial: textOf(initial) ?? '',
    url: textOf(url) ?? '',
    outcome: readOutcome(raw),
  }
}

/** North-South's "3", "-5.5" or "55%" as the given seat counts it. */
export function ownResult(text: string, seat: number): { value: number; isPercent: boolean } | undefined {
  // parseFloat() ignores the sign at the end, so "55%" gives 55, which is 45 for seat 1.
  const isPercent = text.endsWith('%')
  const value = Number.parseFloat(text)
  return Number.isNaN(value) ? undefined : { value: seenFrom(seat, value, isPercent), isPercent }
}
