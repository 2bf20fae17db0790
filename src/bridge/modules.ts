import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/auctionview': unknown
    'custom/biddingbox': unknown
    'custom/compass': unknown
    'custom/dealdiagram': unknown
    'custom/dealview': unknown
    'custom/handdiagram': unknown
    'custom/handeditor': unknown
    'mods/auction': typeof import('./auction/view')
    'mods/parser': typeof import('./pbn/parser')
  }
}

/** What this folder opens by name. */
export const bridgeModules: ModuleTable = {
  'custom/auctionview': () => import('./elements/auction-view'),
  'custom/biddingbox': () => import('./elements/contract-picker'),
  'custom/compass': () => import('./elements/compass'),
  'custom/dealdiagram': () => import('./elements/deal-diagram'),
  'custom/dealview': () => import('./elements/deal-view'),
  'custom/handdiagram': () => import('./elements/hand-diagram'),
  'custom/handeditor': () => import('./elements/hand-editor'),
  'mods/auction': () => import('./auction/view'),
  'mods/parser': () => import('./pbn/parser'),
  'bridge/dealfile': () => import('./pbn/parser'),
}
