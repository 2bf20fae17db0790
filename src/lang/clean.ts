import createPurifier, { type Config, type DOMPurify } from 'dompurify'
import { Markup } from '../base/markup'
import { guardLabels } from './links'
import { looksLikeMarkup } from './plain'

/** What markup from outside may hold: the service's HTML lives on `data-…`, classes, styles, images and links. */
const ALLOWED: Config = {
  USE_PROFILES: { html: true },
  ADD_ATTR: ['target'],
  FORBID_TAGS: ['style', 'form', 'dialog'],
  ALLOW_DATA_ATTR: true,
  CUSTOM_ELEMENT_HANDLING: { tagNameCheck: /^ozu-[a-z-]+$/, attributeNameCheck: /^(?!on|is$)[a-z][\w-]*$/ },
}

const FIELD = /^(?:input|select|textarea|button|ozu-[a-z-]+)$/

let purifier: DOMPurify | undefined

/** A field may be called "title" or "name": unlike an image's, a field's name hides no member of the document. */
function makePurifier(): DOMPurify {
  const made = createPurifier(window)
  made.addHook('uponSanitizeAttribute', (element, attribute) => {
    const isFieldName = attribute.attrName === 'name' && FIELD.test(element.localName)
    if (isFieldName && /^[\w.-]+$/.test(attribute.attrValue)) attribute.forceKeepAttr = true
  })
  guardLabels(made)
  return made
}

/** Markup that arrived from outside, less everything that could act: scripts, `on…` attributes, `javascript:`. */
export function cleanMarkup(html: string): Markup {
  purifier ??= makePurifier()
  return Markup.unchecked(purifier.sanitize(html, ALLOWED))
}

/**
 * For texts of the game service that may be plain or markup (notices, toasts, messages of the site): markup comes out
 * cleaned, anything else stays text. Never for what other users wrote: that is text, whatever it looks like.
 */
export function serviceContent(text: string): string | Markup {
  return looksLikeMarkup(text) ? cleanMarkup(text) : text
}
