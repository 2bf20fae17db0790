import type { Failure } from '../refusal'
import type { DDTable, NextPlays, PreferansSolver, Question } from './solver'

/** A question on its way to the solver, wherever that runs. */
export interface SolverRequest extends Question {
  /** Tells the answers apart. */
  readonly uniq: number
  /** The caller's own mark, returned as it came. */
  readonly requestid: unknown
}

export type Answer = Pick<SolverRequest, 'uniq' | 'requestid'> & { readonly origin: SolverRequest } & (
    | NextPlays
    | DDTable
    | Failure
  )

/** The worker and the page's thread answer in the same form. */
export const answer = (solver: PreferansSolver, request: SolverRequest): Answer => ({
  uniq: request.uniq,
  requestid: request.requestid,
  origin: request,
  ...solver.handle(request),
})
