import type { End } from '../base/scope'
import type { GateEvents } from './types'

type Listener<K extends keyof GateEvents> = (value: GateEvents[K]) => void
type Listeners = { [K in keyof GateEvents]?: readonly Listener<K>[] }

/** Tells the gate's events; a failing listener costs the others nothing. */
export class Emitter {
  /** The lists are replaced, never changed, so that an event reaches exactly those who listened when it began. */
  private readonly listeners: Listeners = {}

  constructor(private readonly note: (text: string) => void) {}

  on<K extends keyof GateEvents>(name: K, listener: Listener<K>): End {
    const held = this.of(name)
    if (!held.includes(listener)) this.keep(name, [...held, listener])
    return () =>
      this.keep(
        name,
        this.of(name).filter(each => each !== listener),
      )
  }

  /** Whether anybody would hear the event: for those that come with every line. */
  hears(name: keyof GateEvents): boolean {
    return this.of(name).length > 0
  }

  emit<K extends keyof GateEvents>(name: K, value: GateEvents[K]): void {
    for (const listener of this.of(name)) {
      try {
        listener(value)
      } catch (error) {
        this.note(`listener of '${name}' failed: ${failureText(error)}`)
        if (name !== 'handlererror') this.emit('handlererror', { error, minor: `on:${name}`, value: undefined })
      }
    }
  }

  private of<K extends keyof GateEvents>(name: K): readonly Listener<K>[] {
    return this.listeners[name] ?? []
  }

  private keep<K extends keyof GateEvents>(name: K, listeners: readonly Listener<K>[]): void {
    this.listeners[name] = listeners as Listeners[K]
  }
}

/** A caught failure with its stack, for the log. */
export function failureText(error: unknown): string {
  return error instanceof Error ? (error.stack ?? `${error.name}: ${error.message}`) : String(error)
}
