/*
 * Conducts one simulation across several workers. The constructor registers the task and starts
 * the runners; their messages come in through `take`, which adds up the results and dismisses
 * runners that end or fail. `checkDone` compares the totals with the limits after each accepted
 * message, once a second, and on the user's break. Each way to the end leads through `done`, which
 * stops the workers, settles `outcome` and draws for the last time. Redraws pass through
 * `checkResultHolder`, which spaces them out.
 */
import type { Clock } from '../../base/clock'
import { Scope } from '../../base/scope'
import type { Distribution } from '../conditions'
import type { SolverFront, SolverWorker } from '../front'
import type { Progress } from '../simulation'
import { GlobalStat } from './stat'

/** The conditions of a simulation, with what only its task reads. */
export type RunConditions = Distribution & { readonly runners?: number; readonly desc?: string }

/** `completed` is false after the user's break; undefined when no runner ever posted. */
export type Outcome = { readonly completed?: false } | Progress['result'] | undefined

export interface TaskOptions {
  readonly distribution: RunConditions
  readonly limits: { readonly boards: number; readonly seconds: number }
  readonly signal?: AbortController | undefined
}

export interface TaskTools {
  readonly front: Pick<SolverFront, 'createWorker' | 'tasks'>
  readonly clock: Clock
  readonly cores: number
  /** Runners then tell every deal, and one that comes twice is reported. */
  readonly logging: boolean
  log(text: string): void
  report(text: string): void
}

const REDRAW_EVERY = 200
let lastId = 0

/** One core stays with the page. */
export const countRunners = (wish: number | undefined, cores: number): number =>
  Math.max(1, Math.floor(Math.min(wish || (cores - 1) / 2, cores - 1)))

/** One simulation over several workers: starts them, adds up their posts, and ends at its limits. */
export class Task {
  /**
   * The key in `front.tasks`, also sent to the workers as `uniq`.
   */
  readonly taskid = String(++lastId)
  readonly globalStat = new GlobalStat()
  readonly outcome: Promise<Outcome>
  /**
   * Empty from the start until the first pause; `running` appears only after a resume.
   */
  state: '' | 'paused' | 'running' | 'finished' = ''
  /** A runner has died, or has never started. */
  hasFailed = false
  /** Called at most five times a second, and once more at the end. */
  onRedraw: (() => void) | undefined
  /** Each with the deals that it has told. */
  private readonly workers = new Map<SolverWorker, Set<string>>()
  private readonly scope = new Scope()
  private resolve!: (outcome: Outcome) => void
  /**
   * The first result posted, or the mark of a user's break; `outcome` resolves with it. The totals
   * are in `globalStat`.
   */
  private result: Outcome
  private startTime: number
  /** Since when the time stands still. */
  private stopTime: number | undefined
  /**
   * Lets the first redraw through without a wait.
   */
  private lastRedraw = Number.NEGATIVE_INFINITY
  private cancelRedraw: (() => void) | undefined

  constructor(
    readonly options: TaskOptions,
    private readonly tools: TaskTools,
  ) {
    // A promise runs its executor at once, so `resolve` is set before anything below can call
    // `done`.
    this.outcome = new Promise(resolve => (this.resolve = resolve))
    this.startTime = tools.clock.now()
    tools.front.tasks.set(this.taskid, this)
    // Runners that find no deal, or hang, post nothing.
    this.scope.add(tools.clock.every(1000, () => this.checkDone() || this.checkResultHolder()))
    // A signal aborted beforehand fires no event; the check each second catches that case.
    if (options.signal) this.scope.listen(options.signal.signal, 'abort', () => this.checkDone())
    this.goWorker(countRunners(options.distribution.runners, tools.cores))
  }

  get ispaused(): boolean {
    return this.state === 'paused'
  }

  get isfinished(): boolean {
    return this.state === 'finished'
  }

  /** Milliseconds, without the pauses. */
  get elapsed(): number {
    return (this.stopTime ?? this.tools.clock.now()) - this.startTime
  }

  get progressPercent(): number {
    const { boards, seconds } = this.options.limits
    // The limit that is nearer decides: 40 of 100 boards after 30 of 60 seconds make 50 per cent.
    return Math.min(100, 100 * Math.max(this.globalStat.count / boards, this.elapsed / (seconds * 1000)))
  }

