import { type Answer, answer, type SolverRequest } from './answer'
import { PreferansSolver, type Question } from './solver'

export interface Params extends Question {
  readonly requestid?: unknown
}

/** What the front needs of a background worker. */
export type SolverWorker = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror' | 'onmessageerror'>

interface Waiting {
  readonly request: SolverRequest
  readonly settle: (answer: Answer) => void
}

/**
 * Answers in one background worker. Where there is none, or once it has failed, the same solver answers on the
 * page's thread.
 */
export class PreferansFront {
  private worker: SolverWorker | undefined
  private isInline = false
  private inline: PreferansSolver | undefined
  private lastUniq = 0
  /** In the order of sending. */
  private readonly waiting = new Map<number, Waiting>()

  constructor(private readonly startWorker: () => SolverWorker) {}

  /** Never rejects: what cannot be answered comes back with `error` and `message`. */
  request({ requestid, action, board, trump, plays, declarer }: Params): Promise<Answer> {
    const uniq = ++this.lastUniq
    const request = { uniq, requestid, action, board, trump, plays: Array.isArray(plays) ? [...plays] : [], declarer }
    const worker = this.getWorker()
    if (!worker) return Promise.resolve(answer(this.solver, request))
    return new Promise(settle => {
      this.waiting.set(uniq, { request, settle })
      worker.postMessage(request)
    })
  }

  /** The solver on the page's thread, with tables of its own. */
  get solver(): PreferansSolver {
    this.inline ??= new PreferansSolver()
    return this.inline
  }

  private getWorker(): SolverWorker | undefined {
    if (this.worker || this.isInline) return this.worker
    try {
      const worker = this.startWorker()
      worker.onmessage = ({ data }: MessageEvent<Answer>) => this.settle(data)
      worker.onerror = worker.onmessageerror = () => this.goInline()
      this.worker = worker
    } catch {
      this.isInline = true
    }
    return this.worker
  }

  private settle(result: Answer): void {
    const waiting = this.waiting.get(result.uniq)
    this.waiting.delete(result.uniq)
    waiting?.settle(result)
  }

  private goInline(): void {
    this.worker?.terminate()
    this.worker = undefined
    this.isInline = true
    for (const { request } of this.waiting.values()) this.settle(answer(this.solver, request))
  }
}
