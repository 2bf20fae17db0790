/*
 * Builds the parts of a gate and joins them, so that they reach each other through callbacks
 * handed over here. Text from a socket goes through `read` to a line reader, which calls the sink,
 * and the sink passes each kind of line to the records, subscriptions, sign-in, calls or health.
 * Text can also be fed without a socket and takes the same path through a second reader. Opening
 * and closing are passed on to the parts in a fixed order. The page's own events are followed from
 * the first `connect` on.
 */
import { Calls } from './calls'
import { Connection } from './connection/connection'
import { Health } from './connection/health'
import { Phases } from './connection/phases'
import { Wire } from './connection/socket'
import { TargetList } from './connection/targets'
import { Journal } from './diagnostics/journal'
import { Timing } from './diagnostics/timing'
import { Audience } from './mirror/listeners'
import { Mirror } from './mirror/mirror'
import { RecordWriter } from './mirror/records'
import { Subscriptions } from './mirror/subscriptions'
import type { GatePage } from './page'
import { LineReader, type LineSink } from './protocol/lines'
import { numberOf } from './read'
import { defaultSettings, type GateSettings } from './settings'
import { SignIn } from './signin'
import type { Tools } from './tools'
import type { Target, Targets } from './types'

/** A refusal may only mean that the sign-in is not through; after so long it is believed. */
const LOGIN_GRACE = 10_000

export interface ServiceInfo {
  version: string | null
  gateName: string | undefined
  /** Seconds since the service started. */
  gateUptime: number | undefined
}

/** The parts of a gate, and what happens between them when a socket opens, speaks and closes. */
export class Engine {
  /**
   * Filled in place as VERSION and SERVICE lines arrive, so whoever holds the object sees the
   * latest values.
   */
  readonly service: ServiceInfo = { version: null, gateName: undefined, gateUptime: undefined }
  readonly tools: Tools
  readonly mirror: Mirror
  readonly audience: Audience
  readonly records: RecordWriter
  readonly subscriptions: Subscriptions
  readonly targets: TargetList
  readonly connection: Connection
  readonly signIn: SignIn
  readonly calls: Calls
  readonly health: Health
  private readonly received: LineReader
  /** Fed text has a reader of its own, so that it never mixes with an unfinished line of the socket. */
  private readonly fed: LineReader
  /**
   * True just while the early frames are being read; it goes along with each TIME, whose moment of
   * arrival is then not the moment it is read.
   */
  private isReplay = false
  private isGuarded = false

  /**
   * The order matters: a part passed by value, such as `signIn` to `Calls`, must exist already,
   * while those made later are reached through arrow functions that look them up when called. Such
   * a callback must not run before the constructor is done.
   */
  constructor(page: GatePage, settings: Partial<GateSettings>) {
    this.tools = this.makeTools(page, { ...defaultSettings(), ...settings })
    const { journal, wire } = this.tools
    // `signIn` is made further down, so the id is looked up at each call; this also follows a
    // change of user.
    const ownId = () => this.signIn.uid
    const answered = () => this.health.answered()
    this.mirror = new Mirror(journal.note)
    this.audience = new Audience(this.mirror, journal, ownId)
    this.subscriptions = new Subscriptions(this.tools, this.mirror, this.audience, {
      ownId,
      answered,
      tooEarly: event => this.tooEarly(event),
    })
    this.records = new RecordWriter(this.mirror, this.audience, journal.note, {
      ownId,
      // Without a connection every topic counts as live; with one, just the subscribed ones do.
      isLive: topic => !wire.connected || this.subscriptions.isSubscribed(topic),
    })
    this.targets = new TargetList(page.clock, page.stored)
    this.connection = new Connection(this.tools, this.targets, {
      opened: target => this.opened(target),
      frame: text => this.read(text, this.received),
      earlyFrames: texts => this.replay(texts),
      closed: () => this.closed(),
    })
    this.signIn = new SignIn(this.tools, {
      answered,
      clockOffset: () => this.health.clockOffset,
      ready: () => this.calls.flush(),
      settled: () => this.calls.release(),
      // Put off to a microtask, so that the code which asks for it finishes first.
      askDeniedAgain: () => queueMicrotask(() => this.subscriptions.ended.retryDenied()),
    })
    this.calls = new Calls(this.tools, this.signIn)
    this.health = new Health(this.tools, this.connection, this.signIn, this.targets, this.calls, this.subscriptions)
    // Both readers share one sink, so fed lines do all that received ones do.
    const sink = this.sink()
    this.received = new LineReader(sink)
    this.fed = new LineReader(sink)
  }

