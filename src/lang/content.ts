import { escapeMarkup, Markup } from '../base/markup'
import { phrases } from './active'
import { cleanMarkup, serviceContent } from './clean'
import type { PhraseOptions, SeatNames } from './engine'
import { TRANSLATED_ATTRIBUTES } from './markup-parts'

/** A text stays text, with its `{keys}` translated; markup is `Markup` (base/markup.ts, lang/clean.ts). */
export type Content = string | number | Markup | null | undefined

/** What waits for its phrases: a text node, or the attributes of an element that hold tokens. */
interface Waiting {
  options: PhraseOptions
  attributes?: (Shown & { name: string })[]
  text?: Shown
  cover?: Range | undefined
}

/** What stood there with its tokens, and what was made of it so far. */
interface Shown {
  source: string
  shown: string
}

const WAITING_CLASS = 'untranslated'
/** Covers texts that stand beside others in their element, which cannot carry the class for them. */
let covers: Highlight | undefined

const details = new WeakMap<Node, Waiting>()
/** Held weakly: what left the page for good need not wait. */
const waiting = new Set<WeakRef<Node>>()

/** Shows the translated content in the element, and again when a missing phrase arrives. */
export function setContent(element: Element, content: Content, options: PhraseOptions = {}): void {
  element.classList.remove(WAITING_CLASS)
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
    element.value = phrases.translate(sourceOf(content), 'plain', options)
    return
  }
  // What waits translates itself, and can do so again when the reader's own phrases come.
  const comesAgain = phrases.isStopgap && !holdsWrittenBraces(content)
  put(element, comesAgain ? sourceHtmlOf(content) : htmlOf(content, options))
  if (comesAgain || phrases.missed) wait(element instanceof HTMLTemplateElement ? element.content : element, options)
}

/** Names the element in its readable attributes, the tooltip and the label, and again when better phrases come. */
export function setLabel(element: Element, source: string, ...names: readonly string[]): void {
  const own = names.length > 0 ? names : ['title', 'aria-label']
  const shown = phrases.translate(source, 'plain')
  const isSettled = !source.includes('{') || (!phrases.missed && !phrases.isStopgap)
  for (const name of own) element.setAttribute(name, shown)
  if (isSettled) return
  const others = details.get(element)?.attributes?.filter(({ name }) => !own.includes(name)) ?? []
  join(element, { options: {}, attributes: [...others, ...own.map(name => ({ name, source, shown }))] })
}

/** Inserts translated content at one of the four standard positions. */
export function insertContent(element: Element, position: InsertPosition, content: Content): void {
  element.insertAdjacentHTML(position, htmlOf(content, {}))
  const holder = position === 'beforebegin' || position === 'afterend' ? element.parentElement : element
  if (phrases.missed && holder) wait(holder, {})
}

/**
 * The same for callers outside our modules, who have only texts: markup is recognised and cleaned, and a text that
 * begins with "@" becomes the tooltip.
 */
export function setOutsideContent(element: Element, content: unknown, game?: SeatNames, mode?: 'text' | 'html'): void {
  const text = typeof content === 'string' || typeof content === 'number' ? String(content) : ''
  if (text.startsWith('@')) element.setAttribute('title', phrases.translate(text.slice(1), 'plain', { game }))
  else if (mode === 'text') setContent(element, text, { game })
  else setContent(element, mode === 'html' ? cleanMarkup(text) : serviceContent(text), { game })
}

/**
 * Shows markup that the page around the client brings of its own: it stays as it is written, with its styles, forms and
 * handlers, and only its texts are translated. Never for what the service, an address or a user says.
 */
export function setPageMarkup(element: Element, html: string): void {
  element.innerHTML = html
  wait(element, {}, false)
  retranslate()
}

/**
 * The first phrases are there: also texts that went into the page by other ways than `setContent` get theirs. What
 * people and tables are called stays as somebody wrote it.
 */
export function translatePage(): void {
  wait(document.documentElement, {}, false, node => !node.parentElement?.closest('ozu-person, ozu-tableitem'))
  retranslate()
}

/** Translates again what waits, after new phrases came. */
export function retranslate(nodes: Iterable<WeakRef<Node>> = waiting): void {
  for (const reference of [...nodes]) {
    const node = reference.deref()
    const held = node && details.get(node)
    if (node && held && !translateAgain(node, held)) continue
    waiting.delete(reference)
    if (node) details.delete(node)
  }
}

