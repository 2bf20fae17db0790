import { escapeMarkup, Markup } from '../base/markup'
import { type Content, setContent } from './content'
import { isEmoji } from './emoji'
import { trueLabel } from './links'
import { withoutEntities } from './plain'

/** Shows what somebody wrote in a chat, in the letters in which it was written. */
export function setChat(element: Element, text: string, plainNames = false): void {
  setContent(element, chatContent(text), { notranslit: true, plainNames })
}

/** Markup where the text has something to mark up, else the text. */
export function chatContent(text: string): Content {
  const source = fromSiteHtml(text)
  const escaped = escapeMarkup(source)
  let html = chatMarkdown(escaped)
  if (isEmoji(html)) html = `<span class="emoji">${html}</span>`
  html = html.replace(/\r?\n/g, '<br>')
  return html === escaped ? source : Markup.unchecked(html)
}

const SITE_LINK = /<a\s+(?:[^<>]*\s)?href=(["'])(https?:\/\/[^\s"'<>]+)\1[^<>]*>([^<]*)<\/a>/gi

/** The site's own messages come with links in HTML; they become the light markup that people write. */
function fromSiteHtml(text: string): string {
  const linked = text.replace(SITE_LINK, (_, _quote, address, label) => `[${label.trim() || address}](${address})`)
  if (linked === text) return text
  return linked.replace(/<br\s*\/?>|\\n/gi, '\n')
}

const link = (address: string, label = address) =>
  `<a href="${address}" target="_blank" rel="noopener noreferrer">${label}</a>`

/** Punctuation that ends the sentence, and the quotes and brackets around an address, are no part of it. */
const ADDRESS =
  /https?:\/\/(?:&(?:amp|#39);(?![.,;:!?)\]]*(?:\s|$))|(?![.,;:!?)\]]+(?:\s|$|&(?:lt|gt|quot);))[^\s<\0&])+/g

/** Code, links, bold and italic in a text that is already escaped: *so*, **so**, `so`, [so](https://…). */
function chatMarkdown(escaped: string): string {
  if (!/[*_`[]|https?:\/\//.test(escaped)) return escaped
  // Finished pieces are set aside, so that what they hold is marked up no further.
  const finished: string[] = []
  const aside = (html: string) => `\0${finished.push(html) - 1}\0`
  const restored = (html: string): string =>
    html.replace(/\0(\d+)\0/g, (_, piece) => restored(finished[Number(piece)] ?? ''))
  const marked = escaped
    .replaceAll('\0', '')
    .replace(/`([^`\n]+)`/g, (_, code) => aside(`<code>${code}</code>`))
    .replace(/\[([^\]\n]{1,500})\]\((https?:\/\/[^\s)]+)\)/g, (_, label, address) => {
      const read = withoutEntities(restored(label).replace(/<\/?code>/g, ''))
      return aside(link(address, trueLabel(read, withoutEntities(address)) === read ? label : address))
    })
    .replace(ADDRESS, address => aside(link(address)))
    .replace(/\*\*(?!\s)([^*\n]+)(?<!\s)\*\*/g, '<b>$1</b>')
    .replace(/(?<![\p{L}\p{N}_*])\*(?!\s)([^*\n]+)(?<!\s)\*(?![\p{L}\p{N}_*])/gu, '<i>$1</i>')
    .replace(/(?<![\p{L}\p{N}_])__(?!\s)([^_\n]+)(?<!\s)__(?![\p{L}\p{N}_])/gu, '<b>$1</b>')
    .replace(/(?<![\p{L}\p{N}_])_(?!\s)([^_\n]+)(?<!\s)_(?![\p{L}\p{N}_])/gu, '<i>$1</i>')
  return restored(marked)
}