  connect(targets: Targets, settings: Partial<GateSettings>): void {
    // Changed in place, because the journal was given this very object and reads its `logging`
    // anew each time.
    Object.assign(this.tools.settings, settings)
    this.tools.timing.connectCalled()
    // Must come before the connection starts, or its first `connecting` would go unlogged.
    this.guard()
    this.connection.connect(targets)
  }

  feed(text: string): void {
    // The added line end completes the last line; without it that line would count as unfinished.
    this.read(text.endsWith('\n') ? text : `${text}\n`, this.fed)
  }

  private makeTools(page: GatePage, settings: GateSettings): Tools {
    const { clock } = page
    // `phases` and `wire` are declared below and `signIn` later still. The journal calls this
    // function when it tells an anomaly, so none may be raised before all of them exist.
    const journal = new Journal(settings, clock, () => ({
      phase: phases.phase,
      connected: wire.connected,
      authed: this.signIn.authed,
      url: this.targets.current?.url ?? null,
    }))
    const timing = new Timing(page.loadClock)
    const wire = new Wire(journal, clock)
    const phases = new Phases(journal, wire, page, timing)
    return { page, clock, settings, journal, timing, phases, wire }
  }

  private opened(target: Target): void {
    // The new socket starts with an empty reader, before any part can react to the opening.
    this.received.reset()
    this.tools.journal.events.emit('open', target)
    this.tools.phases.set('authenticating')
    this.health.opened()
    this.subscriptions.opened()
    this.signIn.opened()
  }

  private closed(): void {
    this.signIn.closed()
    this.subscriptions.closed()
    this.health.closed()
    this.calls.release()
    this.calls.closed()
  }

  private read(text: string, reader: LineReader): void {
    // Fed text counts as traffic too, since both readers come through here.
    this.tools.wire.count(text)
    reader.read(text)
  }

  private replay(texts: readonly string[]): void {
    this.isReplay = true
    for (const text of texts) this.read(text, this.received)
    this.isReplay = false
    this.health.probe()
  }

  /**
   * Gives the reason to doubt a refusal, or undefined when it is to be believed. A DENIED 9,999 ms
   * after the opening is doubted while the sign-in is unresolved; at 10,000 ms it is believed, and
   * a resolved sign-in ends the doubt sooner. NOTFOUND is doubted up to `restartGraceUntil`.
   */
  private tooEarly(event: string): string | undefined {
    const now = this.tools.clock.now()
    if (event === 'NOTFOUND' && now < this.connection.restartGraceUntil) return 'right after a gate restart'
    const isYoung = now - this.tools.wire.openedAt < LOGIN_GRACE
    return event === 'DENIED' && !this.signIn.isResolved && isYoung ? 'before the login resolved' : undefined
  }

  /** Follows the page's life, from the first `connect` on. */
  private guard(): void {
    // `connect` may be called again, and a second round would log each step twice and double the
    // page's handlers.
    if (this.isGuarded) return
    this.isGuarded = true
    const { page, journal, phases, wire } = this.tools
    journal.followConnection(() => this.targets.current?.url)
    page.onInput(() => this.health.userDidSomething())
    page.onWake(() => this.health.wake())
    page.onNetworkLost(() => {
      // Losing the network changes the phase just when no socket is connected; a connected one
      // keeps its phase.
      if (!wire.connected) phases.set('offline')
    })
  }

  /** Where each received line goes. */
  private sink(): LineSink {
    // Taken out once, as neither is replaced later; the parts reached through `this` include some
    // that the constructor has yet to make or that are looked up per line.
    const { journal } = this.tools
    const { records } = this
    return {
      received: lines => journal.received(lines),
      line: line => journal.events.emit('receive', line),
      set: (topic, record, value) => records.set(topic, record, value),
      send: (topic, record, value) => records.send(topic, record, value),
      mset: (topic, record, items) => records.mset(topic, record, items),
      list: (topic, record, seq, payload) => records.list(topic, record, seq, payload),
      push: (topic, record, seq, payload) => records.push(topic, record, seq, payload),
      del: (topic, record) => records.del(topic, record),
      // Listeners hear of the status before the subscriptions act on it.
      status: (topic, event) => {
        journal.events.emit('status', { topic, event })
        this.subscriptions.status(topic, event)
      },
      auth: json => this.signIn.answer(json),
      reply: (tag, value) => this.calls.reply(tag, value),
      time: ms => this.health.time(ms, this.isReplay),
      calltime: (tag, ms) => journal.events.emit('calltime', { tag, ms }),
      version: text => {
        this.service.version = text
        journal.events.emit('version', text)
      },
      service: pairs => {
        this.service.gateName = pairs.name
        this.service.gateUptime = numberOf(pairs.uptime)
        journal.events.emit('service', pairs)
      },
    }
  }
}
