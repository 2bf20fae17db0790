import { numberOf, textOf } from '../../gate/read'
import { againstContract } from '../brief'
import type { PbnBoardRecord } from '../pbn/boards'
import { handsOf } from '../solo/start-data'
import type { EventRecord } from './viewer'

/** A file that holds a deal as it was played at several tables is the record of an event; any other gives nothing. */
export function eventOfFile(boards: readonly PbnBoardRecord[]): EventRecord | undefined {
  if (!boards.some(({ protocols }) => protocols)) return undefined
  return {
    name: boards[0]?.event,
    scoring: boards[0]?.scoring,
    boards: boards.map(board => {
      const { dealer, vulnerable, boardno, protocols = [board] } = board
      const [n, e, s, w] = handsOf({ ...board })
      return { n, e, s, w, dealer, vulnerable, boardno, protocols: protocols.map(protocolOf) }
    }),
  }
}

function protocolOf({ players, contract, declarer, result, score, auction, leader, p }: PbnBoardRecord): object {
  const level = numberOf(textOf(contract)?.charAt(0))
  const tricks = level && againstContract(textOf(result) ?? '', level)
  return { players, contract, declarer, tricks, score, auction, leader, p }
}
