/*
 * Ties the names of the board game features to dynamic imports, so that a module is asked for when
 * its loader is called, and declares the same names with their types for the loader.
 */
import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/boardview': typeof import('./board/view-element')
    'mods/gammon': typeof import('./gammon/gammon')
    'mods/domino': typeof import('./domino/domino')
    'mods/board': typeof import('./board/board')
  }
}

/** What this folder opens by name. */
export const boardgamesModules: ModuleTable = {
  'custom/boardview': () => import('./board/view-element'),
  'mods/gammon': () => import('./gammon/gammon'),
  'mods/domino': () => import('./domino/domino'),
  'mods/board': () => import('./board/board'),
}
