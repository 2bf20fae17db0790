import { log, reportFailure } from './log'

/**
 * The events of the client and the value that each carries. The feature that fires an event adds it by declaration
 * merging: `declare module '../base/bus' { interface BusEvents { goroom: string } }`. `undefined` means no value.
 * An event that is posted with `delay(name)` arrives with the page message that carried it.
 */
export interface BusEvents {
  ready: string
  newmodule: string
}

export type EventName = keyof BusEvents & string
export type Handler<K extends EventName> = (value: BusEvents[K]) => void
type AnyHandler = (value: never) => void

/** A function for the idle queue; `_comment` is logged when it runs. */
export interface IdleTask {
  (): void
  _comment?: string
}

/** What the bus needs of the page it lives in. */
export interface BusPage {
  /** Sends the name to the page's own window; the window's message listener hands it to `received`. */
  post(name: string): void
  whenIdle(run: () => void): void
  isComplete(): boolean
}

export class EventBus {
  private readonly handlers = new Map<string, Set<AnyHandler>>()
  private readonly once = new WeakSet<AnyHandler>()
  private readonly posted = new Set<string>()
  private idleQueue = new Set<IdleTask>()
  private running: Set<IdleTask> | undefined
  private idleRequested = false

  constructor(private readonly page: BusPage) {}

  /** Subscribes, and gives what ends the subscription: `scope.add(Bus.on('loggedin', …))`. */
  on<K extends EventName>(name: K | readonly K[], handler: Handler<K>): () => void {
    for (const each of typeof name === 'string' ? [name] : name) {
      if (each === 'ready' && this.page.isComplete()) (handler as Handler<'ready'>)('ready')
      else this.handlersOf(each).add(handler as AnyHandler)
    }
    return () => this.off(name, handler)
  }

  off<K extends EventName>(name: K | readonly K[], handler: Handler<K>): void {
    for (const each of typeof name === 'string' ? [name] : name) this.handlers.get(each)?.delete(handler as AnyHandler)
  }

  /** The value of the event's next firing. */
  next<K extends EventName>(name: K): Promise<BusEvents[K]> {
    return new Promise<BusEvents[K]>(resolve => {
      this.once.add(resolve as AnyHandler)
      this.handlersOf(name).add(resolve as AnyHandler)
    })
  }

  /** `on` and `next` by the name under which outside pages know them. Our own code does not use it. */
  dispatch<K extends EventName>(name: K | readonly K[], handler?: Handler<K>): Promise<BusEvents[K]> | undefined {
    if (handler) this.on(name, handler)
    else if (typeof name === 'string') return this.next(name as K)
    return undefined
  }

  /** `off` for outside pages. */
  undispatch<K extends EventName>(name: K | readonly K[], handler: Handler<K>): void {
    this.off(name, handler)
  }

  /** Calls every handler at once, in the order of subscription; one added meanwhile is reached too. */
  fire<K extends EventName>(name: K, ...[value]: BusEvents[K] extends undefined ? [] : [value: BusEvents[K]]): void {
    this.fireNamed(name, value)
  }

  /** For names that arrive from outside as text: an unknown one reaches nobody. */
  fireNamed(name: string, value: unknown): void {
    const held = this.handlers.get(name)
    if (!held) return
    for (const handler of held) {
      if (this.once.has(handler)) held.delete(handler)
      handler(value as never)
    }
  }

  /** Runs a function once when the page is idle, or fires the event after the current work. */
  delay(what: EventName): true
  delay(what: IdleTask): void
  delay(what: EventName | IdleTask): true | undefined {
    if (typeof what === 'string') {
      if (!this.posted.has(what)) {
        this.posted.add(what)
        this.page.post(what)
      }
      return true
    }
    // Callers outside our modules may come with nothing.
    if (typeof what !== 'function') return undefined
    this.running?.delete(what)
    this.idleQueue.add(what)
    this.requestIdle()
    return undefined
  }

  undelay(task: IdleTask): void {
    this.idleQueue.delete(task)
  }

  isdelayed(task: IdleTask): boolean {
    return this.idleQueue.has(task) || (this.running?.has(task) ?? false)
  }

  /** Takes a name back from the page's message listener. */
  received(name: string, message: unknown): void {
    this.posted.delete(name)
    this.fireNamed(name, message)
  }

  private handlersOf(name: string): Set<AnyHandler> {
    let held = this.handlers.get(name)
    if (!held) this.handlers.set(name, (held = new Set()))
    return held
  }

  private requestIdle(): void {
    if (this.idleRequested) return
    this.idleRequested = true
    this.page.whenIdle(() => this.runIdle())
  }

  private runIdle(): void {
    this.idleRequested = false
    const batch = this.idleQueue
    this.idleQueue = new Set()
    this.running = batch
    for (const task of batch) {
      batch.delete(task)
      if (task._comment) log(`DELAY: ${task._comment}`)
      // One failing task must not cost the others their turn.
      try {
        task()
      } catch (failure) {
        reportFailure(failure)
      }
    }
    this.running = undefined
  }
}

const livePage: BusPage = {
  post(name) {
    if (typeof window === 'undefined') setTimeout(() => Bus.received(name, undefined))
    else window.postMessage(name, window.origin === 'null' ? '*' : window.origin)
  },
  whenIdle(run) {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: 100 })
    else if (typeof requestAnimationFrame === 'function') requestAnimationFrame(run)
    else setTimeout(run)
  },
  isComplete: () => typeof document !== 'undefined' && document.readyState === 'complete',
}

/** The client's one event bus. */
export const Bus = new EventBus(livePage)
