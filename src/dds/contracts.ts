import { type Scores, scoreContract } from '../cards/deal/scores'

/** A contract whose results a simulation adds up. */
export interface ScoredContract {
  /** "4sE". */
  readonly code: string
  /** Tricks needed. */
  readonly level: number
  readonly trump: string
  readonly declarer: number
  /** North-South's scores for every number of tricks: declarer not vulnerable, then vulnerable. */
  readonly scores: readonly (readonly [Scores, Scores])[]
}

/** What is solved once for each board, however many contracts share it. */
export interface Pair {
  readonly trump: string
  readonly declarer: number
  readonly contracts: readonly ScoredContract[]
}

/** Reads "5sN,4nS,4sEX"; the same contract counts once, and what is none is passed over. */
export function readContracts(text: string | undefined): ScoredContract[] {
  const codes = new Set((text ?? '').split(',').map(item => item.trim().slice(0, 3)))
  return [...codes].filter(code => /^[1-7][shdcn][nesw0-3]$/i.test(code)).map(readContract)
}

function readContract(code: string): ScoredContract {
  const bid = { level: Number(code.charAt(0)), strain: code.charAt(1).toLowerCase() }
  const declarer = 'nesw0123'.indexOf(code.charAt(2).toLowerCase()) % 4
  const forNorthSouth = ([plain, doubled, redoubled]: Scores): Scores =>
    declarer % 2 === 0 ? [plain, doubled, redoubled] : [-plain, -doubled, -redoubled]
  const scores = Array.from(
    { length: 14 },
    (_, tricks) =>
      [forNorthSouth(scoreContract(bid, tricks, false)), forNorthSouth(scoreContract(bid, tricks, true))] as const,
  )
  return { code, level: bid.level + 6, trump: bid.strain, declarer, scores }
}

export function pairContracts(contracts: readonly ScoredContract[]): Pair[] {
  const isFirst = ({ trump, declarer }: ScoredContract, index: number) =>
    contracts.findIndex(each => each.trump === trump && each.declarer === declarer) === index
  return contracts.filter(isFirst).map(({ trump, declarer }) => ({
    trump,
    declarer,
    contracts: contracts.filter(each => each.trump === trump && each.declarer === declarer),
  }))
}
