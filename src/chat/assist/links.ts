import { asWritten, type Markup, markup } from '../../base/markup'

/** "[[Play|tabbar.game]]": a label, and the help anchor of the control that it points at. */
const LINK = /\[\[([^[\]|]{1,80})\|([a-z\d_.-]{1,60})\]\]/g

/** An answer's text, and for one with links their markup and the text as it came. */
export function renderLinks(source: string): { text: string; html?: Markup; linked?: string } {
  if (!source.includes('[[')) return { text: source }
  // Text, label, anchor, text, label, anchor … text.
  const pieces = source.split(LINK)
  const parts = pieces.map((piece, at) => {
    if (at % 3 === 1) return markup`<a href="#" data-point="${pieces[at + 1]}">${asWritten(piece)}</a>`
    return at % 3 === 0 && piece.split(/\r?\n/).map((line, row) => markup`${row > 0 && markup`<br>`}${asWritten(line)}`)
  })
  return { text: source.replace(LINK, '$1'), html: markup`${parts}`, linked: source }
}