const sourceOf = (content: Content) => (content instanceof Markup ? content.html : String(content ?? ''))

const sourceHtmlOf = (content: Content) => (content instanceof Markup ? content.html : escapeMarkup(sourceOf(content)))

/** "{Home}" as somebody's name, which in the page looks like a phrase. */
const holdsWrittenBraces = (content: Content) => content instanceof Markup && content.html.includes('&#123;')

function htmlOf(content: Content, options: PhraseOptions): string {
  return phrases.translate(sourceOf(content), content instanceof Markup ? 'markup' : 'text', options)
}

function put(element: Element, html: string): void {
  if (/[<&]/.test(html)) element.innerHTML = html
  else element.textContent = html
}

function wait(
  root: Element | DocumentFragment,
  options: PhraseOptions,
  loading = phrases.missed === 'loading',
  isPhrase: (text: Node) => boolean = () => true,
): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  const joined: WeakRef<Node>[] = []
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (details.has(node)) continue
    if (node instanceof Element) {
      const attributes = attributesWithTokens(node)
      if (attributes.length > 0) joined.push(join(node, { options, attributes }))
    } else if (
      holdsToken(node.nodeValue ?? '') &&
      isPhrase(node) &&
      !/^(?:STYLE|SCRIPT)$/.test(node.parentElement?.tagName ?? '')
    ) {
      const held = { options }
      joined.push(join(node, held))
      if (loading) showLoading(node, held, true)
    }
  }
  if (phrases.isStopgap) retranslate(joined)
}

const attributesWithTokens = (element: Element) =>
  TRANSLATED_ATTRIBUTES.flatMap(name => {
    const source = element.getAttribute(name) ?? ''
    return source.includes('{') ? [{ name, source, shown: source }] : []
  })

function join(node: Node, held: Waiting): WeakRef<Node> {
  const reference = new WeakRef(node)
  details.set(node, held)
  waiting.add(reference)
  return reference
}

const holdsToken = (text: string) => text.includes('{') && !text.includes('{{')

/** A text whose phrases are on their way shows as a grey bar. */
function showLoading(text: Node, held: Waiting, isLoading: boolean): void {
  const leaf = leafOf(text)
  leaf?.classList.toggle(WAITING_CLASS, isLoading)
  if (held.cover) covers?.delete(held.cover)
  held.cover = undefined
  if (leaf || !isLoading || typeof Highlight === 'undefined') return
  if (!covers) CSS.highlights.set(WAITING_CLASS, (covers = new Highlight()))
  held.cover = new Range()
  held.cover.selectNodeContents(text)
  covers.add(held.cover)
}

/** The element that holds nothing but this text. */
const leafOf = (node: Node) => (node.parentElement?.childNodes.length === 1 ? node.parentElement : undefined)

/** Whether nothing is missing any more, and nothing better can come. */
function translateAgain(node: Node, held: Waiting): boolean {
  const { options, attributes } = held
  if (node instanceof Element) {
    let complete = !phrases.isStopgap
    for (const attribute of attributes ?? []) {
      // Whoever wrote something else there meanwhile is right.
      if (node.getAttribute(attribute.name) !== attribute.shown) continue
      attribute.shown = phrases.translate(attribute.source, 'plain', options)
      node.setAttribute(attribute.name, attribute.shown)
      if (phrases.missed) complete = false
    }
    return complete
  }
  const written = node.nodeValue ?? ''
  const source = held.text?.shown === written ? held.text.source : written
  const html = phrases.translate(source, 'text', options)
  const { missed } = phrases
  const leaf = leafOf(node)
  showLoading(node, held, missed === 'loading')
  if (html === escapeMarkup(source)) return !missed && !phrases.isStopgap
  const shown = document.createElement('span')
  shown.innerHTML = html
  if (!shown.firstElementChild) {
    node.nodeValue = shown.textContent
    held.text = { source, shown: node.nodeValue ?? '' }
    return !missed && !phrases.isStopgap
  }
  if (leaf) leaf.replaceChildren(...shown.childNodes)
  else (node as Text).replaceWith(shown)
  if (missed) wait(leaf ?? shown, options)
  return true
}
