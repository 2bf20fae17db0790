import { PreferansFront } from './front'
import type { Question } from './solver'
import SolverWorker from './worker?worker&inline'

// The worker's script is part of this module: nothing is fetched, and a page of any origin may start it.
const front = new PreferansFront(() => new SolverWorker())

export const request = front.request.bind(front)

// At once, on the page's thread:
export const solveSync = (question: Question) => front.solver.handle(question)
export const solvePosition = (board: string, trump: string, plays: string[], declarer: string | number) =>
  front.solver.solvePosition(board, trump, plays, declarer)
export const stats = () => front.solver.stats()
