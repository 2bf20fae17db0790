import { guarded, reportFailure } from '../../base/log'
import type { Movable } from './placement'

/** A move that waits for its turn. */
export interface Step {
  element: Movable
  /** Steps that follow each other with the same group are played together. */
  group?: unknown
  duration: number
  run(ms: number): Promise<void>
  /** Goes to the end of the move at once. */
  instant(): void
}

interface Waiting extends Step {
  done(): void
}

interface Chain {
  waiting: Waiting[]
  playing: Waiting[]
  isPlaying: boolean
  idlers: (() => void)[]
}

/** More than so many moves behind, a chain places its elements at once until it has caught up. */
const CATCH_UP = 3

/**
 * Moves that belong together are played in order: a trick is gathered after its last card has arrived. The key of a
 * chain is usually the table; a chain lives only while it has something to do, so that it holds no table back.
 */
export class Chains {
  private readonly chains = new Map<unknown, Chain>()

  /** Resolves when the step was played, taken out or flushed. */
  add(key: unknown, step: Step): Promise<void> {
    return new Promise(done => {
      let chain = this.chains.get(key)
      if (!chain) this.chains.set(key, (chain = { waiting: [], playing: [], isPlaying: false, idlers: [] }))
      chain.waiting.push({ ...step, done })
      // Whatever else the present work adds stands in the queue before the first step begins.
      queueMicrotask(() => this.pump(key))
    })
  }

  /** Takes the element's waiting steps out: somebody has placed it elsewhere meanwhile. */
  takeOut(element: Movable): void {
    for (const chain of this.chains.values()) {
      const out = chain.waiting.filter(step => step.element === element)
      if (out.length === 0) continue
      chain.waiting = chain.waiting.filter(step => step.element !== element)
      for (const step of out) step.done()
    }
  }

  /** Brings every waiting step to its end at once. Gives the elements that are just moving. */
  flush(key?: unknown): Movable[] {
    const keys = key === undefined ? [...this.chains.keys()] : [key]
    return keys.flatMap(each => {
      const chain = this.chains.get(each)
      if (!chain) return []
      for (const step of chain.waiting.splice(0)) {
        guarded(() => step.instant())
        step.done()
      }
      return chain.playing.map(({ element }) => element)
    })
  }

  idle(key: unknown): Promise<void> {
    const chain = this.chains.get(key)
    return chain ? new Promise(resolve => chain.idlers.push(resolve)) : Promise.resolve()
  }

  busy(key: unknown): boolean {
    const chain = this.chains.get(key)
    return chain !== undefined && (chain.isPlaying || chain.waiting.length > 0)
  }

  isWaiting(element: Movable): boolean {
    return [...this.chains.values()].some(({ waiting }) => waiting.some(step => step.element === element))
  }

  isPlaying(element: Movable): boolean {
    return [...this.chains.values()].some(({ playing }) => playing.some(step => step.element === element))
  }

  private pump(key: unknown): void {
    const chain = this.chains.get(key)
    if (!chain || chain.isPlaying) return
    const head = chain.waiting[0]
    if (!head) {
      this.chains.delete(key)
      for (const idler of chain.idlers) idler()
      return
    }
    const size = head.group ? chain.waiting.findIndex(({ group }) => group !== head.group) : 1
    chain.playing = chain.waiting.splice(0, size < 0 ? chain.waiting.length : size)
    chain.isPlaying = true
    void this.play(key, chain, unitsOf(chain.waiting) > CATCH_UP)
  }

  private async play(key: unknown, chain: Chain, isLate: boolean): Promise<void> {
    const batch = chain.playing
    await Promise.all(batch.map(step => step.run(isLate ? 0 : step.duration).catch(reportFailure)))
    for (const step of batch) step.done()
    queueMicrotask(() => {
      chain.playing = []
      chain.isPlaying = false
      this.pump(key)
    })
  }
}

/** How many batches the steps make. */
const unitsOf = (steps: readonly Step[]) =>
  steps.filter(({ group }, index) => !group || group !== steps[index - 1]?.group).length
