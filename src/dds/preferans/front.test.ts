/*
 * Checks that PreferansFront gives each caller his own answer, whether a worker solves the
 * question or the page's thread has to. HandWorker stores the requests and solves one with a real
 * PreferansSolver when a test names its index, so answers can come late, out of order or twice.
 * The other two tests make the worker fail, once after it has taken questions and once at the
 * start.
 */
import { expect, it } from 'vitest'
import { type Answer, answer, type SolverRequest } from './answer'
import { PreferansFront, type SolverWorker } from './front'
import { PreferansSolver } from './solver'

/**
 * One spade each: North's ace takes the only trick, hence the score of 1 below.
 */
const question = { action: 'nextPlays', board: 'N:A... K... Q...', trump: 'N', declarer: 'N' }

/** A worker that answers when told to. */
class HandWorker implements SolverWorker {
  onmessage: Worker['onmessage'] = null
  onmessageerror: Worker['onmessageerror'] = null
  onerror: Worker['onerror'] = null
  isEnded = false
  readonly received: SolverRequest[] = []
  private readonly solver = new PreferansSolver()

  postMessage(request: SolverRequest): void {
    this.received.push(structuredClone(request))
  }
  answer(index: number): void {
    const data = answer(this.solver, this.received[index]!)
    this.onmessage?.call(this as never, { data } as MessageEvent<Answer>)
  }
  fail(): void {
    // The event carries no message, so the front has to cope without a reason.
    this.onerror?.call(this as never, {} as ErrorEvent)
  }
  terminate(): void {
    this.isEnded = true
  }
}

it('gives each caller the answer to his own question', async () => {
  const worker = new HandWorker()
  const front = new PreferansFront(() => worker)
  const first = front.request({ ...question, requestid: 'a' })
  const second = front.request({ board: 'N:A... K...', requestid: 'b' })
  // The second question is answered first, and the first one twice; the repeat must do no harm.
  worker.answer(1)
  worker.answer(0)
  worker.answer(0)
  expect(await first).toMatchObject({
    uniq: 1,
    requestid: 'a',
    player: 'N',
    plays: [{ suit: 'S', rank: 'A', score: 1 }],
  })
  expect(await second).toEqual({
    uniq: 2,
    requestid: 'b',
    origin: { uniq: 2, requestid: 'b', board: 'N:A... K...', plays: [] },
    error: -201,
    message: 'Need 3 or 4 hands in PBN',
  })
  // The front's own solver has stored nothing, so the solving was done in the worker.
  expect(front.solver.stats().entries).toBe(0)
})

it('answers on the page’s thread, in order, when the worker fails', async () => {
  const worker = new HandWorker()
  let started = 0
  const front = new PreferansFront(() => {
    started++
    return worker
  })
  // Filled as the promises settle; Promise.all alone would hide a wrong order.
  const order: unknown[] = []
  const waiting = ['a', 'b', 'c'].map(requestid =>
    front.request({ ...question, requestid }).then(result => {
      order.push(result.requestid)
      return result
    }),
  )
  worker.fail()
  const results = await Promise.all(waiting)
  expect(order).toEqual(['a', 'b', 'c'])
  // Each origin equals the request that the worker had received, so the questions were taken over
  // unchanged.
  expect(results.map(result => result.origin)).toEqual(worker.received)
  expect(results[2]).toMatchObject({ plays: [{ rank: 'A', score: 1 }] })
  // Asked after the failure: the numbering goes on at 4, but the worker's count stays at 3 and no
  // second one is started.
  expect(await front.request(question)).toMatchObject({ uniq: 4, player: 'N' })
  expect([started, worker.isEnded, worker.received.length]).toEqual([1, true, 3])
})

it('does without workers where there are none', async () => {
  const front = new PreferansFront(() => {
    // What a platform without Worker throws when the name is used.
    throw new ReferenceError('Worker is not defined')
  })
  expect(await front.request(question)).toMatchObject({ uniq: 1, player: 'N', plays: [{ rank: 'A' }] })
})
