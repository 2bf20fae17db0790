import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'mods/dragmaster_old': typeof import('./drag/draginfo')
    'mods/conventions': typeof import('./windows/conventions')
    'mods/customize': typeof import('./windows/customize')
    'mods/lastgame': typeof import('./windows/lastgame')
    'mods/littleinfo': typeof import('./windows/little-info')
    'mods/livekit': typeof import('./video/join')
    'mods/nearby': typeof import('./video/nearby/nearby')
    'mods/match': typeof import('./hosting/match')
    'mods/missions': typeof import('./windows/missions')
    'mods/operator': typeof import('./hosting/operator')
    'mods/rent': typeof import('./windows/rent')
    'mods/game': typeof import('./game')
    'custom/timer': typeof import('./clocks/elements')
    'mods/gameplay': typeof import('./replay/gameplay')
    'mods/gametools': typeof import('./windows/leave')
    'mods/notificator': typeof import('./notificator')
  }
}

/** What this folder opens by name. */
export const tableModules: ModuleTable = {
  'mods/conventions': () => import('./windows/conventions'),
  'mods/customize': () => import('./windows/customize'),
  'mods/dragmaster_old': () => import('./drag/draginfo'),
  'mods/effects': () => import('./effects/effects'),
  'mods/game': () => import('./game'),
  'mods/gameplay': () => import('./replay/gameplay'),
  'mods/gametools': () => import('./windows/leave'),
  'mods/lastgame': () => import('./windows/lastgame'),
  'mods/littleinfo': () => import('./windows/little-info'),
  'mods/livekit': () => import('./video/join'),
  'mods/nearby': () => import('./video/nearby/nearby'),
  'mods/loots': () => import('./windows/loots'),
  'mods/match': () => import('./hosting/match'),
  'mods/missions': () => import('./windows/missions'),
  'mods/notificator': () => import('./notificator'),
  'mods/operator': () => import('./hosting/operator'),
  'mods/rent': () => import('./windows/rent'),
  'mods/vgame': () => import('./open'),
  'custom/timer': () => import('./clocks/elements'),
}
