import createPurifier, { type Config, type DOMPurify } from 'dompurify'
import { Markup } from '../base/markup'
import { guardLabels } from './links'
import { looksLikeMarkup } from './plain'

const INLINE: Config = {
  ALLOWED_TAGS: ['a', 'b', 'br', 'em', 'i', 's', 'small', 'span', 'strong', 'sub', 'sup', 'u'],
  ALLOWED_ATTR: ['href'],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  ALLOWED_URI_REGEXP: /^https?:\/\//i,
}

let purifier: DOMPurify | undefined

/** What organisers and club managers typed: emphasis and web links stay, nothing in it can act or restyle the page. */
export function inlineContent(text: string): string | Markup {
  if (!looksLikeMarkup(text)) return text
  if (!purifier) guardLabels((purifier = createPurifier(window)))
  return Markup.unchecked(purifier.sanitize(text, INLINE))
}
