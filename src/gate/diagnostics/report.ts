/*
 * Reads the live parts of a gate and shapes their state in two ways: an object for bug reports and
 * a single line for people. Nothing is kept between calls, so each answer holds for the moment it
 * was asked. Both forms draw on the same sources but round and leave out differently: the object
 * says null where the line drops a part or shows a dash.
 */
import type { Calls } from '../calls'
import type { Connection } from '../connection/connection'
import type { Health } from '../connection/health'
import type { TargetList } from '../connection/targets'
import type { ServiceInfo } from '../engine'
import type { SignIn } from '../signin'
import type { Tools } from '../tools'

export interface ReportSources {
  readonly tools: Tools
  readonly targets: TargetList
  readonly connection: Connection
  readonly signIn: SignIn
  readonly calls: Calls
  readonly health: Health
  readonly service: ServiceInfo
}

/**
 * Derived from what `reportOf` returns, so a field added there is in the type at once.
 */
export type GateReport = ReturnType<typeof reportOf>

/** Everything that the gate knows about its own state, for bug reports. */
export function reportOf({ tools, targets, connection, signIn, calls, health, service }: ReportSources) {
  // The anomaly and traffic counters are copied below, so a report already taken stays as it was
  // while the gate counts on.
  const { wire, journal, timing, clock } = tools
  return {
    active: targets.current?.url,
    connected: wire.connected,
    authed: signIn.authed,
    anomalies: { ...journal.anomalies },
    authMode: signIn.mode,
    anonymousAccount: signIn.isAnonymousAccount,
    loginPendingMs: signIn.sentAt && clock.now() - signIn.sentAt,
    authFailures: signIn.failures,
    loginsCancelled: signIn.cancelled,
    lastAuthError: signIn.lastError,
    version: service.version,
    clockOffset: Math.round(health.clockOffset),
    avgResponseMs: rounded(health.averageLatency),
    callAvgMs: calls.stats.count > 0 ? Math.round(calls.stats.averageMs) : null,
    callMaxMs: calls.stats.longestMs || null,
    callCount: calls.stats.count,
    drops: connection.drops,
    forcedReconnects: health.forcedTotal,
    sickNodes: targets.sickNodes(),
    servers: targets.bySpeed(),
    timings: timing.timings(),
    traffic: { ...wire.traffic },
  }
}

/** The same in one line: "wss://m.site/_connect · up 3m5s · drops 0 · ping 41ms avg of 6 · no user calls · auth token" */
export function summaryOf({ tools, targets, connection, signIn, calls, health, service }: ReportSources): string {
  const { wire, clock } = tools
  const now = clock.now()
  const { count, averageMs, longestMs } = calls.stats
  const failures = signIn.failures > 0 ? ` (${signIn.failures} failures)` : ''
  // `sentAt` is falsy when no LOGIN is waiting, and then the part is left out.
  const pending = signIn.sentAt ? ` (LOGIN pending ${duration(now - signIn.sentAt)}!)` : ''
  // Parts that do not apply are null or false, and the filter drops them with their separators: a
  // closed gate without a version shows neither version nor uptime.
  return [
    `${targets.current?.url ?? 'no connection'}${wire.connected ? '' : ' (down)'}`,
    service.version,
    wire.connected && `up ${duration(now - wire.openedAt)}`,
    `drops ${connection.drops}${health.forcedTotal > 0 ? ` (${health.forcedTotal} forced)` : ''}`,
    `ping ${shown(health.averageLatency)} avg of ${health.latencyCount}`,
    count > 0 ? `call ${shown(averageMs)} avg, ${shown(longestMs)} max of ${count}` : 'no user calls',
    `auth ${signIn.mode ?? 'none'}${signIn.isAnonymousAccount ? '(anon)' : ''}${failures}${pending}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

const rounded = (ms: number | null) => (ms === null ? null : Math.round(ms))

const shown = (ms: number | null) => (ms === null ? '—' : `${Math.round(ms)}ms`)

/**
 * Gives the two largest units and cuts off the rest: 2,000 ms is 2s, 185,000 ms is 3m5s, and
 * 3,702,030 ms is 1h1m. There are no days, so the hours run on past 24.
 */
function duration(ms: number): string {
  const seconds = Math.floor(ms / 1000)
  const minutes = Math.floor(seconds / 60)
  if (minutes >= 60) return `${Math.floor(minutes / 60)}h${minutes % 60}m`
  return minutes > 0 ? `${minutes}m${seconds % 60}s` : `${seconds}s`
}
