import type { ModuleTable } from '../runtime/modules/loader'

/** What this folder opens by name. */
export const peopleModules: ModuleTable = {
  'custom/liveusers': () => import('./liveusers'),
  'custom/person': () => import('./person'),
  'mods/usersview': () => import('./select-window'),
}
