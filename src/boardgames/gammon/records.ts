import { log } from '../../base/log'
import { flagOf, numberOf, readText } from '../../gate/read'
import { readFields, TABLE_RECORDS } from '../../table/records'
import type { Routes } from '../../table/routes'
import type { Colour } from './position'

const TEXTS = ['dices', 'mtree', 'pos', 'nocube', 'all', 'rules', 'bgtype', 'caucasian', 'block6'] as const

/** Whose turn it is, and what the roll allows. A text that the service left out is empty. */
export interface MoveRecord extends Readonly<Record<(typeof TEXTS)[number], string>> {
  /** The seat to move, which is also its colour. */
  readonly plno: Colour
  /** The seat must roll first. */
  readonly waitdrop: boolean
  readonly fromhead: number
  /** The table finds the legal moves itself. */
  readonly openmove: boolean
}

export function readMove(raw: unknown): MoveRecord | undefined {
  const fields = readFields(raw)
  const plno = numberOf(fields?.plno)
  if (!fields || (plno !== 0 && plno !== 1)) {
    if (raw) log(`gammon: move skipped, cannot read ${JSON.stringify(raw)}`)
    return undefined
  }
  const texts = Object.fromEntries(TEXTS.map(name => [name, readText(fields[name])]))
  return {
    ...(texts as Record<(typeof TEXTS)[number], string>),
    plno,
    waitdrop: flagOf(fields.waitdrop),
    fromhead: numberOf(fields.fromhead) ?? 0,
    openmove: false,
  }
}

const readWords = (raw: unknown): string[] => readText(raw).split(' ')

export const GAMMON_RECORDS = {
  ...TABLE_RECORDS,
  move: readMove,
  openmove: readMove,
  bgpos: readText,
  /** "w65f": the colour, then each die with "f" when it is used, or "h" when half used. */
  bgdices: readText,
  /** "12 18" */
  bgmove: (raw: unknown) => readWords(raw).map(numberOf),
  /** "12-18-18-23": the steps of the move so far. */
  bgcurrent: readText,
  bgpips: readWords,
  /** An empty text is seat 0; none is -1. */
  bgfirstmove: (raw: unknown) => Number(readText(raw)),
  bghopeless: (raw: unknown) => numberOf(raw) ?? -1,
  cube: readText,
}

export type GammonRoutes = Routes<typeof GAMMON_RECORDS>
