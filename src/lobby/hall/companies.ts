import { User } from '../../core/users/user'
import { listOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'

declare module '../../gate/session' {
  interface Session {
    /** With whom the user played lately: {"server":{"<game>":{"companies":{"<key>":{"players":[…],"at":"…"}}}}}. */
    recent?: unknown
  }
}
declare module '../../base/bus' {
  interface BusEvents {
    /** `recent` of the session has changed. */
    recent: undefined
  }
}

/** People who played together, by place. */
export interface Company {
  /** "<game>/<company>" */
  key: string
  players: readonly string[]
  /** When, ms; 0: unknown. */
  at: number
  /** As the play selector takes it. */
  record: unknown
}

/** The companies of all games, the latest first. */
export function recentCompanies(count: number, recent: unknown = session.recent): Company[] {
  const games = Object.entries(recordOf(recordOf(recent).server))
  return games
    .flatMap(([game, value]) =>
      Object.entries(recordOf(recordOf(value).companies)).flatMap(([key, record]) => {
        const { players, at } = recordOf(record)
        if (!Array.isArray(players)) return []
        const ids = listOf(players).map(id => textOf(id) ?? '')
        return { key: `${game}/${key}`, players: ids, at: Date.parse(textOf(at) ?? '') || 0, record }
      }),
    )
    .sort((one, other) => other.at - one.at)
    .slice(0, count)
}

/** "Dan vs Bob, Eva" for the user's partner and opponents; all names when the user is not among them. */
export async function companyLabel({ players }: Pick<Company, 'players'>): Promise<string> {
  const names = await Promise.all(players.slice(0, 4).map(nameOf))
  const me = players.indexOf(session.uid ?? '')
  if (me < 0) return names.filter(Boolean).join(', ')
  const at = (steps: number) => names[(me + steps) % 4]
  return [at(2), [at(1), at(3)].filter(Boolean).join(', ')].filter(Boolean).join(' vs ')
}

/** "Ann, Bob +2" */
export async function groupLabel(ids: readonly string[]): Promise<string> {
  const names = await Promise.all(ids.slice(0, 2).map(nameOf))
  const label = names.filter(Boolean).join(', ')
  return ids.length > 2 ? `${label} +${ids.length - 2}` : label
}

async function nameOf(id: string): Promise<string> {
  if (!id) return ''
  const user = (await User.whenloaded(id)) ?? User.get(id)
  return firstName(user?.getShowName ?? '')
}

/** "Anna" for "Anna Ivanova" and "IVANOVA Anna": family names may be written in capitals. */
export function firstName(name: string): string {
  const words = name.trim().split(/\s+/)
  return words.find(word => word !== word.toUpperCase()) ?? words[0] ?? ''
}
