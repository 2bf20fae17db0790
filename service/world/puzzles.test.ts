/*
 * Plays each sample puzzle that has cards to play, with the double-dummy solver choosing the
 * user's cards, and expects a win.
 */
import { expect, test } from 'vitest'
import { TestSolo } from '../../src/bridge/solo/table.fixture'
import { DDSolver } from '../../src/dds/bridge/solver'
import { PUZZLES } from './puzzles'

const played = PUZZLES.filter(({ board }) => !board.includes('marks='))

test.each(played)('puzzle $id can be won against the robots', async ({ board }) => {
  const solver = await new DDSolver().load()
  const solo = new TestSolo(board)
  const { deal, puzzle, play } = solo
  solo.startPhase()
  // Waits count as turns too, so a puzzle that stalls stops at 100 without a result and fails
  // below.
  for (let turn = 0; turn < 100 && !puzzle.result; turn++) {
    const answer = solver.nextPlays(deal.ddsPBN(), deal.trump?.toUpperCase(), deal.trick.ddsPlays, 1)
    const [best] = 'plays' in answer && deal.isUserSeat(deal.next) ? answer.plays : []
    if (best) play.tryCard((best.suit + best.rank).toLowerCase())
    else await solo.wait(1)
  }
  expect(puzzle.result).toBe('win')
})
