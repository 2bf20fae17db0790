import type { ModuleTable } from '../runtime/modules/loader'

/** What this folder opens by name. */
export const lobbyModules: ModuleTable = {
  'custom/counter': () => import('./counter'),
  'custom/hall': () => import('./hall/hall'),
  'custom/list': () => import('./tables/list'),
  'custom/odometer': () => import('./odometer'),
  'custom/tableitem': () => import('./tables/table-item'),
  'mods/footer': () => import('./site-footer'),
  'mods/manager': () => import('./manager/manager'),
  'mods/messages': () => import('./mypages/messages'),
  'mods/mypages': () => import('./mypages/host'),
  'mods/play': () => import('./play/play'),
  'mods/table': () => import('./tables/my-table'),
  'mods/trial': () => import('./play/trial'),
}
