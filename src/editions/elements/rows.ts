/** A row of the hosted database. */
export type Row = Readonly<Record<string, unknown>>

/** Whether the row passes "city.eq.Riga" or "or(city.eq.Riga,tags.cs.{pairs})", as far as that can be told here. */
export function matchesFilter(row: Row, filter: string | undefined): boolean {
  return (
    !filter ||
    conditionsOf(filter)
      .split(',')
      .some(condition => checkSimpleCondition(row, condition))
  )
}

/** The conditions without the "or(…)" around them. */
export const conditionsOf = (filter: string): string => /^or\((.*)\)$/s.exec(filter)?.[1] ?? filter

export function checkSimpleCondition(row: Row, condition: string): boolean {
  const [, column, operator, given = ''] = /^([^.]*)\.([^.]*)\.(.*)$/s.exec(condition.trim()) ?? []
  if (column === undefined) return false
  const [held, value] = [row[column], given.replace(/[{}"]/g, '')]
  if (operator === 'eq') return String(held) === value
  if (operator === 'cs' || operator === 'ov') return Array.isArray(held) && held.map(String).includes(value)
  return true
}

export function trigrams(text: string): string[] {
  const padded = `  ${text} `
  return Array.from({ length: text.length + 1 }, (_, at) => padded.slice(at, at + 3))
}

export function trigramSimilarity(a: string, b: string): number {
  const [ofA, ofB] = [trigrams(a), new Set(trigrams(b))]
  return (2 * ofA.filter(each => ofB.has(each)).length) / (ofA.length + ofB.size)
}

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)

export const wordSimilarity = (word: string, text: string): number =>
  Math.max(0, ...wordsOf(text).map(other => trigramSimilarity(word, other)))

/** Short words have few trigrams to agree in. */
export const wthreshold = ({ length }: string): number => (length <= 2 ? 0.1 : length === 3 ? 0.2 : 0.3)

/** The entries that are like every word of the query, the likest first; all of them where that cannot be told. */
export function localSearch<T extends { row: Row }>(query: string, entries: readonly T[]): (T & { score?: number })[] {
  const words = wordsOf(query.toLowerCase())
  if (words.length === 0 || entries.some(({ row }) => !row.search_content)) return [...entries]
  return entries
    .flatMap(entry => {
      const scores = words.map(word => wordSimilarity(word, String(entry.row.search_content)))
      if (words.some((word, at) => scores[at]! < wthreshold(word))) return []
      return { ...entry, score: scores.reduce((sum, score) => sum + score) / words.length }
    })
    .sort((one, other) => other.score - one.score)
}
