import { mapOf, numberOf, recordOf, textOf, wordsOf } from '../../gate/read'
import type { Crells, Loot, Pays } from '../state'

/**
 * A list of ids, as friends and mutes come: a map, a full list ("5 6", or with "-" alone in front), or changes to the
 * present list ("+7 -5"). Guests have negative ids: "-5" takes off the person 5 who is `known` from such a list, and else
 * is the guest -5.
 */
export function readIdList(
  value: unknown,
  present: ReadonlyMap<string, string>,
  known: Pick<ReadonlySet<string>, 'has'> = present,
): Map<string, string> {
  if (value instanceof Map) return new Map(mapOf(value))
  const words = wordsOf(value)
  const isRemoval = (word: string) => word.startsWith('-') && known.has(word.slice(1))
  const isChange = words[0] !== '-' && words.some(word => word.startsWith('+') || isRemoval(word))
  const ids = new Map(isChange ? present : [])
  for (const word of words) {
    if (isRemoval(word)) ids.delete(word.slice(1))
    else if (word !== '-') ids.set(word.replace(/^\+/, ''), '')
  }
  return ids
}

export interface ClubState {
  state: string
  currency?: string
  balance?: number
}

/** The user's place in a club: "C", or with the account "D$USD-12.5". */
export function readClubState(text: string): ClubState {
  const [, state = '', account, currency = '', balance] = /^([^$]*)(\$(.*?)(-?\d+(?:\.\d+)?)?)?$/s.exec(text) ?? []
  if (account === undefined) return { state }
  return { state, currency, ...(balance !== undefined && { balance: Number(balance) }) }
}

/** The user's balance: a number, or a record {value, fiction}. */
export function readCrells(value: unknown): Crells {
  const record = recordOf(value)
  return { ...record, value: numberOf(record.value) ?? numberOf(value) ?? 0 }
}

export function readLoots(value: unknown): Loot[] {
  if (!Array.isArray(value)) return []
  return value.map(recordOf).filter((loot): loot is Loot => textOf(loot.id) !== undefined)
}

/** Ids of the things that the new list has no more. */
export function goneLoots(before: readonly Loot[] = [], now: readonly Loot[]): (string | number)[] {
  const kept = new Set(now.map(({ id }) => String(id)))
  return before.map(({ id }) => id).filter(id => !kept.has(String(id)))
}

export interface RunningGame {
  id: string
  type: string
}

/** The user's games: a map of id to kind ("31=cards"), or of "31:cards" to nothing. */
export function readGames(games: ReadonlyMap<string, string>): RunningGame[] {
  return [...games].map(([key, value]) => {
    if (value) return { id: key, type: value }
    const [id = '', type = ''] = key.split(':')
    return { id, type }
  })
}

/** Buttons of a message: "showsettings#Settings;hideparent". */
export function readActions(text: string): { action: string; caption: string }[] {
  return text
    .split(';')
    .filter(Boolean)
    .map(entry => {
      const [action = '', caption = ''] = entry.split('#')
      return { action, caption: caption || 'OK' }
    })
}

/** The first of the ids ("a;b") that is among the payable ones (";b;c;"). */
export function findPayable(ids: string | undefined, payable: string | undefined): string | undefined | false {
  if (!ids || payable === undefined) return false
  return ids.split(';').find(id => id && payable.includes(`;${id};`))
}

export function readPays(value: unknown): Pays | null {
  if (!value || typeof value !== 'object') return null
  const record = recordOf(value)
  const premium = numberOf(record.premium)
  const halls = typeof record.halls === 'string' || Array.isArray(record.halls) ? record.halls : []
  return { ...record, premium: premium ?? 0, halls }
}

export interface CrellsNeed {
  need: number
  available: number | undefined
  missing: number
  /** The club whose account must pay. */
  club: string | undefined
}

/** How many crells the user or a club lacks: {crells: {need, available, forclub_id}}, or {needcrells} in short. */
export function crellsNeeded(reply: Readonly<Record<string, unknown>>): CrellsNeed | undefined {
  const full = recordOf(reply.crells)
  const need = numberOf(full.need) ?? (numberOf(reply.needcrells) || undefined)
  if (need === undefined) return undefined
  const available = numberOf(full.need === undefined ? reply.crells_available : full.available)
  return { need, available, missing: need - (available ?? 0), club: textOf(full.forclub_id) || undefined }
}

/** "Entry fee. {Necessary}: 30". */
export const needTitle = (need: number, reason?: string): string => `${reason ? `${reason}. ` : ''}{Necessary}: ${need}`
