import type { ModuleTable } from '../runtime/modules/loader'

/** What this folder opens by name. */
export const bridgeModules: ModuleTable = {
  'bridge/dealfile': () => import('./pbn/parser'),
}
