import type { ModuleTable } from '../runtime/modules/loader'

/** What this folder opens by name. */
export const formsModules: ModuleTable = {
  'mods/tools': () => import('./tools'),
}
