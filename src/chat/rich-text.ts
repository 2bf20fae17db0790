/*
 * Turns chat text, written as HTML or in a small Markdown, into sanitized Markup. richText brings
 * both forms to HTML and passes it to safeRich, whose one purifier is built at the first call and
 * then reused.
 */
import createPurifier, { type DOMPurify } from 'dompurify'
import { Markup } from '../base/markup'
import { guardLabels } from '../lang/links'

let purifier: DOMPurify | undefined

function makePurifier(): DOMPurify {
  const made = createPurifier(window)
  made.setConfig({
    ALLOWED_TAGS: ['a', 'b', 'strong', 'i', 'em', 'br'],
    ALLOWED_ATTR: ['href'],
    ALLOWED_URI_REGEXP: /^https?:\/\//i,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })
  // Runs after the attributes are filtered, so target and rel stay although ALLOWED_ATTR does not
  // list them.
  made.addHook('afterSanitizeAttributes', element => {
    if (element.localName !== 'a') return element.removeAttribute('href')
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer')
  })
  guardLabels(made)
  return made
}

/** All the markup that a chat shows, whoever sent it: web links, bold, italics and line breaks. */
export function safeRich(html: string): Markup {
  purifier ??= makePurifier()
  return Markup.unchecked(purifier.sanitize(html))
}

const LINK = /\[([^\]]+)\]\((https?:\/\/[^\s)]+)\)/gi
const BOLD = /\*\*([^*\n]+)\*\*/g
/**
 * A mark that touches a word character on its outer side is left alone: snake_case_name stays,
 * _so_ turns italic.
 */
const ITALIC = /(?<![\w*])([*_])([^*_\n]+)\1(?![\w*])/g
const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** How a text of the system is written, when it does not say so. */
export function modeOf(text: string): 'html' | 'markdown' | undefined {
  if (/<\/?(?:a|b|br|i)(?:\s[^<>]*)?\/?>/i.test(text)) return 'html'
  // search ignores lastIndex, which test would carry from call to call on these global patterns.
  return [LINK, BOLD, ITALIC].some(mark => text.search(mark) >= 0) ? 'markdown' : undefined
}

export function richText(text: string, mode: string): Markup {
  const source = text.replace(/\\{1,2}n/g, '\n').replace(/\\(["'])/g, '$1')
  const html = mode === 'markdown' ? fromMarkdown(source) : source
  return safeRich(html.replace(/(?:<br>)?\n/g, '<br>'))
}

/**
 * Escaping comes first, or it would also hit the tags that later steps insert. Links precede bold
 * and italics, so hidden writes _ and * in an address as character references, which those
 * patterns pass over.
 */
function fromMarkdown(text: string): string {
  // Marks in an address are no marks.
  const hidden = (address: string) =>
    address.replaceAll('"', '%22').replace(/[*_]/g, mark => `&#${mark.charCodeAt(0)};`)
  return text
    .replace(/[&<>]/g, character => ESCAPES[character] ?? '')
    .replace(LINK, (_, label, address) => `<a href="${hidden(address)}">${label}</a>`)
    .replace(BOLD, '<b>$1</b>')
    .replace(ITALIC, '<i>$2</i>')
}
