import { decodeValue, isLocal, parseStructure } from '../protocol/values'
import type { Change } from '../types'
import type { Audience } from './listeners'
import { baseOf, type Mirror, secretOf } from './mirror'

export interface RecordRules {
  /** The signed-in user. */
  ownId(): string | undefined
  /** The gate has confirmed the topic on this connection, or there is none. */
  isLive(topic: string): boolean
}

/** These two stay on the user's own topic and are told on `_command`: they are orders, not state. */
const ORDERS = new Set(['forcepetition', 'logout'])

/** Writes the service's record lines into the mirror and tells each change. */
export class RecordWriter {
  constructor(
    private readonly mirror: Mirror,
    private readonly audience: Audience,
    private readonly note: (text: string) => void,
    private readonly rules: RecordRules,
  ) {}

  set(given: string, record: string, text: string): void {
    if (!this.accepts(given)) return
    const topic = this.route(given, record)
    const records = this.mirror.records(topic)
    const held = records[record]
    if (!(held instanceof Map)) {
      const value = (records[record] = decodeValue(text))
      this.tell(topic, 'set', record, value)
    } else if (text) {
      this.note(`SET on a record already managed as a Map (MSET): ${topic}.${record} = ${text}`)
    } else {
      held.clear()
      this.tell(topic, 'mset', record, held)
    }
  }

  /** Items: "a=1" and "b" set keys, "-c" removes one, a lone "-" empties the map. */
  mset(given: string, record: string, items: string): void {
    if (!this.accepts(given)) return
    const topic = this.route(given, record)
    const records = this.mirror.records(topic)
    const held = records[record]
    const map: Map<string, string> = held instanceof Map ? held : new Map()
    records[record] = map
    for (const item of items.split(' ')) {
      const equals = item.indexOf('=')
      if (item === '-') map.clear()
      else if (item.startsWith('-')) map.delete(item.slice(1))
      else if (equals >= 0) map.set(item.slice(0, equals), item.slice(equals + 1))
      else if (item) map.set(item, '')
    }
    this.tell(topic, 'mset', record, map)
  }

  list(given: string, record: string, seq: number, payload: string): void {
    if (!this.accepts(given)) return
    const topic = this.route(given, record)
    const value = (this.mirror.records(topic)[record] = readList(payload))
    this.mirror.cursors(topic).set(record, seq)
    this.tell(topic, 'snapshot', record, value)
  }

  push(given: string, record: string, seq: number, payload: string): void {
    if (!this.accepts(given)) return
    const topic = this.route(given, record)
    const cursors = this.mirror.cursors(topic)
    const last = cursors.get(record)
    if (last !== undefined && seq <= last) return
    const records = this.mirror.records(topic)
    const held = records[record]
    const list: unknown[] = Array.isArray(held) ? held : []
    const value = decodeValue(payload)
    list.push(value)
    records[record] = list
    cursors.set(record, seq)
    this.audience.notify(topic, { type: 'push', minor: record, value, gap: last !== undefined && seq > last + 1 })
  }

  del(given: string, record: string): void {
    if (!record) {
      this.empty(given)
      return
    }
    const topic = this.route(given, record)
    this.mirror.remove(topic, record)
    this.tell(topic, 'del', record, null)
  }

  /** Empties the topic and tells so. */
  empty(topic: string): void {
    this.mirror.empty(topic)
    this.tell(topic, 'del', null, null)
  }

  send(given: string, record: string, text: string): void {
    this.tell(this.route(given, record), 'send', record, decodeValue(text))
  }

  /** Records that the page itself writes, into any topic. */
  setLocal(topic: string, values: Readonly<Record<string, unknown>>): void {
    const records = this.mirror.records(topic)
    for (const [record, value] of Object.entries(values)) {
      if (records[record] instanceof Map) {
        this.note(`setLocal on a record already managed as a Map (MSET): ${topic}.${record} = ${value}`)
        continue
      }
      records[record] = value
      this.tell(topic, 'set', record, value)
    }
  }

  private tell(topic: string, type: Change['type'], minor: string | null, value: unknown): void {
    this.audience.notify(topic, { type, minor, value })
  }

  /** Records of topics that nobody asked for, or that were just released, must not grow in the mirror. */
  private accepts(topic: string): boolean {
    if (isLocal(topic) || this.rules.isLive(topic)) return true
    const base = baseOf(topic)
    return base !== undefined && this.rules.isLive(base)
  }

  /** The signed-in user's private records all gather in `_me`. */
  private route(topic: string, record: string): string {
    const secret = secretOf(topic)
    return secret !== undefined && secret === this.rules.ownId() && !ORDERS.has(record) ? '_me' : topic
  }
}

function readList(payload: string): unknown[] {
  try {
    const value = parseStructure(payload)
    return Array.isArray(value) ? value : []
  } catch {
    return []
  }
}
