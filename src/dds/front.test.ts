/*
 * Drives SolverFront with fake workers that record what they are sent and answer only when a test
 * makes them, so a test decides the order of answers and failures. startFront keeps the started
 * workers, log lines and reports in arrays that the tests read after each step. No solver runs
 * here: the answers are made up and find their questions by uniq alone. The last test runs
 * pickEngine on a store in memory.
 */
import { expect, test } from 'vitest'
import { memoryStorage, type StoredKeys } from '../base/storage'
import { pickEngine, SolverFront, type SolverWorker } from './front'

class FakeWorker implements SolverWorker {
  onmessage: SolverWorker['onmessage'] = null
  onerror: SolverWorker['onerror'] = null
  onmessageerror: SolverWorker['onmessageerror'] = null
  isTerminated = false
  readonly received: Record<string, unknown>[] = []

  postMessage(message: Record<string, unknown>): void {
    // Copied as a real worker's postMessage would copy it, so later changes to the question cannot
    // alter the record.
    this.received.push(structuredClone(message))
  }

  terminate(): void {
    this.isTerminated = true
  }

  send(data: object): void {
    this.onmessage?.call(this as unknown as Worker, { data } as MessageEvent)
  }

  die(): void {
    // The front takes this event's message as the reason, which then shows up in the answers and
    // the report.
    this.onerror?.call(this as unknown as Worker, { message: 'out of memory' } as ErrorEvent)
  }
}

function startFront() {
  const workers: FakeWorker[] = []
  const logs: string[] = []
  const reports: string[] = []
  const front = new SolverFront({
    pickEngine: () => 'solver',
    startWorker: () => {
      const worker = new FakeWorker()
      workers.push(worker)
      return worker
    },
    log: text => logs.push(text),
    report: text => reports.push(text),
  })
  return { front, workers, logs, reports }
}

test('questions go out in order with a key each and only the fields that belong to them', async () => {
  const { front, workers } = startFront()
  // The cast lets in a field that Question lacks; request picks out the fields it knows, so
  // `players` stays behind.
  const table = front.request({ board: 'N:a', players: 4 } as object)
  const plays = front.request({ action: 'nextPlays', requestid: 9, board: 'N:b', trump: 'S', plays: ['5D'] })
  const deals = front.generate({ distribution: { 'n.hcp': '15+' } })
  const [worker] = workers
  expect(workers).toHaveLength(1)
  // createWorker posts the engine choice before ask posts the first question. One counter numbers
  // all kinds of question, hence 1, 2, 3 under different prefixes.
  expect(worker!.received).toEqual([
    { action: 'engine', engine: 'solver' },
    { uniq: 'request_1', board: 'N:a' },
    { uniq: 'nextPlays_2', action: 'nextPlays', requestid: 9, board: 'N:b', trump: 'S', plays: ['5D'] },
    { uniq: 'generate_3', action: 'generate', distribution: { 'n.hcp': '15+' }, count: 8 },
  ])
  // Answered in reverse, so only a lookup by uniq can settle the right promises. The error answer
  // resolves its promise as well.
  worker!.send({ uniq: 'generate_3', boards: [] })
  worker!.send({ uniq: 'nextPlays_2', requestid: 9, plays: [] })
  worker!.send({ uniq: 'request_1', error: -99, message: 'Wrong board' })
  expect(await Promise.all([table, plays, deals])).toMatchObject([{ error: -99 }, { requestid: 9 }, { boards: [] }])
})

test('a worker that dies answers all its questions; the next question starts another', async () => {
  const { front, workers, reports } = startFront()
  const asked = [front.request({ board: 'N:a', requestid: 4 }), front.generate({})]
  workers[0]!.die()
  expect(await Promise.all(asked)).toMatchObject([
    { uniq: 'request_1', requestid: 4, error: -98, message: 'Solver failed: out of memory' },
    { uniq: 'generate_2', error: -98 },
  ])
  expect(workers[0]!.isTerminated).toBe(true)
  expect(reports).toEqual(['dds worker: out of memory'])
  // The dead worker is no longer the shared one, so this question starts workers[1]. The counter
  // goes on from 2, which makes the key request_3.
  const next = front.request({ board: 'N:a' })
  workers[1]!.send({ uniq: 'request_3', S: {} })
  expect(await next).toMatchObject({ S: {} })
})

test('where no worker can be started a question is answered with an error', async () => {
  const front = new SolverFront({
    pickEngine: () => 'dds',
    startWorker: () => {
      // Thrown inside ask's try block, so it becomes an answer and the await below does not
      // reject.
      throw new Error('forbidden')
    },
    log: () => {},
    report: () => {},
  })
  expect(await front.request({ board: 'N:a' })).toMatchObject({ error: -98, message: 'Solver failed: forbidden' })
})

test('engine failures are logged each time and reported once', () => {
  const { front, logs, reports } = startFront()
  const workers = [1, 2, 3].map(() => front.createWorker())
  for (const worker of workers) (worker as FakeWorker).send({ action: 'enginefail', message: 'no memory' })
  expect(logs).toEqual(Array(3).fill('dds engine: no memory'))
  expect(reports).toEqual(['dds engine: solver failed, using dds: no memory'])
})

test('messages of a task reach it; a worker whose task is over is ended, the shared one never', () => {
  const { front, workers } = startFront()
  void front.request({ board: 'N:a' })
  const own = front.createWorker() as FakeWorker
  const taken: unknown[] = []
  // The waiting question has the key "request_1", so a message with uniq "1" misses it and goes to
  // this task.
  front.tasks.set('1', { take: message => taken.push(message) })
  own.send({ uniq: '1', state: '' })
  own.die()
  expect(taken).toEqual([{ uniq: '1', state: '' }, undefined])
  front.tasks.clear()
  // With the tasks gone, both workers send an unknown uniq. The new one is ended; workers[0] is
  // kept because the request above made it the shared one. The middle worker was ended by its own
  // death.
  for (const worker of [front.createWorker() as FakeWorker, workers[0]!]) worker.send({ uniq: '1' })
  expect(workers.map(({ isTerminated }) => isTerminated)).toEqual([false, true, true])
})

test('the address chooses an engine until it says "auto"', () => {
  const store = memoryStorage<StoredKeys>()
  // The wishes run in turn on one store: "dds" is kept through null and "nonsense", "auto" removes
  // it, and the default is "solver" because WebAssembly exists here.
  expect([null, 'dds', null, 'nonsense', 'auto', 'solver'].map(wish => pickEngine(wish, store))).toEqual([
    'solver',
    'dds',
    'dds',
    'dds',
    'solver',
    'solver',
  ])
})
