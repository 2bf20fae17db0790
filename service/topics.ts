import { seededRandom } from '../src/base/clock'
import { sum } from '../src/base/numbers'
import { shuffle } from '../src/dds/dealing'
import { type Items, mapEdit, mapLine, setLine, wireValue } from './lines'

/** Someone who follows topics: a connection of the gate. */
export interface Reader {
  /** Who has signed in there. */
  readonly uid?: string
  /** The edition's domain, at which each has a gate of its own. */
  readonly domain?: string
  hear(line: string): void
}

/** A value sent whole with SET, as it stands on the wire, a map edited with MSET, or a list that grows by PUSH. */
type Content = string | Map<string, string> | { seq: number; items: unknown[] }

const KEPT_ITEMS = 30

const baseOf = (part: string) => part.slice(0, part.indexOf('#'))

/** All records that the service publishes, and who reads them. */
export class Topics {
  private readonly topics = new Map<string, Map<string, Content>>()
  private readonly readers = new Map<string, Set<Reader>>()
  /** Private parts that go unasked to some people among the readers of their topic: "game_31#2" to "17". */
  private readonly owners = new Map<string, Set<string>>()

  has(topic: string): boolean {
    return this.topics.has(topic)
  }

  /** Makes a topic that may stay without records. */
  open(topic: string): void {
    if (!this.topics.has(topic)) this.topics.set(topic, new Map())
  }

  /** Publishes a value; nothing is sent when it is the one already known. */
  set(topic: string, record: string, value: unknown): void {
    const wire = wireValue(value)
    const records = this.records(topic)
    if (records.get(record) === wire) return
    records.set(record, wire)
    this.tell(topic, setLine(topic, record, wire))
  }

  /** Publishes a value even when it is the one already known. */
  repeat(topic: string, record: string, value: unknown): void {
    this.keep(topic, record, value)
    this.tell(topic, setLine(topic, record, wireValue(value)))
  }

  /** Stores a list of ids, of which its present readers hear only who came or went: "+18", and "--1001" for a guest. */
  edit(topic: string, record: string, ids: readonly string[], id: string): void {
    this.keep(topic, record, ids.join(' '))
    this.tell(topic, setLine(topic, record, `${ids.includes(id) ? '+' : '-'}${id}`))
  }

  /** Stores a value for those who come later; its present readers hear nothing. */
  keep(topic: string, record: string, value: unknown): void {
    this.records(topic).set(record, wireValue(value))
  }

  /** From now on the private part is this person's, or nobody's; it begins empty. */
  entrust(part: string, uid: string | undefined): void {
    this.topics.delete(part)
    if (uid) this.owners.set(part, new Set([uid]))
    else this.owners.delete(part)
  }

  /** From now on the private part goes to these people; whoever is new among them gets its records. */
  share(part: string, uids: Iterable<string>): void {
    const before = this.owners.has(part) ? this.hearers(part) : []
    this.owners.set(part, new Set(uids))
    for (const reader of this.hearers(part)) {
      if (!before.includes(reader)) for (const line of this.lines(part)) reader.hear(line)
    }
  }

  /** The records of the private parts that are the reader's, in the topics that it follows or in one of them. */
  privateLines(reader: Reader, topic?: string): string[] {
    const parts = [...this.owners.keys()].filter(part => (topic ?? baseOf(part)) === baseOf(part))
    return parts.filter(part => this.hearers(part).includes(reader)).flatMap(part => this.lines(part))
  }

  /** Who follows the topic; a reader who has not signed in is an empty text. */
  readersOf(topic: string): string[] {
    return this.hearers(topic).map(reader => reader.uid ?? '')
  }

  /** Publishes a map; readers hear only the difference. */
  setMap(topic: string, record: string, items: Items): void {
    const after = new Map(Object.entries(items).map(([key, value]) => [key, String(value)]))
    const records = this.records(topic)
    const before = records.get(record)
    records.set(record, after)
    const line = before instanceof Map ? mapEdit(topic, record, before, after) : mapLine(topic, record, after)
    if (line) this.tell(topic, line)
  }

  /** Adds to a list; whoever comes later gets its last items. */
  push(topic: string, record: string, item: object): void {
    const records = this.records(topic)
    const held = records.get(record)
    const { seq, items } = typeof held === 'object' && 'seq' in held ? held : { seq: 0, items: [] }
    records.set(record, { seq: seq + 1, items: [...items, item].slice(-KEPT_ITEMS) })
    this.tell(topic, `PUSH ${topic}.${record} -seq=${seq + 1} ${wireValue(item)}`)
  }

  /** An event: readers hear it once, nothing is kept. */
  send(topic: string, record: string, value: unknown): void {
    this.tell(topic, `SEND ${topic}.${record} ${wireValue(value)}`)
  }

  /** The topic is over: its readers hear so and are its readers no more. */
  end(topic: string): void {
    if (!this.topics.delete(topic)) return
    this.tell(topic, `TOPIC ${topic} DONE`)
    this.readers.delete(topic)
  }

  /** Starts to follow a topic; answers with its records as lines, whose order differs from topic to topic. */
  follow(topic: string, reader: Reader): string[] {
    let readers = this.readers.get(topic)
    if (!readers) this.readers.set(topic, (readers = new Set()))
    readers.add(reader)
    const order = seededRandom(sum([...topic].map((letter, at) => letter.charCodeAt(0) * (at + 1))))
    return shuffle([...this.lines(topic), ...this.privateLines(reader, topic)], order)
  }

  /** One record as a line; undefined without it. */
  lineOf(topic: string, record: string): string | undefined {
    return this.lines(topic).find(line => line.split(' ', 2)[1] === `${topic}.${record}`)
  }

  /** True when the reader did follow the topic. */
  leave(topic: string, reader: Reader): boolean {
    return this.readers.get(topic)?.delete(reader) ?? false
  }

  isRead(topic: string, reader: Reader): boolean {
    return this.readers.get(topic)?.has(reader) ?? false
  }

  /** The reader is gone for good. */
  forget(reader: Reader): void {
    for (const readers of this.readers.values()) readers.delete(reader)
  }

  private records(topic: string): Map<string, Content> {
    this.open(topic)
    return this.topics.get(topic)!
  }

  private lines(topic: string): string[] {
    // Whoever comes later hears nothing of an empty record.
    const told = [...this.records(topic)].filter(([, content]) => content !== '')
    return told.map(([record, content]) => {
      if (typeof content === 'string') return setLine(topic, record, content)
      if (content instanceof Map) return mapLine(topic, record, content)
      return `LIST ${topic}.${record} -seq=${content.seq} ${wireValue(content.items)}`
    })
  }

  private hearers(topic: string): Reader[] {
    const owners = this.owners.get(topic)
    const readers = [...(this.readers.get(owners ? baseOf(topic) : topic) ?? [])]
    return owners
      ? readers.filter(reader => owners.has(reader.uid ?? '') || owners.has(reader.domain ?? 'none'))
      : readers
  }

  private tell(topic: string, line: string): void {
    for (const reader of this.hearers(topic)) reader.hear(line)
  }
}
