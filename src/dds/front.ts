import { messageOf } from '../base/failure'
import type { Storage, StoredKeys } from '../base/storage'
import type { DDTable, NextPlays } from './bridge/solver'
import type { Distribution } from './conditions'
import type { Generated } from './dealing'
import type { Failure } from './refusal'

declare module '../base/storage' {
  interface StoredKeys {
    /** A tester's choice of the solver engine: "solver" or "dds". */
    ddsengine: string
  }
}

export type EngineName = 'solver' | 'dds'

/** A question about a board; which fields it needs depends on its action. */
export interface Question {
  /** "nextPlays" for what each card is worth, nothing for the table of all strains. */
  readonly action?: string
  /** The caller's own mark, returned as it came. */
  readonly requestid?: unknown
  /** "N:AK5.QT..98 …": the hands clockwise from the leader of the current trick. */
  readonly board?: string
  readonly trump?: string
  /** The current trick's cards: "5D". */
  readonly plays?: readonly string[]
  readonly declarer?: unknown
}

export interface GenerateQuestion {
  readonly distribution?: Distribution
  /** 8 unless given. */
  readonly count?: number
  readonly maxtries?: number
}

export type Answer<T> = { readonly uniq: string; readonly requestid?: unknown; readonly origin?: object } & (
  | T
  | Failure
)

/** What the front needs of a background worker. */
export type SolverWorker = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror' | 'onmessageerror'>

/** Takes the messages of workers of its own. */
export interface Task {
  /** `message` is undefined when the worker has died. */
  take(message: Message | undefined, worker: SolverWorker): void
}

interface Message {
  readonly uniq: string
  readonly action?: string
  readonly message?: string
}

interface Waiting {
  readonly origin: Record<string, unknown>
  readonly settle: (answer: never) => void
}

export interface FrontTools {
  pickEngine(): EngineName
  startWorker(): SolverWorker
  log(text: string): void
  report(text: string): void
}

/** Asks the bridge solver's workers and hands each answer to whoever is waiting for it. */
export class SolverFront {
  /** The tasks that have workers of their own, by id. */
  readonly tasks = new Map<string, Task>()
  private shared: SolverWorker | undefined
  private readonly waiting = new Map<string, Waiting>()
  private lastKey = 0
  private isReported = false

  constructor(private readonly tools: FrontTools) {}

  /** Never rejects: what cannot be answered comes back with `error` and `message`. */
  request(question: Question & { readonly action: 'nextPlays' }): Promise<Answer<NextPlays>>
  request(question: Question & { readonly action?: undefined }): Promise<Answer<DDTable>>
  request(question: Question): Promise<Answer<NextPlays | DDTable>>
  request({ requestid, action, board, trump, plays, declarer }: Question): Promise<Answer<NextPlays | DDTable>> {
    return this.ask({ requestid, action, board, trump, plays: plays && [...plays], declarer })
  }

  /** Deals under conditions. */
  generate({ distribution = {}, count = 8, maxtries }: GenerateQuestion): Promise<Answer<Generated>> {
    return this.ask({ action: 'generate', distribution: structuredClone(distribution), count, maxtries })
  }

  /** A worker with the page's engine. */
  createWorker(): SolverWorker {
    const worker = this.tools.startWorker()
    worker.onmessage = ({ data }: MessageEvent<Message>) => this.workerMessage(data, worker)
    worker.onerror = event => this.workerDied(worker, (event as ErrorEvent).message || 'the worker does not start')
    worker.onmessageerror = () => this.workerDied(worker, 'an answer cannot be read')
    worker.postMessage({ action: 'engine', engine: this.tools.pickEngine() })
    return worker
  }

  private ask<T>(record: Record<string, unknown> & { readonly action?: string | undefined }): Promise<Answer<T>> {
    const uniq = `${record.action || 'request'}_${++this.lastKey}`
    const given = Object.entries(record).filter(([, value]) => value !== undefined)
    const origin = { uniq, ...Object.fromEntries(given) }
    return new Promise<Answer<T>>(settle => {
      this.waiting.set(uniq, { origin, settle })
      try {
        this.shared ??= this.createWorker()
        this.shared.postMessage(origin)
      } catch (error) {
        this.fail(uniq, messageOf(error))
      }
    })
  }

  private workerMessage(message: Message, worker: SolverWorker): void {
    if (message.action === 'enginefail') {
      this.tools.log(`dds engine: ${message.message}`)
      this.reportOnce(`dds engine: solver failed, using dds: ${message.message}`)
      return
    }
    const asked = this.waiting.get(message.uniq)
    if (asked) {
      this.waiting.delete(message.uniq)
      asked.settle(message as never)
      return
    }
    const task = this.tasks.get(message.uniq)
    if (task) task.take(message, worker)
    else {
      this.tools.log(`task ${message.uniq} not found`)
      if (worker !== this.shared) worker.terminate()
    }
  }

  /** The next question starts a new worker; those that waited for this one are answered. */
  private workerDied(worker: SolverWorker, reason: string): void {
    worker.terminate()
    this.tools.log(`dds worker: ${reason}`)
    this.reportOnce(`dds worker: ${reason}`)
    if (worker !== this.shared) {
      for (const task of this.tasks.values()) task.take(undefined, worker)
      return
    }
    this.shared = undefined
    for (const uniq of [...this.waiting.keys()]) this.fail(uniq, reason)
  }

  private fail(uniq: string, reason: string): void {
    const asked = this.waiting.get(uniq)
    this.waiting.delete(uniq)
    const { origin, settle } = asked ?? {}
    settle?.({ uniq, requestid: origin?.requestid, origin, error: -98, message: `Solver failed: ${reason}` } as never)
  }

  private reportOnce(text: string): void {
    if (this.isReported) return
    this.isReported = true
    this.tools.report(text)
  }
}

/** The page's address may choose an engine, which is then kept; "auto" forgets the choice. */
export function pickEngine(
  wish: string | null,
  store: Pick<Storage<StoredKeys>, 'get' | 'set' | 'remove'>,
): EngineName {
  if (wish === 'auto') store.remove('ddsengine')
  else if (wish === 'solver' || wish === 'dds') store.set('ddsengine', wish)
  const choice = store.get('ddsengine')
  if (choice === 'solver' || choice === 'dds') return choice
  return 'WebAssembly' in globalThis ? 'solver' : 'dds'
}
