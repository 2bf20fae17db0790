import { defineModules } from '../runtime/modules/loader'

/**
 * Where the features are found that open by name. A name without a row is a feature that this build does not have,
 * and its controls are not shown.
 */
export function startModules(): void {
  defineModules({
    'custom/hall': () => import('../lobby/hall/hall'),
    'custom/list': () => import('../lobby/tables/list'),
    'custom/liveusers': () => import('../people/liveusers'),
    'custom/person': () => import('../people/person'),
    'custom/tableitem': () => import('../lobby/tables/table-item'),
    'custom/tabs': () => import('../runtime/tabs/tabs'),
    'mods/bugreport': () => import('../runtime/reports/bugreport'),
    'mods/manager': () => import('../lobby/manager/manager'),
    'mods/vgame': () => import('../lobby/manager/table-page'),
  })
}
