import type { Clock } from '../base/clock'
import type { Journal } from './journal'
import type { GatePage } from './page'
import type { Phases } from './phases'
import type { GateSettings } from './settings'
import type { Timing } from './timing'
import type { Wire } from './wire'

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
