import type { End } from '../base/scope'
import type { DealInfo } from './records'

/** What is told at one table that is no record, and the value of each. A part adds its own by declaration merging. */
export interface TableEvents {
  dealinfo: DealInfo
  /** The seats were checked anew. */
  checkplayers: undefined
  /** Another side may now be the lower one. */
  checkbottom: undefined
  nonameschanged: undefined
  tightly: boolean
  /** With its reason. */
  'layout:request': string
  /** The title as it is shown. */
  title: string
  /** The table came to the front, or left it. */
  active: boolean
  /** The wide bar was checked; `byScreen`: because the screen changed its shape. */
  widebar: { byScreen: boolean }
  /** The screen turned to or from upright. */
  portrait: boolean
}

type Name = keyof TableEvents & string
type Value<K extends Name> = undefined extends TableEvents[K] ? [value?: TableEvents[K]] : [value: TableEvents[K]]
type Listener = (value: unknown, name: string) => void

/** The methods by which an attached object hears events. */
export type Watches = { [K in Name as `watch_${K}`]?: (value: TableEvents[K]) => void }

/** The events of one table. */
export class Watcher {
  private readonly watchers = new Map<string, Set<Listener>>()
  private readonly objects = new Set<object>()
  private readonly last = new Map<string, unknown>()

  constructor(private readonly whenIdle: (task: () => void) => void) {}

  /** The object hears at once the last value of every event so far. */
  add(object: object): End {
    this.objects.add(object)
    for (const [name, value] of this.last) tell(object, name, value)
    return () => void this.objects.delete(object)
  }

  watch<K extends Name>(name: K, listener: (value: TableEvents[K], name: K) => void): End {
    const listeners = this.watchers.get(name) ?? new Set()
    this.watchers.set(name, listeners.add(listener as Listener))
    return () => void listeners.delete(listener as Listener)
  }

  call<K extends Name>(name: K, ...[value]: Value<K>): void {
    this.last.set(name, value)
    for (const listener of this.watchers.get(name) ?? []) listener(value, name)
    for (const object of this.objects) tell(object, name, value)
  }

  delay<K extends Name>(name: K, ...value: Value<K>): void {
    this.whenIdle(() => this.call(name, ...value))
  }
}

function tell(object: object, name: string, value: unknown): void {
  ;(object as Record<string, ((value: unknown) => void) | undefined>)[`watch_${name}`]?.(value)
}
