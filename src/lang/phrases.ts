import { escapeMarkup, Markup } from '../base/markup'

/** What a table tells the phrase engine: whom `{!plr.<seat>}` names. */
export interface SeatNames {
  getUser(seat: number): { getShowName(): string } | undefined
}

export interface PhraseOptions {
  game?: SeatNames | undefined
  /** A missing key is not asked for. */
  norequest?: boolean
  /** The result keeps its letters in every edition. */
  notranslit?: boolean
}

/** A text stays text, with its `{keys}` translated; markup is `Markup` (base/markup.ts, lang/clean.ts). */
export type Content = string | number | Markup | null | undefined

/**
 * The text with its `{keys}` translated, for places that take markup: what phrases bring in as arguments is escaped.
 * For inputs, tooltips, titles and other plain places use `localizePlain`; for elements `setContent`.
 */
export function localize(text: string | null | undefined, _options?: PhraseOptions): string {
  return text ?? ''
}

/** The text with its `{keys}` translated, as plain text: for input values, tooltips, document titles. */
export function localizePlain(text: string | null | undefined, options?: PhraseOptions): string {
  return localize(text, options)
}

/** The same as markup, for building larger markup: markup`<b>${localizeMarkup('{yes}')}</b>`. */
export function localizeMarkup(content: Content, _options?: PhraseOptions): Markup {
  return content instanceof Markup ? content : Markup.unchecked(escapeMarkup(String(content ?? '')))
}

/** Shows the translated content in the element, and again when a missing phrase arrives. */
export function setContent(element: Element, content: Content, _options?: PhraseOptions): void {
  if (content instanceof Markup) element.innerHTML = content.html
  else element.textContent = String(content ?? '')
}

/** Inserts translated content at one of the four standard positions. */
export function insertContent(element: Element, position: InsertPosition, content: Content): void {
  element.insertAdjacentHTML(position, localizeMarkup(content).html)
}
