import type { Scope } from '../../base/scope'
import { stored } from '../../base/storage'
import { loadModule } from '../modules/loader'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "new" opens tournaments in the new editor. */
    touredit_interface: string
  }
}

export const tourEditor = () => (stored.get('touredit_interface') === 'new' ? 'mods/touredit_tools' : 'mods/touredit')

/** Opens what a link leads to: a place of ours, a shared deal, a page outside. `from`: the `place()` where it was pressed. */
export async function openLink(link: string | object, from?: Scope): Promise<unknown> {
  return (await loadModule('mods/intent'))?.intent(link, from)
}
