const MARKUP = /&(?:[a-z]+\d*|#\d+|#x[\da-f]+);|<(?:img|br)\b|<\//i

const ENTITIES: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: '\u00A0',
  mdash: '—',
  ndash: '–',
  hellip: '…',
  laquo: '«',
  raquo: '»',
}

/** Whether a text that may be plain or markup is markup. */
export const looksLikeMarkup = (text: string): boolean => MARKUP.test(text)

/** What markup says, without its tags, for tooltips, inputs and titles. A plain text stays as it is. */
export function plainText(text: string): string {
  if (!looksLikeMarkup(text)) return text
  return withoutEntities(text.replace(/<br\s*\/?>|<\/(?:p|div|li|tr|h\d)>/gi, '\n').replace(/<[^>]*>/g, '')).trim()
}

/** "a &amp; b" gives "a & b". */
export const withoutEntities = (text: string): string =>
  text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (whole, hex, decimal, name) => {
    if (name) return Object.hasOwn(ENTITIES, name.toLowerCase()) ? ENTITIES[name.toLowerCase()]! : whole
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
