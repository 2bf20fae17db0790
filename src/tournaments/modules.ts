import type { ModuleTable } from '../runtime/modules/loader'

/** What this folder opens by name. */
export const tournamentsModules: ModuleTable = {
  'custom/participants': () => import('./lists/participants'),
  'custom/players': () => import('./lists/players'),
  'custom/ranking': () => import('./lists/ranking'),
  'custom/teambar': () => import('./team/bar'),
  'custom/tourhead': () => import('./head/head'),
  'custom/touritem': () => import('./lists/tile'),
  'mods/cardpay': () => import('./shop/card-window'),
  'mods/pay': () => import('./shop/prompt'),
  'mods/shoppage': () => import('./shop/page'),
  'mods/shopping': () => import('./shop/shopping'),
  'mods/team': () => import('./clubs/team'),
  'mods/teamadmin': () => import('./clubs/teamadmin'),
  'mods/upload': () => import('./shop/upload'),
  'mods/yandex_ad': () => import('./shop/ads'),
  'mods/touredit': () => import('./editor/form-editor'),
  'mods/touredit_tools': () => import('./editor/schema-editor'),
  'mods/touricon': () => import('./lists/icon'),
}
