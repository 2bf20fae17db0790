import type { Change, RecordHandler } from '../gate/types'
import type { Rights } from './parts/roles'
import { TABLE_RECORDS } from './records'

export type Readers = Readonly<Record<string, (raw: unknown) => unknown>>

/** The handlers that an object may have for the records of a map of readers. */
export type Routes<R extends Readers = typeof TABLE_RECORDS> = {
  [K in keyof R & string as `${'' | 'prime'}route_${K}`]?: (
    value: ReturnType<R[K]>,
    name: string,
    change: Change,
  ) => void
}

/** Gets the record as it came. */
export type RawRoute = (raw: unknown, name: string, change: Change) => void
export type RouteTable = Record<string, RawRoute | readonly RawRoute[]>

/** What the table looks for in an attached object and in its parts, besides `route_…` and `watch_…` methods. */
export interface RouteOwner {
  /** For its handlers, and for those of its parts. */
  readonly records?: Readers
  /** In the order in which they hear a record. */
  readonly parts?: readonly object[]
  /** For records whose names are made up: "2_hand". */
  readonly _route?: RouteTable
  /** Its neighbours exist now. */
  start?(): void
  watchResize?(cause?: ResizeObserverEntry): void
  onlayout?(): void
  onafterlayout?(): void
  onplacechanged?(old: number | undefined): void
  /** The user's seat or role is another one. What depends on it in the records is told again afterwards. */
  onrightschanged?(old: Rights): void
  /** What lay on the table in the last deal is gone. */
  ondealend?(): void
  ongameend?(): void
}

export function appendRoute(table: RouteTable, record: string, handler: RawRoute, prepend = false): void {
  const held = Object.hasOwn(table, record) ? [table[record]!].flat() : []
  table[record] = held.length === 0 ? handler : prepend ? [handler, ...held] : [...held, handler]
}

/** The object's own names, then those that it inherits. */
export function getAllProperties(object: object): string[] {
  const above: object | null = Object.getPrototypeOf(object)
  return [...Object.getOwnPropertyNames(object), ...(above ? getAllProperties(above) : [])]
}

/** The owner, followed by its parts and theirs. */
export const withParts = (owner: RouteOwner): RouteOwner[] => [owner, ...(owner.parts ?? []).flatMap(withParts)]

/** One table for the owner and all its parts: the gate replays table by table, and the order of records must hold. */
export function collectRoutes(owner: RouteOwner): RouteTable {
  const table: RouteTable = {}
  const once = new Map<Readers[string], (raw: unknown, change: Change) => unknown>()
  const collect = (part: RouteOwner, inherited: Readers) => {
    const readers = { ...inherited, ...part.records }
    for (const [record, rows] of Object.entries(part._route ?? {})) {
      for (const row of [rows].flat()) appendRoute(table, record, row)
    }
    for (const method of new Set(getAllProperties(part))) {
      const [, prime, record] = /^(prime)?route_(.+)$/.exec(method) ?? []
      if (!record) continue
      const reader = readers[record]
      if (!reader) throw new Error(`${method}: the record has no reader`)
      const read = once.get(reader) ?? oncePerChange(reader)
      once.set(reader, read)
      const handler = (part as Record<string, RawRoute>)[method]!
      appendRoute(table, record, (raw, name, change) => handler.call(part, read(raw, change), name, change), !!prime)
    }
    for (const inner of part.parts ?? []) collect(inner, readers)
  }
  collect(owner, TABLE_RECORDS)
  return table
}

function oncePerChange(reader: Readers[string]): (raw: unknown, change: Change) => unknown {
  let last: Change | undefined
  let value: unknown
  return (raw, change) => {
    if (change !== last) value = reader(raw)
    last = change
    return value
  }
}

/** The gate asks a table only for records that have a name. */
export const forGate = (table: RouteTable) => table as Record<string, RecordHandler | readonly RecordHandler[]>
