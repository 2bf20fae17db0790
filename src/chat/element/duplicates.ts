import type { Loose } from '../message'
import type { ChatEntry } from './entry'

const MAX_KEYS = 500
/** Copies without ids are one message when they lie about this near, in seconds. */
const NEAR = 10

/** What two copies of a message are compared by. */
type Copy = Pick<Loose<ChatEntry>, 'id' | 'seq' | 'no' | 'seed' | 'serverseed' | 'text' | 'time' | 'sender' | 'author'>

const saidOf = ({ sender, author, text }: Copy) => `${sender ?? author?.id ?? ''}|${text}`

/** What tells this message from every other. */
function idsOf(entry: Copy): string[] {
  const { seed, serverseed, id, seq = entry.no } = entry
  // An id with slashes was made here of the second and the writer, and two quick lines share it.
  const own = id?.includes('/') ? `${id}|${seq}|${entry.text}` : id
  const ids = [seed, serverseed && `server:${serverseed}`, own && `id:${own}`, seq && `no:${seq}|${saidOf(entry)}`]
  return ids.flatMap(each => each || [])
}

export const hasIds = (entry: Copy): boolean => idsOf(entry).length > 0

/** Whether one of the lines has an id of the entry's. */
export function isNamedAmong(entry: Copy, lines: readonly { readonly entry: Copy }[]): boolean {
  const ids = new Set(idsOf(entry))
  return ids.size > 0 && lines.some(line => idsOf(line.entry).some(id => ids.has(id)))
}

const textKey = (entry: Copy, step = 0) => `${Math.round((entry.time ?? 0) / NEAR) + step}|${saidOf(entry)}`

function duplicateKeys(entry: Copy): string[] {
  const ids = idsOf(entry)
  return [...ids, `${ids.length > 0 ? 'named' : 'bare'}:${textKey(entry)}`]
}

/** The text decides only when one of the two copies has no ids: a second "ok" is a second line. */
function wideKeys(entry: Copy): string[] {
  const ids = idsOf(entry)
  const kinds = ids.length > 0 ? ['bare'] : ['bare', 'named']
  return [...ids, ...kinds.flatMap(kind => [-1, 0, 1].map(step => `${kind}:${textKey(entry, step)}`))]
}

/** The latest messages, to know one again that comes by a second road. */
export class SeenKeys {
  private keys = new Set<string>()

  has(entry: Copy): boolean {
    return wideKeys(entry).some(key => this.keys.has(key))
  }

  add(entry: Copy): void {
    for (const key of duplicateKeys(entry)) this.keys.add(key)
    if (this.keys.size > MAX_KEYS) this.keys = new Set([...this.keys].slice(-MAX_KEYS / 2))
  }

  forget(entry: Copy): void {
    for (const key of duplicateKeys(entry)) this.keys.delete(key)
  }

  clear(): void {
    this.keys.clear()
  }
}

export function isAmong(entry: Copy, others: readonly Copy[]): boolean {
  const keys = new Set(wideKeys(entry))
  return others.some(other => duplicateKeys(other).some(key => keys.has(key)))
}
