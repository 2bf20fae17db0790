import type { ModuleTable } from '../runtime/modules/loader'

declare module '../base/bus' {
  interface BusEvents {
    /** A link to open, or a record that holds one. */
    intent: string | object
  }
}
declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/livecollection': unknown
    'custom/liverecord': unknown
    'custom/searchselect': unknown
    'mods/intent': typeof import('./links/intent')
    'mods/router': typeof import('./router/start')
    'mods/supa': typeof import('./hosted/start')
    'mods/tg': typeof import('./telegram')
  }
}

/** What this folder opens by name in every edition. */
export const editionsModules: ModuleTable = {
  'custom/liverecord': () => import('./elements/live-record'),
  'mods/intent': () => import('./links/intent'),
  'mods/router': () => import('./router/start'),
  'mods/tg': () => import('./telegram'),
}

/** What only the editions with the hosted service have: elsewhere these would wait for its client for ever. */
export const hostedModules: ModuleTable = {
  'custom/livecollection': () => import('./elements/live-collection'),
  'custom/searchselect': () => import('./elements/search-select'),
  'mods/supa': () => import('./hosted/start'),
}
