import { log } from '../../base/log'
import { CARD_RECORDS, readSeat } from '../../cards/tricks/records'
import { listOf, numberOf, readText, recordOf } from '../../gate/read'
import type { Routes } from '../../table/routes'
import { readTails } from './bones'

export interface DominoMove {
  seat: number | undefined
  /** `length` is twice the bones of the tail after the move; 0 when it is not told. */
  moves: readonly { tail: number; bone: string; length: number }[]
}

const MOST_TAILS = 4

/** {"plno":1,"tail":1,"bone":"53","length":2}, or with a list `moves` of such entries. */
function readDominoMove(raw: unknown): DominoMove | undefined {
  const fields = recordOf(raw)
  const moves = (fields.moves ? listOf(fields.moves) : [raw]).map(recordOf).map(({ tail, bone, length }) => ({
    tail: readSeat(tail) ?? 0,
    // As a number, a bone has lost its leading blank.
    bone: typeof bone === 'number' ? String(bone).padStart(2, '0') : readText(bone).toLowerCase(),
    length: numberOf(length) ?? 0,
  }))
  if (moves.every(({ tail, bone }) => tail < MOST_TAILS && /^[\da-j]{2}$/.test(bone)))
    return { seat: readSeat(fields.plno), moves }
  if (raw) log(`domino: move skipped, cannot read ${JSON.stringify(raw)}`)
  return undefined
}

const readMover = (raw: unknown) => readSeat(recordOf(raw).plno)

export const DOMINO_RECORDS = {
  ...CARD_RECORDS,
  dominotails: (raw: unknown) => readTails(readText(raw).toLowerCase()).slice(0, MOST_TAILS),
  dominomove: readDominoMove,
  dominopass: readMover,
  dominodraw: readMover,
}

export type DominoRoutes = Routes<typeof DOMINO_RECORDS>
