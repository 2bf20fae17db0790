import { DAY_MS } from '../../base/time'
import type { Content } from '../../lang/phrases'
import type { TableOnPage } from '../../runtime/shell/page'

export interface ProposalButton {
  caption: string
  local?(): void
  /** "golocation:<path>", or a command line. */
  action?: string
  later?: boolean
}

/** Something new that the user may want to try. */
export interface Proposal {
  id: string
  /** "lobby", "idle", "hall:<hall>", or a test of the table in front. */
  when: string | ((game: TableOnPage | undefined) => boolean)
  condition?(): boolean
  text: string
  pichtml?: Content
  picture?: string
  buttons: readonly ProposalButton[]
  /** Only then do the user's earlier answers count. */
  prod?: boolean
  priority?: number
  /** The selector of the element that the bubble stands at. */
  anchor?: string
}

export interface ProposalState {
  status: 'seen' | 'later' | 'dismissed' | 'accepted'
  ts: number
  count: number
}

export interface Situation {
  now: number
  game: TableOnPage | undefined
  hall: string
  lastClick: number
}

const WEEK = 7 * DAY_MS
const MOST_SHOWINGS = 3
const IDLE_MS = 30_000

export function isDue(
  { prod, condition, when }: Proposal,
  state: ProposalState | undefined,
  { now, game, hall, lastClick }: Situation,
): boolean {
  if (prod && state) {
    const { status, ts, count } = state
    if (status === 'dismissed' || status === 'accepted' || now - ts < WEEK) return false
    if (status === 'seen' && count >= MOST_SHOWINGS) return false
  }
  if (condition?.() === false) return false
  if (typeof when === 'function') return when(game)
  if (when === 'idle') return now - lastClick >= IDLE_MS
  return when === 'lobby' ? !game : when === `hall:${hall}`
}
