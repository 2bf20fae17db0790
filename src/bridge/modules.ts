/*
 * Ties the names of bridge parts to functions that import them, so that a part's code is fetched
 * when its function is called and not together with this table. The type declaration tells the
 * compiler what a name gives, while the table does the work at run time. Two names, "mods/parser"
 * and "bridge/dealfile", lead to the same file and so share one module instance with its state.
 */
import type { ModuleTable } from '../runtime/modules/loader'

/**
 * Merges with the interface that the loader module declares, so the path must resolve to that very
 * module. It exists for the compiler alone and leaves nothing at run time.
 */
declare module '../runtime/modules/loader' {
  // The "custom/" entries are unknown, so a caller gets no typed exports from them. The "mods/"
  // entries use typeof import, which follows a module's exports without loading it.
  interface LazyModules {
    'custom/auctionview': unknown
    'custom/biddingbox': unknown
    'custom/compass': unknown
    'custom/dealdiagram': unknown
    'custom/dealview': unknown
    'custom/handdiagram': unknown
    'custom/handeditor': unknown
    'mods/auction': typeof import('./auction/view')
    'mods/event': typeof import('./event/viewer')
    'mods/handrecord': typeof import('./protocols/handrecord')
    'mods/protos': typeof import('./protocols/protos')
    'mods/selectboards': typeof import('./sources/select-boards')
    'mods/parser': typeof import('./pbn/parser')
    'mods/simulations': typeof import('./simulation/simulations')
    'mods/expert': typeof import('./teaching/expert')
    'mods/problemcreator': typeof import('./teaching/problem-creator')
    'mods/professor': typeof import('./teaching/professor')
    'mods/ruler': typeof import('./teaching/ruler')
    'mods/voice': typeof import('./teaching/voice')
    'mods/solo': typeof import('./solo/entry')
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
  'mods/event': () => import('./event/viewer'),
  'mods/handrecord': () => import('./protocols/handrecord'),
  'mods/protos': () => import('./protocols/protos'),
  'mods/selectboards': () => import('./sources/select-boards'),
  'mods/parser': () => import('./pbn/parser'),
  'mods/simulations': () => import('./simulation/simulations'),
  'mods/expert': () => import('./teaching/expert'),
  'mods/problemcreator': () => import('./teaching/problem-creator'),
  'mods/professor': () => import('./teaching/professor'),
  'mods/ruler': () => import('./teaching/ruler'),
  'mods/voice': () => import('./teaching/voice'),
  'mods/solo': () => import('./solo/entry'),
  'bridge/dealfile': () => import('./pbn/parser'),
}
