/*
 * Bundles what a gate's parts work with, so that each can take one object; the fields are
 * readonly, but the objects behind them are shared, not copied.
 */
import type { Clock } from '../base/clock'
import type { Phases } from './connection/phases'
import type { Wire } from './connection/socket'
import type { Journal } from './diagnostics/journal'
import type { Timing } from './diagnostics/timing'
import type { GatePage } from './page'
import type { GateSettings } from './settings'

/** What the parts of a gate share. */
export interface Tools {
  readonly page: GatePage
  readonly clock: Clock
  readonly settings: GateSettings
  readonly journal: Journal
  readonly timing: Timing
  readonly phases: Phases
  readonly wire: Wire
}
