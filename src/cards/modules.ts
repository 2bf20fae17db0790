import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'mods/card': typeof import('./deck/factory')
    'mods/layoutmodel': typeof import('./holder/layout-model')
  }
}

/** What this folder opens by name. */
export const cardsModules: ModuleTable = {
  'mods/card': () => import('./deck/factory'),
  'mods/layoutmodel': () => import('./holder/layout-model'),
}
