import type { Clock } from '../base/clock'
import type { End } from '../base/scope'
import { type GateReport, reportOf, summaryOf } from './diagnostics/report'
import { Engine, type ServiceInfo } from './engine'
import { type HostedClient, hostedTokens } from './hosted'
import type { GatePage } from './page'
import type { GateSettings } from './settings'
import type { CallOptions, ConnPhase, GateEvents, Handler, Subscription, Targets, TokenSource } from './types'

/** The client's one road to the game service: topics that are mirrored here, and calls. */
export class Gate {
  private readonly engine: Engine

  constructor(page: GatePage, settings: Partial<GateSettings> = {}) {
    this.engine = new Engine(page, settings)
  }

  get clock(): Clock {
    return this.engine.tools.clock
  }

  /** `spec` is a topic, or a topic and one of its records: "room_9", "server.full". */
  subscribe(spec: string, handler: Handler): Subscription {
    return this.engine.subscriptions.subscribe(spec, handler)
  }

  /** The signed-in user's private records; with a record name only that one. */
  subscribePrivate(record: string, handler: Handler): Subscription
  subscribePrivate(handler: Handler): Subscription
  subscribePrivate(record: string | Handler, handler?: Handler): Subscription {
    if (typeof record !== 'string') return this.subscribe('_me', record)
    return this.subscribe(`_me.${record}`, handler ?? [])
  }

  /**
   * Resolves with the reply's value, fails with a message. `method` is a service method, perhaps with a command behind
   * it: "chat.send", "ludrano.PLAY type=sit".
   */
  call(method: string, args?: unknown, options: CallOptions = {}): Promise<unknown> {
    const made = { madeAt: this.clock.now(), ...options }
    return this.engine.calls.call(method, args, made, () => this.call(method, args, made))
  }

  /** A call without a reply; whether it was written. */
  async send(method: string, args?: unknown): Promise<boolean> {
    return (await this.call(method, args, { noReply: true })) === true
  }

  /** Hears every change of a topic, or of all topics that begin alike ("user_*"), without subscribing any. */
  addParser(pattern: string, handler: Handler): this {
    this.engine.audience.addParser(pattern, handler)
    return this
  }

  removeParser(pattern: string, handler: Handler): this {
    this.engine.audience.removeParser(pattern, handler)
    return this
  }

  /** The result ends the listening. */
  on<K extends keyof GateEvents>(name: K, listener: (value: GateEvents[K]) => void): End {
    return this.engine.tools.journal.events.on(name, listener)
  }

  /** Writes records into the mirror as if the service had set them. */
  setLocal(topic: string, records: Readonly<Record<string, unknown>>): void {
    this.engine.records.setLocal(topic, records)
  }

  /** Asks for the records of a held topic once more. */
  refresh(topic: string): void {
    this.engine.subscriptions.refresh(topic)
  }

  /** Empties a topic of the mirror. */
  dropLocal(topic: string): void {
    this.engine.records.empty(topic)
  }

  /** The current value of "<topic>.<record>". */
  get(key: string): unknown {
    return this.engine.mirror.get(key)
  }

  getMap(key: string): ReadonlyMap<string, string> | undefined {
    return this.engine.mirror.getMap(key)
  }

  /** Takes lines as if they had been received: tables that live in this page are written so. */
  feed(text: string): void {
    this.engine.feed(text)
  }

  get connPhase(): ConnPhase {
    return this.engine.tools.phases.state
  }

  /** The address in use, or chosen. */
  get activeUrl(): string | undefined {
    return this.engine.targets.current?.url
  }

  /** Ms from dial to open, by address. */
  get connectionSpeeds(): Record<string, number> {
    return this.engine.targets.connectionSpeeds()
  }

  get deviceUuid(): string | null {
    return this.engine.tools.settings.uuid ?? null
  }

  /** What the service's last VERSION and SERVICE lines said of it. */
  get service(): ServiceInfo {
    return this.engine.service
  }

  /** The service's clock less ours, in ms. */
  get clockOffset(): number {
    return this.engine.health.clockOffset
  }

  /** Who the service says we are; undefined for nobody. */
  get uid(): string | undefined {
    return this.engine.signIn.uid
  }

  /** The service has yet to accept who we are from now on; until then `uid` may be whoever was here before. */
  get isSigningIn(): boolean {
    const { signIn } = this.engine
    return signIn.isUnderWay || signIn.failures > 0
  }

  /** Signs in with the token, now and on every later connection until `logout`. */
  login(token: TokenSource): this {
    this.engine.signIn.login(token)
    return this
  }

  logout(): this {
    this.engine.signIn.logout()
    return this
  }

  /** Follows the session of the hosted sign-in: its token signs in, its end signs out. */
  useSupabase(client: HostedClient | Promise<HostedClient>): this {
    this.engine.signIn.hostedSource ??= hostedTokens(client, token => this.engine.signIn.sessionChanged(token))
    return this
  }

  /** Begins to connect; events and phases tell the outcome. Once a page. */
  connect(targets: Targets, settings: Partial<GateSettings> = {}): this {
    this.engine.connect(targets, settings)
    return this
  }

  /** Looks after the connection at once: for a page that came back to life. */
  wake(): void {
    this.engine.health.wake()
  }

  /** Everything that the gate knows about its own state. */
  report(): GateReport {
    return reportOf(this.engine)
  }

  /** The same in one line for a person. */
  summary(): string {
    return summaryOf(this.engine)
  }
}
