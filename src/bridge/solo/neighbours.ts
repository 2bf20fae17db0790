import type { ProgressRecord } from './progress'
import type { Solo } from './solo'

/** The viewer of an event, which chooses the boards and protocols that a solo table shows. */
export interface SoloEvent {
  /** The event's record: `name`, `club`, `scoring`. */
  readonly data?: unknown
  /** What is shown, as `goto` takes it. */
  readonly place: string
  setSolo(solo: Solo): unknown
  /** `found`: what was left here of it. */
  goto(place: string | number, found?: ProgressRecord): unknown
  keepHands(hands: Readonly<Record<string, string>>): number
  onclick(event: MouseEvent): unknown
  roseClick(): unknown
  checkIcons(solo: Solo): unknown
}
