import { log } from '../../base/log'
import { stored } from '../../base/storage'
import { loadModule, type ModuleName } from '../modules/loader'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "new" opens tournaments in the new editor. */
    touredit_interface: string
  }
}

export const tourEditor = () => (stored.get('touredit_interface') === 'new' ? 'mods/touredit_tools' : 'mods/touredit')

/**
 * Calls what a feature offers under a name that stands in markup: an export of its module, else a member of its default
 * object. A feature that this build lacks does nothing.
 */
export async function callFeature(module: string, method: string, ...given: readonly unknown[]): Promise<unknown> {
  const loaded = (await loadModule(module as ModuleName)) as Record<string, unknown> | undefined
  const main = loaded?.default as Record<string, unknown> | undefined
  const found = loaded?.[method] ?? main?.[method]
  if (typeof found === 'function') return found.apply(main, given)
  log(`${module} offers no ${method}`)
  return undefined
}
