/** Items of a map record: key to text. */
export type Items = Record<string, string | number>

/**
 * A value as the gate's lines carry it. Texts go bare, save those that the reader would take for structure
 * or that would break the line: they travel as JSON texts.
 */
export function wireValue(value: unknown): string {
  if (value === undefined || value === null) return ''
  if (typeof value === 'object') return JSON.stringify(value)
  const text = String(value)
  return /^[{["']|[\0-\x08\n-\x1f]/.test(text) ? JSON.stringify(text) : text
}

export const setLine = (topic: string, record: string, wire: string) => `SET ${topic}.${record} ${wire}`

/** A whole map: `MSET games_9.list - 1=101 2=102`; the lone hyphen empties what the reader held. */
export function mapLine(topic: string, record: string, items: ReadonlyMap<string, string>): string {
  return `MSET ${topic}.${record} ${['-', ...words(items)].join(' ')}`
}

/** Only what changed: `MSET games_9.list -2 3=103`; undefined when nothing did. */
export function mapEdit(
  topic: string,
  record: string,
  before: ReadonlyMap<string, string>,
  after: ReadonlyMap<string, string>,
): string | undefined {
  const gone = [...before.keys()].filter(key => !after.has(key)).map(key => `-${key}`)
  const changed = words(new Map([...after].filter(([key, value]) => before.get(key) !== value)))
  return gone.length + changed.length > 0 ? `MSET ${topic}.${record} ${[...gone, ...changed].join(' ')}` : undefined
}

const words = (items: ReadonlyMap<string, string>) =>
  [...items].map(([key, value]) => (value === '' ? key : `${key}=${value}`))
