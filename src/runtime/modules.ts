import type { ModuleTable } from './modules/loader'

/** What this folder opens by name. */
export const runtimeModules: ModuleTable = {
  'custom/tabs': () => import('./tabs/tabs'),
  'mods/bugreport': () => import('./reports/bugreport'),
}
