import { ManualClock } from '../base/clock'
import { memoryStorage, type StoredKeys, type TabKeys } from '../base/storage'
import type { GateSocket } from './connection/socket'
import { Gate } from './gate'
import type { EarlySocket, GatePage } from './page'
import type { GateSettings } from './settings'
import type { GateEvents } from './types'

/** A socket that does only what the test tells it. */
export class FakeSocket implements GateSocket {
  readyState = 0
  onopen: ((event: never) => void) | null = null
  onmessage: ((event: never) => void) | null = null
  onerror: ((event: never) => void) | null = null
  onclose: ((event: never) => void) | null = null
  /** Lines that were written, without their line ends. */
  readonly sent: string[] = []
  /** The service's side: gets each line as it is written. */
  onLine: ((line: string) => void) | undefined
  /** Tells the time to whoever pings; without it the line is dead. */
  time: (() => number) | undefined

  constructor(
    readonly url: string,
    readonly subprotocol = 'simpleplay',
  ) {}

  send(text: string): void {
    const line = text.replace(/\n$/, '')
    this.sent.push(line)
    this.onLine?.(line)
    if (line.startsWith('PING')) queueMicrotask(() => this.time && this.receive(`TIME ${this.time()}`))
  }

  /** As in a browser, the close is told later, by `drop`, or never. */
  close(): void {
    if (this.readyState < 2) this.readyState = 2
  }

  open(): void {
    this.readyState = 1
    this.tell(this.onopen, {})
  }

  receive(...lines: string[]): void {
    this.tell(this.onmessage, { data: lines.map(line => `${line}\n`).join('') })
  }

  drop(code = 1006): void {
    this.readyState = 3
    this.tell(this.onclose, { code })
  }

  fail(): void {
    this.tell(this.onerror, { type: 'error' })
  }

  /** What was written since the last look. */
  news(): string[] {
    return this.sent.splice(0)
  }

  private tell(handler: ((event: never) => void) | null, event: object): void {
    handler?.(event as never)
  }
}

/** Follows a topic of which nothing is told: left without an answer, the gate would take the line for dead. */
export function acceptTopic(socket: FakeSocket, line: string): void {
  const [, topic] = /^SUBSCRIBE (\S+)$/.exec(line) ?? []
  if (topic) queueMicrotask(() => socket.receive(`TOPIC ${topic} SUBSCRIBED`))
}

/** A page of which the test owns everything: time, chance, network and sockets. */
export class FakePage implements GatePage {
  readonly clock = new ManualClock()
  readonly stored = memoryStorage<StoredKeys>()
  readonly tabStored = memoryStorage<TabKeys>()
  readonly sockets: FakeSocket[] = []
  readonly loadClock: GatePage['loadClock']
  early: EarlySocket | undefined
  isOffline = false
  hidden = false
  /** Without scatter every delay is as long as it says. */
  random = () => 0.5
  input = () => {}
  wake = () => {}
  networkLost = () => {}

  constructor() {
    const loadedAt = this.clock.now()
    this.loadClock = { now: () => this.clock.now() - loadedAt, origin: 'test', loadedAt: 0 }
  }

  get socket(): FakeSocket {
    return this.sockets.at(-1) as FakeSocket
  }

  openSocket(url: string, subprotocol: string): GateSocket {
    const socket = new FakeSocket(url, subprotocol)
    socket.time = () => this.clock.now()
    this.sockets.push(socket)
    return socket
  }

  takeEarly(): EarlySocket | undefined {
    const { early } = this
    this.early = undefined
    return early
  }

  hasNetwork = () => !this.isOffline
  isHidden = () => this.hidden
  onInput = (react: () => void) => void (this.input = react)
  onWake = (react: () => void) => void (this.wake = react)
  onNetworkLost = (react: () => void) => void (this.networkLost = react)
}

export const URL_A = 'wss://a.site/_connect'

/** A gate on a fake page, with its log. */
export function makeGate(settings: Partial<GateSettings> = {}) {
  const page = new FakePage()
  const notes: string[] = []
  const logging = (line: string) => {
    if (line.startsWith('#')) notes.push(line.slice(2))
  }
  const gate = new Gate(page, { logging, ...settings })
  const told = <K extends keyof GateEvents>(name: K): GateEvents[K][] => {
    const values: GateEvents[K][] = []
    gate.on(name, value => values.push(value))
    return values
  }
  return { gate, page, clock: page.clock, notes, told }
}

/** The same, connected to one address; with a user's id the sign-in is through. */
export function makeOnline(uid?: string, settings: Partial<GateSettings> = {}) {
  const made = makeGate(settings)
  if (uid) made.gate.login(`token-${uid}`)
  made.gate.connect(URL_A)
  made.page.socket.open()
  if (uid) made.page.socket.receive(`AUTH {"uid":"${uid}"}`)
  made.page.socket.news()
  return { ...made, socket: made.page.socket }
}
