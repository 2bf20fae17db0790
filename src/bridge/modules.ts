import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'mods/auction': typeof import('./auction/view')
  }
}

/** What this folder opens by name. */
export const bridgeModules: ModuleTable = {
  'mods/auction': () => import('./auction/view'),
  'bridge/dealfile': () => import('./pbn/parser'),
}
