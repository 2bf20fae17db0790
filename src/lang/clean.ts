import createPurifier, { type Config } from 'dompurify'
import { Markup } from '../base/markup'
import { looksLikeMarkup } from './plain'

/** What markup from outside may hold: the service's HTML lives on `data-…`, classes, styles, images and links. */
const ALLOWED: Config = {
  USE_PROFILES: { html: true },
  ADD_ATTR: ['target'],
  FORBID_TAGS: ['style', 'form', 'dialog'],
  ALLOW_DATA_ATTR: true,
}

/** Markup that arrived from outside, less everything that could act: scripts, `on…` attributes, `javascript:`. */
export function cleanMarkup(html: string): Markup {
  return Markup.unchecked(createPurifier.sanitize(html, ALLOWED))
}

/**
 * For texts of the game service that may be plain or markup (notices, toasts, messages of the site): markup comes out
 * cleaned, anything else stays text. Never for what other users wrote: that is text, whatever it looks like.
 */
export function serviceContent(text: string): string | Markup {
  return looksLikeMarkup(text) ? cleanMarkup(text) : text
}
