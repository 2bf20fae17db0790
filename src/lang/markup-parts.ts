import { escapeMarkup } from '../base/markup'

/** The attributes that people read. No other one is ever translated: it may hold an address or a command. */
export const TRANSLATED_ATTRIBUTES = ['placeholder', 'title', 'aria-label', 'alt', 'label', 'data-title']

/** Our template and the cleaner both quote every value, so a tag ends at the first ">" outside quotes. */
const TAG = /(<\/?[a-z](?:"[^"]*"|'[^']*'|[^"'>])*>)/i
const ATTRIBUTE = /([^\s"'<>=/]+)\s*=\s*("[^"]*"|'[^']*')/g

/** Takes markup apart into its tags and the texts between them, and puts it together from what became of each. */
export function mapMarkup(html: string, onText: (text: string) => string, onTag: (tag: string) => string): string {
  if (!html.includes('<')) return onText(html)
  return html
    .split(TAG)
    .map((part, index) => (index % 2 ? onTag(part) : part && onText(part)))
    .join('')
}

/** Braces that somebody wrote, and two characters that stand for them where entities are read. */
const WRITTEN_BRACES = [
  ['&#123;', '\uE07B'],
  ['&#125;', '\uE07D'],
] as const

/**
 * The tag with its readable attributes rewritten. `rewrite` is given markup without tags and gives a plain text. What
 * somebody wrote in braces still is no phrase when the markup is translated once more.
 */
export function mapReadable(tag: string, rewrite: (value: string) => string): string {
  return tag.replace(ATTRIBUTE, (whole, name: string, quoted: string) => {
    if (!TRANSLATED_ATTRIBUTES.includes(name)) return whole
    const held = WRITTEN_BRACES.reduce((text, [entity, sign]) => text.replaceAll(entity, sign), quoted.slice(1, -1))
    const written = escapeMarkup(rewrite(held))
    return `${name}="${WRITTEN_BRACES.reduce((text, [entity, sign]) => text.replaceAll(sign, entity), written)}"`
  })
}
