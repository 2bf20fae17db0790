/*
 * Translates the founder's choice into the commands that give a table its deals. The kinds are
 * tested in a fixed order and the first that fits wins, so a choice with both `tour` and `id` goes
 * by its tour.
 */
import { innerFields } from '../../../gate/protocol/command-line'

/** What the founder chose to play. One that is none of these is itself a board. */
export interface DealChoice {
  name?: string
  /** A set of the deal library. */
  lib?: string | number
  id?: string | number
  kind?: string
  pool?: string | number
  sets?: number
  progress?: { set?: string | number; pos?: number; sets?: number }
  tour?: string | number
  event?: { data: { boards: readonly object[] } }
  boards?: readonly object[]
}

/**
 * The data is undefined when `mktoserver` gives nothing for a board.
 */
export type DealCommand = [name: string, data: string | undefined]

export function commandsFor(choice: DealChoice, mktoserver: (board: object) => string | undefined): DealCommand[] {
  const { id, kind, progress } = choice
  if (kind === 'pool') return [['dealset', innerFields({ pool: choice.pool ?? id })]]
  if (choice.tour) return [['setconv', innerFields({ tourid: choice.tour })]]
  if (choice.event || !id) {
    // One command for each board; a choice with neither event nor `boards` is sent as a single
    // board itself.
    return (choice.event?.data.boards ?? choice.boards ?? [choice]).map(board => ['addboard', mktoserver(board)])
  }
  // A position counts only within a named set; without `progress.set` the path starts at 1.
  const path = { path: id, pos: (progress?.set && progress.pos) || 1, sets: progress?.sets || choice.sets }
  return [['dealset', innerFields({ dealset: progress?.set || id, ...(kind === 'path' && path) })]]
}
