import { mapOf, textOf } from '../../gate/read'

/** An object of a list, as the list names it. */
export interface Listed {
  id: string
  /** Its brief, or what names its topic. */
  value: string
  /** Its place, when the list tells places. */
  order?: number
}

export interface ListChange {
  put: readonly Listed[]
  gone: readonly string[]
}

/**
 * What a list record changes for somebody who shows the objects `known`. A map names all objects; with `withPlaces` its
 * values end in the place: "101#7". A text edits: "5=b1 +6 -7", and a lone "-" begins the whole list anew: "- 5=b1".
 * Undefined for what is neither.
 */
export function readListValue(value: unknown, known: Iterable<string>, withPlaces = false): ListChange | undefined {
  if (value instanceof Map) {
    const items = mapOf(value)
    const put = Array.from(items, ([id, text]) => (withPlaces ? readPlaced(id, text) : { id, value: text }))
    return { put, gone: [...known].filter(id => !items.has(id)) }
  }
  const text = value === null || value === undefined ? '' : textOf(value)
  return text === undefined ? undefined : readEdits(text, new Set(known))
}

function readPlaced(id: string, text: string): Listed {
  const hash = text.lastIndexOf('#')
  const order = Number.parseInt(text.slice(hash + 1), 10)
  return hash < 0 || Number.isNaN(order) ? { id, value: text } : { id, value: text.slice(0, hash), order }
}

function readEdits(text: string, known: ReadonlySet<string>): ListChange {
  const put = new Map<string, Listed>()
  const gone = new Set<string>()
  const beginAnew = () => {
    put.clear()
    for (const id of known) gone.add(id)
  }
  if (!text) beginAnew()
  for (const token of text.split(' ').filter(Boolean)) {
    if (token === '-') beginAnew()
    else {
      const { id, value } = readPair(token.replace(/^[+-]/, ''))
      if (token.startsWith('-')) {
        put.delete(id)
        if (known.has(id)) gone.add(id)
      } else {
        gone.delete(id)
        put.set(id, { id, value })
      }
    }
  }
  return { put: [...put.values()], gone: [...gone] }
}

function readPair(text: string): { id: string; value: string } {
  const equals = text.indexOf('=')
  return equals < 1 ? { id: text, value: '' } : { id: text.slice(0, equals), value: text.slice(equals + 1) }
}
