import type { Clock } from '../../base/clock'
import { Emitter } from '../events'
import { describeError } from '../protocol/values'
import type { GateSettings } from '../settings'
import type { Anomaly, Target } from '../types'

/** An anomaly is told at most so often; its notes stand in the log each time. */
const ANOMALY_PAUSE = 60_000

/** PING and TIME go every half minute and say nothing. */
const isChatter = (line: string) => line === 'PING' || line.startsWith('PING ') || line.startsWith('TIME ')
const HOLDS_CHATTER = /\n(?:\n|PING|TIME )/

/** What the gate tells about itself: its log, its events, and the states that should never occur. */
export class Journal {
  readonly events = new Emitter(text => this.note(text))
  readonly anomalies: Record<string, number> = {}
  private readonly emittedAt = new Map<string, number>()

  constructor(
    private readonly settings: GateSettings,
    private readonly clock: Clock,
    private readonly state: () => Pick<Anomaly, 'phase' | 'connected' | 'authed' | 'url'>,
  ) {}

  /** "# dial to … not answered": a decision of the gate's own. */
  readonly note = (text: string): void => {
    if (this.settings.logging) this.settings.logging(`# ${text}`)
    else console.info(`# ${text}`)
  }

  /** Notes that only matter in a whole log. */
  detail(text: string): void {
    if (this.settings.logging) this.note(text)
  }

  sent(line: string): void {
    if (!isChatter(line)) this.settings.logging?.(`> ${line}`)
    this.events.emit('sent', line)
  }

  /** Logs the lines of a message in one piece: it may hold thousands. */
  received(lines: string): void {
    const told = isChatter(lines) || HOLDS_CHATTER.test(lines) ? withoutChatter(lines) : lines
    if (told) this.settings.logging?.(told, 'received')
  }

  /** A failure at an address: logged and told. */
  failure(error: unknown, target?: Target): void {
    this.events.emit('error', { error, url: target?.url })
  }

  readonly anomaly = (code: string, message: string, detail?: Record<string, unknown>): void => {
    const count = (this.anomalies[code] = (this.anomalies[code] ?? 0) + 1)
    const times = count > 1 ? ` (#${count})` : ''
    this.note(`ANOMALY ${code}${times}: ${message}${detail ? ` ${JSON.stringify(detail)}` : ''}`)
    const now = this.clock.now()
    const before = this.emittedAt.get(code)
    if (before !== undefined && now - before < ANOMALY_PAUSE) return
    this.emittedAt.set(code, now)
    this.events.emit('anomaly', { code, message, detail: detail ?? null, count, at: now, ...this.state() })
  }

  /** Logs what happens to the connection; installed with the first `connect`. */
  followConnection(activeUrl: () => string | undefined): void {
    this.events.on('connecting', target => this.detail(`connecting ${target.url}`))
    this.events.on('open', target => this.detail(`open ${target.url}`))
    this.events.on('close', ({ code }) => {
      const why = code === 1001 ? ' (1001, gate restarting)' : code ? ` (${code})` : ''
      this.detail(`close ${activeUrl()}${why}`)
    })
    this.events.on('error', ({ error, url }) => this.detail(`error ${url ?? activeUrl()} ${describeError(error)}`))
  }
}

function withoutChatter(lines: string): string {
  return lines
    .split('\n')
    .filter(line => line && !isChatter(line))
    .join('\n')
}
