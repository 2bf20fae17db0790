import { log } from '../base/log'
import { hasApi } from '../base/params'
import { toast } from './kit/toast'
import { loadModule } from './modules/loader'

/** What the shop is asked for. */
export interface Purchase {
  /** Item ids separated by ";", "," or blanks; "crells"; "bad-<ids>" for things that cannot be used. */
  ids?: string
  /** Why the user must pay. */
  reason?: string
  payreason?: string
  title?: string
  /** How many crells are needed, and how many of them are missing. */
  needcrells?: number
  min2buy?: number
  code?: string
  readonly [field: string]: unknown
}

declare module './modules/loader' {
  interface LazyModules {
    'mods/shopping': { shopping(request: Purchase): unknown }
  }
}

/** Opens the shop: shopping('crells', '{Notenough}'), or with a whole request. */
export async function shopping(items: string | Purchase, reason?: string, title?: string): Promise<void> {
  if (!hasApi()) return toast('{Notpaidhere}', 'long')
  const given: Purchase =
    typeof items === 'string' ? { ids: items, ...(reason && { reason }), ...(title && { title }) } : items
  const request = { ...given, ids: (given.ids ?? '').toLowerCase() }
  log(`Start shopping: ${JSON.stringify(request)}`)
  await (await loadModule('mods/shopping'))?.shopping(request)
}
