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

/** The tag with its readable attributes rewritten. `rewrite` is given markup without tags and gives a plain text. */
export function mapReadable(tag: string, rewrite: (value: string) => string): string {
  return tag.replace(ATTRIBUTE, (whole, name: string, quoted: string) =>
    TRANSLATED_ATTRIBUTES.includes(name) ? `${name}="${escapeMarkup(rewrite(quoted.slice(1, -1)))}"` : whole,
  )
}
