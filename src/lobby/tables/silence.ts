import { type Clock, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { wsGate } from '../../gate/ws-gate'
import type { ListItem } from './list-item'

/** How long a new item may stay silent before somebody asks why. */
const WINDOW = 30_000
const EARLY = 10_000
const STRETCHED = 45_000
/** A list that still names an object which was reported dead so recently holds a dead one. */
const DEAD_FOR = 60_000
const LIVELY = 10

/** Whether new items are watched; off for good once the service was found silent on a live connection. */
let active = true
let gapReported = false

function disableOptimizations(reason: string, report = false): void {
  if (!active) return
  active = false
  log(`list: OPTIMIZATIONS DISABLED — ${reason} | gate: ${JSON.stringify(wsGate.report())}`)
  if (report) slot('bugReport')?.(`list: optimizations disabled — ${reason}`)
}

/** What a list knows of its items. */
export interface WatchedList {
  /** The item is the list's own, and may speak. */
  expects(item: ListItem): boolean
  /** When an item of this id was last reported dead, ms. */
  deadAt(listId: string): number | undefined
  /** When the list last came back to the screen. */
  readonly resumedAt: number
  drop(item: ListItem): void
}

/** One window of waiting, and what was true at its end. */
export interface Silence {
  id: string
  topic: string
  start: number
  now: number
  retries: number
  /** Messages of the whole gate: in the first ten seconds, and in the rest. */
  early: number
  late: number
  deadAt?: number | undefined
  resumedAt: number
  answered: boolean
  connected: boolean
  hidden: boolean
  loginPendingMs: number
}

export type Verdict =
  | { act: 'drop' | 'gap'; line: string }
  | { act: 'again'; line?: string; counts?: true }
  | { act: 'blame'; line: string; report: boolean }

/** Whose fault a silence of thirty seconds is. */
export function judge(silence: Silence): Verdict {
  const { id, start, now, deadAt, early, late, retries } = silence
  const passed = seconds(now - start)
  const again = (line: string): Verdict => ({ act: 'again', counts: true, ...(retries === 0 && { line }) })
  if (deadAt !== undefined && deadAt > start - DEAD_FOR) {
    const line = `silent after being reported dead ${seconds(now - deadAt)}s ago — server list still holds a dead object`
    return { act: 'drop', line: `${id} ${line}; dropping the tile` }
  }
  if (silence.resumedAt > start) {
    return { act: 'again', line: `${id} watch window overlapped a pause — restarting from resume` }
  }
  if (silence.answered) {
    return { act: 'gap', line: `${id} answered on its channel but never sent .brief — server-side gap` }
  }
  if (now - start > STRETCHED) {
    const line = `${id} watch window stretched to ${passed}s (sleep/throttle) — rechecking, not judging`
    return { act: 'again', line }
  }
  if (!silence.connected || silence.hidden) return { act: 'again' }
  if (silence.loginPendingMs > 0) {
    const pending = seconds(silence.loginPendingMs)
    return again(`${id} unanswered while LOGIN is still pending ${pending}s — connection repairing; rechecking`)
  }
  if (early + late === 0) return again(`${id} unanswered, but NO inbound at all for 30s — connection issue; rechecking`)
  if (late === 0) {
    const ago = seconds(now - start - EARLY)
    const when = `connection went silent ${ago}s ago (+${early} msgs early in the window only)`
    return again(`${id} unanswered, ${when} — connection issue; rechecking`)
  }
  const line = `${id}: no data within 30s (inbound alive: +${early + late} msgs)`
  return { act: 'blame', line, report: early + late >= LIVELY }
}

const seconds = (ms: number) => Math.round(ms / 1000)

/** Follows a new item until it speaks, or until it is known why it does not. */
export function watchSilence(item: ListItem, list: WatchedList, clock: Clock = systemClock, retries = 0): void {
  const { subscribed: topic } = item.dataset
  if (!topic || !active) return
  const start = clock.now()
  const before = messages()
  let early = 0
  clock.after(EARLY, () => {
    early = messages() - before
  })
  clock.after(WINDOW, () => {
    if (item.resolved !== undefined || !list.expects(item) || item.dataset.subscribed !== topic) return
    const { connected, loginPendingMs } = wsGate.report()
    const verdict = judge({
      id: item.listId ?? '',
      topic,
      start,
      now: clock.now(),
      retries,
      early,
      late: messages() - before - early,
      deadAt: list.deadAt(item.listId ?? ''),
      resumedAt: list.resumedAt,
      answered: item.dataset.answered !== undefined,
      connected,
      hidden: document.hidden,
      loginPendingMs: loginPendingMs || 0,
    })
    if (verdict.act === 'blame') disableOptimizations(verdict.line, verdict.report)
    else if (verdict.line) log(`list: ${verdict.line}`)
    if (verdict.act === 'drop') list.drop(item)
    if (verdict.act === 'gap') reportGap(item.listId ?? '', topic)
    if (verdict.act === 'again') watchSilence(item, list, clock, retries + (verdict.counts ? 1 : 0))
  })
}

function reportGap(id: string, topic: string): void {
  if (gapReported) return
  gapReported = true
  slot('bugReport')?.(`list: channel answered without .brief — ${id} (${topic})`)
}

/** How many messages the gate has received. */
export const messages = (): number => wsGate.report().traffic.messagesReceived
