/*
 * Checks the bridge solver against known deals and times it, in Node and without opening a house.
 * One engine and one solver serve the whole run, and what they remember of a deal can speed up the
 * next question about it, so the sequence of questions is part of the measurement. The tables come
 * first, then the given position of each deal, then a position 18 cards deep.
 */
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { sum } from '../src/base/numbers'
import { Engine } from '../src/dds/bridge/engine'
import { ALL, DDSolver } from '../src/dds/bridge/solver'
import { atMost, below, noted, type Section } from './figure'
import { average, time, worst } from './measure'

interface Known {
  readonly board: string
  readonly table: unknown
  readonly trump: string
  readonly plays: string[]
}

/** 60 of the 300 known deals, or as many as DEALS says. */
export const dds: Section = async function* () {
  const lines = readFileSync(resolve('src/dds/bridge/fixtures/deals.jsonl'), 'utf8').trim().split('\n')
  // 300 lines and 60 deals give a step of 5, which takes the indexes 0, 5, 10 and so on. A `DEALS`
  // that is missing, 0 or not a number counts as 60; one above the number of lines takes them all.
  const step = lines.length / (Number(process.env.DEALS) || 60)
  const deals = lines.filter((_, index) => index % step < 1).map((line): Known => JSON.parse(line))
  const engine = await Engine.load()
  const solver = new DDSolver().attach(engine)
  // Solved once untimed, so that first-time work burdens no figure and its positions stay out of
  // `tried`.
  solver.ddTable(deals[0]!.board)

  let wrong = 0
  const before = engine.tried
  const tables = deals.map(({ board, table }) =>
    time(() => {
      const answer = solver.ddTable(board)
      if (Object.entries(table as object).some(([strain, row]) => !isSame(row, answer[strain as keyof typeof answer])))
        wrong++
    }),
  )
  // The count is of 32 bits.
  const tried = (engine.tried - before) >>> 0
  const seconds = sum(tables) / 1000
  const leads = deals.map(({ board, trump, plays }) => time(() => solver.nextPlays(board, trump, plays, ALL)))
  const middles = deals.map(({ board, trump }) => {
    // Found outside the clock. 18 cards are four tricks and two cards of the fifth.
    const plays = playOn(solver, board, trump, 18)
    // Another deal makes the engine forget this one.
    solver.nextPlays('N:A... K... Q... J...', 'N', [], ALL)
    return time(() => solver.nextPlays(board, trump, plays, ALL))
  })
  yield atMost(0, `Bridge, wrong tables among ${deals.length} known deals`, wrong)
  yield below(400, 'Bridge, the table of a deal, on average', average(tables), 'ms')
  yield below(2000, 'Bridge, the table of a deal, at worst', worst(tables), 'ms')
  yield noted('Bridge, every card of the first trick, on average', average(leads), 'ms')
  yield noted('Bridge, every card after 18 played, on average', average(middles), 'ms')
  yield below(50, 'Bridge, every card after 18 played, at worst', worst(middles), 'ms')
  yield noted('Bridge, positions a second', tried / seconds / 1e6, 'million')
  yield below(100, "Bridge, the solver's memory", engine.megabytes, 'MB')
}

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

/** The first cards of the best play. */
function playOn(solver: DDSolver, board: string, trump: string, count: number): string[] {
  const plays: string[] = []
  while (plays.length < count) {
    // Asked anew after each card, so that every choice takes the cards before it into account.
    const answer = solver.nextPlays(board, trump, plays, 1)
    if ('error' in answer) throw new Error(answer.message)
    plays.push(answer.plays[0]!.rank + answer.plays[0]!.suit)
  }
  return plays
}
