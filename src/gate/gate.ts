import type { End } from '../base/scope'
import type {
  CallOptions,
  ConnPhase,
  GateEvents,
  Handler,
  RecordHandler,
  Subscription,
  Targets,
  TokenSource,
} from './types'

const coming = (): never => {
  throw new Error('gate: being built')
}

/** The client's one road to the game service. */
export class Gate {
  /** `spec` is a topic, or a topic and one of its records: "room_9", "server.full". */
  subscribe(_spec: string, _handler: Handler): Subscription {
    return coming()
  }

  /** The signed-in user's private records; with a record name only that one. */
  subscribePrivate(_record: string | Handler, _handler?: Handler): Subscription {
    return coming()
  }

  /** Resolves with the reply's value; fails with a message. */
  call(_method: string, _args?: unknown, _options?: CallOptions): Promise<unknown> {
    return coming()
  }

  /** A call without a reply; whether it was written. */
  send(_method: string, _args?: unknown): Promise<boolean> {
    return coming()
  }

  /** Hears every change of a topic, or of all topics that begin alike ("user_*"), without subscribing any. */
  addParser(_pattern: string, _handler: Handler): this {
    return coming()
  }

  removeParser(_pattern: string, _handler: Handler): this {
    return coming()
  }

  /** The result ends the listening. */
  on<K extends keyof GateEvents>(_name: K, _listener: (value: GateEvents[K]) => void): End {
    return coming()
  }

  /** Writes records into the mirror as if the service had set them. */
  setLocal(_topic: string, _records: Readonly<Record<string, unknown>>): void {
    coming()
  }

  /** Empties a topic of the mirror. */
  dropLocal(_topic: string): void {
    coming()
  }

  /** The current value of "<topic>.<record>". */
  get(_key: string): unknown {
    return coming()
  }

  getMap(_key: string): ReadonlyMap<string, string> | undefined {
    return coming()
  }

  /** Takes lines as if they had been received. */
  feed(_text: string): void {
    coming()
  }

  get connPhase(): ConnPhase {
    return coming()
  }

  /** The address in use, or chosen. */
  get activeUrl(): string | undefined {
    return coming()
  }

  /** Signs in with the token, now and on every later connection until `logout`. */
  login(_token: TokenSource): this {
    return coming()
  }

  logout(): this {
    return coming()
  }

  connect(_targets: Targets): this {
    return coming()
  }

  /** Everything the gate knows about its own state, for bug reports. */
  report(): GateReport {
    return coming()
  }

  /** The same in one line for a person. */
  summary(): string {
    return coming()
  }
}

export interface GateReport {
  active: string | undefined
  connected: boolean
  authed: boolean
  loginPendingMs: number
  traffic: { bytesSent: number; bytesReceived: number; messagesSent: number; messagesReceived: number }
}

export type { RecordHandler }
