import { Bus } from '../../base/bus'
import { DOMAINS } from '../../base/domains'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { stored } from '../../base/storage'
import { listOf, mapOf, textOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { core } from '../state'

declare module '../../base/storage' {
  interface StoredKeys {
    /** The places' readable names, as a list of [alias, item id]. */
    aliases: string
  }
}
declare module '../../base/bus' {
  interface BusEvents {
    aliasesreceived: undefined
  }
}

let refresh: 'requested' | 'received' | undefined
let hadStored = false

/** Takes the names that this device knows. */
export function loadAliases(): void {
  const pairs = listOf(stored.json('aliases')).flatMap((pair): [string, string][] => {
    const [alias, item] = listOf(pair).map(textOf)
    return alias !== undefined && item !== undefined ? [[alias, item]] : []
  })
  hadStored = pairs.length > 0
  core.aliases = new Map(pairs)
}

/** Adds the edition's own room names, and works out by which name each place is addressed. */
export function renewAliases(): void {
  if (!env.EXTERNALDOMAIN) {
    for (const [room, alias] of Object.entries(coreParams().roomAlias ?? {})) {
      if (!core.aliases.has(alias)) core.aliases.set(alias, room)
    }
  }
  for (const [alias, item] of core.aliases) {
    if (alias.includes('-')) continue
    core.backAlias.set(item, alias === 'home' && !DOMAINS.homeAlias(env.DOMAIN) ? '' : alias)
  }
}

export function storeAliases(): void {
  stored.setJson('aliases', [...core.aliases])
}

/** Names a place; an empty name takes the place's name away. */
export function setAlias(alias: string, item: string): void {
  if (core.aliases.get(alias) === item) return
  if (alias) {
    log(`Adding alias ${alias}==>${item}'`)
    core.aliases.set(alias, item)
    core.backAlias.set(item, alias)
  } else {
    log(`Removing alias for ${item}`)
    core.backAlias.delete(item)
  }
  Bus.delay(storeAliases)
}

/** Whether a table of names is expected; "now" expects a new one even after one has come. */
export function refreshAliases(mode?: 'now'): boolean {
  if (refresh === 'received' && mode !== 'now') return false
  refresh = 'requested'
  return true
}

/** Follows the service's table of names. */
export function followAliases(): void {
  wsGate.subscribe('aliases', {
    all: value => {
      if (value instanceof Map) {
        core.aliases = new Map(mapOf(value))
        renewAliases()
        Bus.delay(storeAliases)
      }
      refresh = 'received'
      Bus.fire('aliasesreceived')
    },
  })
  Bus.on('connected', () => {
    if (!hadStored || refresh === 'requested') refreshAliases('now')
  })
}
