import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'mods/dragmaster_old': typeof import('./drag/draginfo')
    'mods/game': typeof import('./game')
    'custom/timer': typeof import('./clocks/elements')
    'mods/gameplay': typeof import('./replay/gameplay')
    'mods/gametools': typeof import('./windows/leave')
    'mods/notificator': typeof import('./notificator')
  }
}

/** What this folder opens by name. */
export const tableModules: ModuleTable = {
  'custom/timer': () => import('./clocks/elements'),
  'mods/dragmaster_old': () => import('./drag/draginfo'),
  'mods/game': () => import('./game'),
  'mods/gameplay': () => import('./replay/gameplay'),
  'mods/gametools': () => import('./windows/leave'),
  'mods/notificator': () => import('./notificator'),
  'mods/vgame': () => import('./open'),
}
