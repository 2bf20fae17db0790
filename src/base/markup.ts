const REPLACEMENTS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** The text as markup that shows exactly this text, also inside a quoted attribute. */
export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, character => REPLACEMENTS[character] ?? character)
}

/** Escapes like `escapeMarkup`, and keeps the phrase engine from finding phrase keys in a user's text. */
export function esc(text: string): string {
  return escapeMarkup(text).replaceAll('{', '&#123;').replaceAll('}', '&#125;')
}

/**
 * Markup that is safe to put into the page. Everything that sets content takes a text, which stays text, or this.
 * It comes from the template below, or from the cleaner where markup arrives from outside.
 */
export class Markup {
  /** For the template and the cleaner only: nothing here is escaped or checked. */
  static unchecked(html: string): Markup {
    return new Markup(html)
  }

  private constructor(readonly html: string) {}

  toString(): string {
    return this.html
  }
}

/** What a user wrote, as markup that shows exactly that: "{Home}" as a name stays "{Home}". */
export const asWritten = (text: string): Markup => Markup.unchecked(esc(text))

export type MarkupPart = string | number | Markup | readonly MarkupPart[] | null | undefined | false

/** Markup from a template: markup`<b>${name}</b>` escapes the name; nested markup and lists of it go in as they are. */
export function markup(pieces: TemplateStringsArray, ...parts: MarkupPart[]): Markup {
  let html = pieces[0] ?? ''
  parts.forEach((part, index) => {
    html += htmlOf(part) + (pieces[index + 1] ?? '')
  })
  return Markup.unchecked(html)
}

function htmlOf(part: MarkupPart): string {
  if (part === null || part === undefined || part === false) return ''
  if (part instanceof Markup) return part.html
  if (typeof part === 'object') return part.map(htmlOf).join('')
  return escapeMarkup(String(part))
}
