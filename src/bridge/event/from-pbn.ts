/*
 * Turns the boards of a file into the record that the event viewer takes. The first board gives
 * the event its name and scoring, and each result is reduced to a protocol.
 */
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { againstContract } from '../brief'
import { handsOf } from '../solo/start-data'
import type { EventRecord } from './viewer'

/** A file that holds a deal as it was played at several tables is the record of an event; any other gives nothing. */
export function eventOfFile(given: readonly unknown[]): EventRecord | undefined {
  const boards = given.map(recordOf)
  if (!boards.some(board => listOf(board.protocols).length > 0)) return undefined
  return {
    name: boards[0]?.event,
    scoring: boards[0]?.scoring,
    boards: boards.map(board => {
      const { dealer, vulnerable, boardno } = board
      const [n, e, s, w] = handsOf(board)
      // A board without a list becomes its own single protocol, so one played at only one table
      // still has a result.
      const protocols = listOf(board.protocols)
      return {
        n,
        e,
        s,
        w,
        dealer,
        vulnerable,
        boardno,
        protocols: (protocols.length ? protocols : [board]).map(protocolOf),
      }
    }),
  }
}

function protocolOf(given: unknown): object {
  const { players, contract, declarer, result, score, auction, leader, p } = recordOf(given)
  // "4S" gives level 4. Without a level `againstContract` is not called, and `tricks` stays falsy.
  const level = numberOf(textOf(contract)?.charAt(0))
  const tricks = level && againstContract(textOf(result) ?? '', level)
  return { players, contract, declarer, tricks, score, auction, leader, p }
}
