import type { ModuleTable } from '../runtime/modules/loader'

/** What this folder opens by name. */
export const peopleModules: ModuleTable = {
  'custom/liveusers': () => import('./liveusers'),
  'custom/person': () => import('./person'),
  'mods/usersview': () => import('./select-window'),
  'mods/userinfo': () => import('./card/userinfo'),
  'custom/invitations': () => import('./invitations/start'),
  'mods/inv': () => import('./invitations/flows'),
  'mods/links': () => import('./invitations/links'),
  'mods/hints': () => import('./hints/hint'),
  'mods/propose': () => import('./hints/propose'),
  'mods/fixfio': () => import('./full-name'),
}
