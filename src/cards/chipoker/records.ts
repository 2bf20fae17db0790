/*
 * Reads the raw records of this game into typed values. The table's common readers are taken over,
 * and the reader under each key fixes what the route of that name receives.
 */
import { numberOf, readText, recordOf } from '../../gate/read'
import { readBySeat, readFields, TABLE_RECORDS } from '../../table/records'
import type { Routes } from '../../table/routes'

/** The cards that the user is to place. */
export interface Offer {
  readonly hand: number | undefined
  readonly cards: string
  /** How many stay in the box. */
  readonly keep: number
}

/** The cards that a seat is placing. */
export interface Dealt {
  readonly seat: number
  readonly count: number
  readonly cards: string
}

/**
 * The offer lies under `on`; a missing `keep` counts as 0.
 */
function readOffer(raw: unknown): Offer | undefined {
  const { hand, cards, keep } = recordOf(recordOf(raw).on)
  return readFields(raw) && { hand: numberOf(hand), cards: readText(cards), keep: numberOf(keep) ?? 0 }
}

/** "1,3;sa,hk,dq" */
function readDealt(raw: unknown): Dealt | undefined {
  // "1,3;sa,hk,dq" gives seat 1, count 3 and three codes; "0,3;" gives empty cards. The seat is
  // still text when tested, so "0" passes, and text not starting with a digit gives undefined.
  const [, seat, count, cards = ''] = /^(\d),?(\d*);?(.*)$/.exec(readText(raw)) ?? []
  return seat ? { seat: Number(seat), count: Number(count), cards } : undefined
}

/** "sak;h23;" */
const readLines = (raw: unknown): readonly string[] => readText(raw).split(';')

export const CHIO_RECORDS = {
  ...TABLE_RECORDS,
  move: readOffer,
  chiomove: readDealt,
  chiomovecards: readText,
  chiomarkers: readBySeat,
  dealstates: readBySeat,
  chiohand_0: readLines,
  chiohand_1: readLines,
  chiohand_2: readLines,
}

export type ChioRoutes = Routes<typeof CHIO_RECORDS>
