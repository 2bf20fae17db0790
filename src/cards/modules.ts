/*
 * Ties the names of this folder's lazily loaded modules to their types and to the functions that
 * import them. Each import sits inside a function, so listing a module here does not load it; that
 * happens when its function is called.
 */
import type { ModuleTable } from '../runtime/modules/loader'

/**
 * Merges into the loader's own interface and exists for types only. A new module needs its name
 * both here and in the table below.
 */
declare module '../runtime/modules/loader' {
  interface LazyModules {
    'cards/deckchoice': typeof import('./deck/choice')
    'mods/cards': typeof import('./tricks/cards')
    'mods/bidbox': typeof import('./bidding/bidbox')
    'mods/claim': typeof import('./claims/claim')
    'mods/pool': typeof import('./pool/pool')
    'mods/prefa': typeof import('./bidding/prefa')
    'mods/poker': typeof import('./poker/poker')
    'mods/chipoker': typeof import('./chipoker/chipoker')
    'mods/card': typeof import('./deck/factory')
    'mods/logic': typeof import('./deal/logic')
    'mods/layoutmodel': typeof import('./holder/layout-model')
  }
}

/** What this folder opens by name. */
export const cardsModules: ModuleTable = {
  'cards/deckchoice': () => import('./deck/choice'),
  'mods/cards': () => import('./tricks/cards'),
  'mods/bidbox': () => import('./bidding/bidbox'),
  'mods/claim': () => import('./claims/claim'),
  'mods/pool': () => import('./pool/pool'),
  'mods/prefa': () => import('./bidding/prefa'),
  'mods/poker': () => import('./poker/poker'),
  'mods/chipoker': () => import('./chipoker/chipoker'),
  'mods/card': () => import('./deck/factory'),
  'mods/logic': () => import('./deal/logic'),
  'mods/layoutmodel': () => import('./holder/layout-model'),
}
