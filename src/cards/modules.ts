import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'cards/deckchoice': typeof import('./deck/choice')
    'mods/cards': typeof import('./tricks/cards')
    'mods/bidbox': typeof import('./bidding/bidbox')
    'mods/card': typeof import('./deck/factory')
    'mods/layoutmodel': typeof import('./holder/layout-model')
  }
}

/** What this folder opens by name. */
export const cardsModules: ModuleTable = {
  'cards/deckchoice': () => import('./deck/choice'),
  'mods/cards': () => import('./tricks/cards'),
  'mods/bidbox': () => import('./bidding/bidbox'),
  'mods/card': () => import('./deck/factory'),
  'mods/layoutmodel': () => import('./holder/layout-model'),
}
