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

export interface ProblemOptions {
  /** The seat whose hand is shown, and those that are shown beside it. */
  onehand: number
  opened?: number[]
  vulnerable: string
  scoring: string
  mode?: 'puzzle' | 'move' | undefined
}

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/problemcreator': { create(solo: Solo, options: ProblemOptions): unknown }
  }
}
