import { Markup } from '../base/markup'
import { phrases } from './active'
import type { Content } from './content'
import type { PhraseOptions } from './engine'
import { transliterated } from './transliterate'

export { type Content, insertContent, setContent, setLabel, setPageMarkup } from './content'
export type { NamedRecord, PhraseOptions, SeatNames } from './engine'

/**
 * The text with its `{keys}` translated, for places that take markup: what phrases bring in as arguments is escaped.
 * For elements use `setContent`, for their tooltips and labels `setLabel`, for other plain places `localizePlain`.
 */
export function localize(text: string | null | undefined, options?: PhraseOptions): string {
  return phrases.translate(text, 'mixed', options)
}

/** The text with its `{keys}` translated, as plain text: for input values, tooltips, document titles. */
export function localizePlain(text: string | null | undefined, options?: PhraseOptions): string {
  return phrases.translate(text, 'plain', options)
}

/** "{Teacher}": nothing but the key of a phrase; no other token, which could show as nothing. */
export const isPhraseKey = (text: string): boolean => /^\{\w[^{}]*\}$/.test(text)

/** A name in Latin letters, for readers of editions that need them. Phrases come so by themselves. */
export const needTransliterate = (text: string): string => transliterated(text, phrases.language)

/** The translated text as markup, for building larger markup: markup`<b>${localizeMarkup('{yes}')}</b>`. */
export function localizeMarkup(content: Content, options?: PhraseOptions): Markup {
  const [source, writing] = content instanceof Markup ? [content.html, 'markup' as const] : [content, 'text' as const]
  return Markup.unchecked(phrases.translate(String(source ?? ''), writing, options))
}
