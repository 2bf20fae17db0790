import type { ModuleTable } from '../runtime/modules/loader'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    /** The chat windows. */
    'mods/chat': typeof import('./windows/module')
    /** Fills the slot `assistant`. */
    'mods/assist': unknown
  }
}

/** What this folder opens by name. */
export const chatModules: ModuleTable = {
  'custom/chat': () => import('./element/element'),
  'mods/assist': async () => (await import('./assist/assist')).assist.start(),
  'mods/chat': async () => {
    const module = await import('./windows/module')
    module.startChats()
    return module
  },
}
