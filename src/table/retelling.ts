import type { Clock } from '../base/clock'
import { reportFailure } from '../base/log'
import type { End } from '../base/scope'

/**
 * How much of a table the service has told on a new connection. Private records come after the sign-in; "unsigned" is a
 * player who still waits for it.
 */
export type Progress = 'unsigned' | 'nothing' | 'public' | 'all'

const TICK_MS = 50
/**
 * For how many more ticks the table waits. What is private may be there no more; but before a player's sign-in nobody
 * knows, and a move on its way waits as long.
 */
const PATIENCE: Readonly<Record<Progress, number>> = { unsigned: 1200, nothing: 200, public: 20, all: 1 }

/**
 * On a new connection all records of a table come again, in any order and in several messages. The table hears them
 * together, so that it can see first what is over.
 */
export class Retelling {
  private tasks: (() => void)[] | undefined
  private endTick: End | undefined
  private ticksLeft = 0

  /** `resume` runs what has waited, and returns when the table is up to date. */
  constructor(private readonly view: { clock: Clock; progress(): Progress; resume(hear: () => void): void }) {}

  get isOn(): boolean {
    return this.tasks !== undefined
  }

  /** What waits from a connection that was lost again is told anew. */
  begin(): void {
    this.tasks = []
    this.ticksLeft = PATIENCE.unsigned
    this.tick()
  }

  /** Runs the task now, or after what was told before it. */
  hear(task: () => void): void {
    if (this.tasks) this.tasks.push(task)
    else task()
  }

  end(): void {
    this.endTick?.()
  }

  private tick(): void {
    this.endTick?.()
    this.endTick = this.view.clock.after(TICK_MS, () => {
      this.ticksLeft = Math.min(this.ticksLeft, PATIENCE[this.view.progress()]) - 1
      if (this.ticksLeft >= 0) this.tick()
      else this.resume()
    })
  }

  private resume(): void {
    const tasks = this.tasks ?? []
    this.tasks = undefined
    this.view.resume(() => {
      for (const task of tasks) {
        try {
          task()
        } catch (failure) {
          reportFailure(failure, 'table: a record told anew')
        }
      }
    })
  }
}
