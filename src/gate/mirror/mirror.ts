import { splitKey } from '../protocol/values'

/** Records of one topic by name. Whole-number names come first, in their order, then the others as they were set. */
export type Records = Record<string, unknown>

interface Topic {
  readonly records: Records
  /** How far each appended list has come. */
  readonly cursors: Map<string, number>
}

/** The latest values of every topic that the page knows. */
export class Mirror {
  private readonly topics = new Map<string, Topic>()
  /** Private parts of each topic: "game_31" has "game_31#0" and "game_31#2". */
  private readonly parts = new Map<string, Set<string>>()

  constructor(private readonly note: (text: string) => void) {}

  /** The topic's records; an empty table is made for a new topic. */
  records(topic: string): Records {
    return this.open(topic).records
  }

  cursors(topic: string): Map<string, number> {
    return this.open(topic).cursors
  }

  /** The records as they are now, for a later replay; none when the topic is unknown. */
  entries(topic: string): [record: string, value: unknown][] {
    const records = this.topics.get(topic)?.records
    return records ? Object.entries(records) : []
  }

  names(): string[] {
    return [...this.topics.keys()]
  }

  /** The private parts of a topic that are in the mirror. */
  partsOf(topic: string): string[] {
    return [...(this.parts.get(topic) ?? [])]
  }

  remove(topic: string, record: string): void {
    const held = this.topics.get(topic)
    if (!held) return
    delete held.records[record]
    held.cursors.delete(record)
  }

  /** Empties the topic; whoever holds its table sees it emptied and filled again. */
  empty(topic: string): void {
    const held = this.topics.get(topic)
    if (!held) return
    for (const record of Object.keys(held.records)) delete held.records[record]
    held.cursors.clear()
  }

  drop(topic: string): void {
    this.topics.delete(topic)
    const base = baseOf(topic)
    const parts = base === undefined ? undefined : this.parts.get(base)
    if (base !== undefined && parts?.delete(topic) && parts.size === 0) this.parts.delete(base)
  }

  get(key: string): unknown {
    const [topic, record] = splitKey(key)
    const value = this.topics.get(topic)?.records[record]
    if (value instanceof Map) this.note(`get(${key}) holds a map (MSET record) — use getMap()`)
    return value
  }

  getMap(key: string): ReadonlyMap<string, string> | undefined {
    const [topic, record] = splitKey(key)
    const value = this.topics.get(topic)?.records[record]
    if (value === undefined || value instanceof Map) return value
    this.note(`getMap(${key}) — the record is not a map (published with SET, not MSET): ${value}`)
    return undefined
  }

  private open(topic: string): Topic {
    let held = this.topics.get(topic)
    if (held) return held
    // Without a prototype every name is free, also "constructor".
    held = { records: Object.create(null), cursors: new Map() }
    this.topics.set(topic, held)
    const base = baseOf(topic)
    if (base !== undefined) {
      const parts = this.parts.get(base)
      if (parts) parts.add(topic)
      else this.parts.set(base, new Set([topic]))
    }
    return held
  }
}

/** "game_31" for its private part "game_31#2"; undefined for a topic of its own. */
export function baseOf(topic: string): string | undefined {
  const hash = topic.indexOf('#')
  return hash < 0 ? undefined : topic.slice(0, hash)
}

/** The seat or person to whom "game_31#2" is private. */
export function secretOf(topic: string): string | undefined {
  const hash = topic.indexOf('#')
  return hash < 0 ? undefined : topic.slice(hash + 1)
}
