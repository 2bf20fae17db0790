import type { Clock } from './clock'

/** Something that can be undone or closed. */
export type End = () => void

/**
 * Owns what a feature opened (listeners, subscriptions, timers, observers) and closes it all at once.
 * What is added after the end is closed at once, so a late answer leaves nothing behind.
 */
export class Scope {
  /** While nobody knows whether the scope still lasts, as after a lost connection: resolves when it is known. */
  private ownDoubt: Promise<unknown> | undefined
  private ends: Set<End> | undefined = new Set()

  constructor(private readonly parent?: Scope) {}

  get ended(): boolean {
    return this.ends === undefined
  }

  get doubt(): Promise<unknown> | undefined {
    return this.ownDoubt ?? this.parent?.doubt
  }

  set doubt(doubt: Promise<unknown> | undefined) {
    this.ownDoubt = doubt
  }

  /** Closes `end` together with the scope. The result closes it earlier. */
  add(end: End): End {
    if (!this.ends) {
      end()
      return () => {}
    }
    this.ends.add(end)
    return () => {
      if (this.ends?.delete(end)) end()
    }
  }

  /** Listens to an event of a page object for as long as the scope lives. */
  listen<T extends Event = Event>(
    target: EventTarget,
    type: string,
    listener: (event: T) => void,
    options?: AddEventListenerOptions,
  ): End {
    target.addEventListener(type, listener as EventListener, options)
    return this.add(() => target.removeEventListener(type, listener as EventListener, options))
  }

  /** Runs `task` once after `ms`, unless the scope ends first. A timer that has fired is forgotten: scopes live for hours. */
  after(clock: Clock, ms: number, task: () => void): End {
    const release = this.add(
      clock.after(ms, () => {
        release()
        task()
      }),
    )
    return release
  }

  /** A scope that ends with this one at the latest. */
  child(): Scope {
    const child = new Scope(this)
    const release = this.add(() => child.end())
    child.add(release)
    return child
  }

  end(): void {
    const ends = this.ends
    this.ends = undefined
    for (const end of [...(ends ?? [])].reverse()) end()
  }
}
