/** "12║(+4)'3": a value, a separator after it, its change, and the deal in which it was written. */
export interface PoolEntry {
  value: string
  hasSeparator: boolean
  change: string | undefined
  deal: number | undefined
}

export interface PoolRecord {
  text: string
  entries: PoolEntry[]
  /** -1 when no entry names one. */
  lastDeal: number
  /** What the latest deal added. */
  difference: number
  last: number
}

export interface PoolSheet {
  type: string
  /** By seat: the result, the pool, the dump, then the whists on the others. */
  seats: Map<number, PoolRecord[]>
  total: string
  /** In percent. */
  progress: number
}

const ENTRY = /^(.*?)(║)?(?:\((.*)\))?(?:'(\d+))?$/s

function readRecord(text: string): PoolRecord {
  const record: PoolRecord = { text, entries: [], lastDeal: -1, difference: 0, last: 0 }
  let start = 0
  for (const word of text.split(' ').filter(Boolean)) {
    const [, value = '', separator, change, digits] = ENTRY.exec(word)!
    const deal = digits ? Number(digits) : undefined
    if (deal !== undefined && deal > record.lastDeal) [record.lastDeal, start] = [deal, record.last]
    record.entries.push({ value, hasSeparator: Boolean(separator), change, deal })
    record.last = Number(value) || 0
  }
  record.difference = record.last - start
  return record
}

/** "pref3;13,2'1 6'3,0;…;30/60": the kind of sheet, a field for each seat, and the total. */
export function readPool(text: string, seatCount: number): PoolSheet {
  const [type = '', ...fields] = text.replace(/^([^;:]*):/, '$1;').split(';')
  const total = fields.pop() ?? ''
  const step = fields.length === 2 && seatCount === 4 ? 2 : 1
  const seats = new Map(fields.slice(0, seatCount).map((field, at) => [at * step, field.split(',').map(readRecord)]))
  const [, done, whole] = /^(\d+)\/(\d+)$/.exec(total) ?? []
  return { type, seats, total, progress: Number(whole) ? Math.min(100, (100 * Number(done)) / Number(whole)) : 0 }
}

/** Growth is good in the pool and bad in the dump; other records are only pointed out. */
export function markOf(number: number, { lastDeal, difference }: PoolRecord, latestDeal: number): string | undefined {
  if (lastDeal !== latestDeal) return undefined
  if (number !== 1 && number !== 2) return ''
  return difference > 0 === (number === 1) ? 'good' : 'bad'
}
