/** Readers of values that came from outside: whatever arrives, the caller gets the shape it asked for. */

/** The members of a structured value; none for anything else. */
export function recordOf(value: unknown): Readonly<Record<string, unknown>> {
  return value !== null && typeof value === 'object' && !Array.isArray(value) && !(value instanceof Map)
    ? (value as Record<string, unknown>)
    : {}
}

export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : []
}

/** The words of a list, which comes as one or as a text: "s1,h2". */
export const wordsOf = (value: unknown): string[] =>
  (textOf(value)?.split(/[\s,]+/) ?? listOf(value).map(readText)).map(word => word.trim()).filter(Boolean)

/** A list that narrows what is allowed. The service leaves it out or sends it empty: either narrows nothing. */
export function limitOf(value: unknown): readonly string[] | undefined {
  const words = wordsOf(value)
  return words.length > 0 ? words : undefined
}

const NO_ENTRIES: ReadonlyMap<string, string> = new Map()

/** The entries of a map record. */
export function mapOf(value: unknown): ReadonlyMap<string, string> {
  return value instanceof Map ? value : NO_ENTRIES
}

/** The text of a text, number or truth value; undefined for anything else. */
export function textOf(value: unknown): string | undefined {
  if (typeof value === 'string') return value
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : undefined
}

/** The same, with an empty text for what is none. */
export const readText = (value: unknown): string => textOf(value) ?? ''

/** A finite number, also when it came as text. */
export function numberOf(value: unknown): number | undefined {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return undefined
  const number = Number(value)
  return Number.isFinite(number) ? number : undefined
}

/** Whether a flag is on: the service writes "0" and "false" for flags that are off. */
export function flagOf(value: unknown): boolean {
  return !!value && value !== '0' && value !== 'false'
}

/** What a JSON text holds; undefined when it is none. */
export function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
