import type { Solo } from './solo'

/** The viewer of an event, which chooses the boards and protocols that a solo table shows. */
export interface SoloEvent {
  /** The event's record: `name`, `club`, `scoring`. */
  readonly data?: unknown
  setSolo(solo: Solo): unknown
  goto(board: number): unknown
  onclick(event: MouseEvent): unknown
  roseClick(): unknown
  checkIcons(solo: Solo): unknown
}