  take(message: { readonly uniq: unknown } | undefined, worker: SolverWorker): void {
    // Messages from a worker already dismissed are ignored, so late posts do not alter the final
    // figures.
    if (!this.workers.has(worker)) return
    if (!message) this.hasFailed = true
    const { result, progress, state } = (message ?? {}) as Partial<Progress>
    if (result) {
      this.globalStat.addMetric(result)
      this.result ??= result
      if (this.tools.logging) this.checkRepeats(result.logstr, worker)
      this.checkResultHolder()
    }
    // The result has been added by now, so the boards in a runner's last post still count.
    if (!result || !progress || state === 'finished' || state === 'aborted') {
      worker.terminate()
      this.workers.delete(worker)
    }
    if (!this.checkDone() && this.workers.size === 0) this.done('No more workers')
  }

  pause(): void {
    if (this.isfinished) return
    // Moves the start forward by the length of the pause: begun at 0, paused at 30 s and resumed
    // at 150 s, the task counts from 120 s. This must come before `stopTime` changes, since
    // `elapsed` reads it.
    this.startTime = this.tools.clock.now() - this.elapsed
    this.state = this.ispaused ? 'running' : 'paused'
    this.stopTime = this.ispaused ? this.tools.clock.now() : undefined
    const action = this.ispaused ? 'pausecalculate' : 'resumecalculate'
    for (const worker of this.workers.keys()) worker.postMessage({ action })
    this.checkResultHolder(true)
  }

  /** Doubles the runners as far as there are cores; false when the task does not run. */
  turbo(): boolean {
    if (this.ispaused || this.isfinished) return false
    const { size } = this.workers
    // With 8 cores, 3 runners become 6, and the next call brings them to 7.
    this.goWorker(Math.max(1, Math.min(this.tools.cores - 1, 2 * size) - size))
    return true
  }

  private goWorker(count: number): void {
    const { front, logging } = this.tools
    for (let made = 0; made < count; made++) {
      const worker = front.createWorker()
      this.workers.set(worker, new Set())
      // The limits are not part of the message: they hold for the total of all runners, which
      // `checkDone` watches here.
      worker.postMessage({
        instance: this.workers.size,
        uniq: this.taskid,
        name: `W${Math.round(Math.random() * 1000)}`,
        state: this.state,
        logging,
        distribution: this.options.distribution,
        calculate: true,
      })
    }
  }

  private checkDone(): boolean {
    const { signal, limits } = this.options
    const { count } = this.globalStat
    // The break comes first, so it sets the outcome even when a limit has been reached as well.
    if (signal?.signal.aborted) {
      this.result = { completed: false }
      this.done('User break')
    } else if (count >= limits.boards) this.done(`boards count: ${count}`)
    else if (this.elapsed > limits.seconds * 1000) this.done('time is over')
    return this.isfinished
  }

  private done(reason: string): void {
    const { front, clock, logging, log } = this.tools
    const { sums } = this.globalStat
    if (logging) log(`Task done: ${reason}; prepare ${sums.get('timing.prepare')} ms, dds ${sums.get('timing.dds')} ms`)
    this.state = 'finished'
    // A task that ends during a pause keeps the moment of that pause as its last.
    this.stopTime ??= clock.now()
    this.scope.end()
    front.tasks.delete(this.taskid)
    for (const worker of this.workers.keys()) worker.terminate()
    this.workers.clear()
    this.resolve(this.result)
    // Comes last, so that the view finds the finished state; being forced, it also cancels a
    // redraw still waiting.
    this.checkResultHolder(true)
  }

  private checkResultHolder(force = false): void {
    const { clock } = this.tools
    const wait = this.lastRedraw + REDRAW_EVERY - clock.now()
    if (!force && wait > 0) {
      // Requests during the wait share one timer: at 50 ms after a redraw it is set for 150 ms,
      // and later ones add none.
      this.cancelRedraw ??= clock.after(wait, () => this.checkResultHolder(true))
      return
    }
    this.cancelRedraw?.()
    this.cancelRedraw = undefined
    this.lastRedraw = clock.now()
    this.onRedraw?.()
  }

  /**
   * Compares a deal with those of the same worker only; the same deal from two workers is not
   * reported.
   */
  private checkRepeats(text: string, worker: SolverWorker): void {
    const seen = this.workers.get(worker)
    for (const [, deal = ''] of text.matchAll(/##(.+?)##/g)) {
      if (seen?.has(deal)) {
        this.tools.log('Board repetition. Please send info to developer')
        this.tools.report('board repetition!')
      }
      seen?.add(deal)
    }
  }
}
