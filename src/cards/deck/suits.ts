import { svgElement } from '../../runtime/kit/svg'
import type { SuitColors } from './decks'

export const SVG_NS = 'http://www.w3.org/2000/svg'

/** The French suits, each in a box of 100 by 100. */
export const suitPaths = {
  s: 'M50 0C38 21 7 37 7 60c0 23 29 28 39 9-1 15-5 24-13 31h34c-8-7-12-16-13-31 10 19 39 14 39-9C93 37 62 21 50 0z',
  c: 'M35.5 40a23 23 0 1 1 29 0A22.5 22.5 0 1 1 54 69c1 15 5 24 13 31H33c8-7 12-16 13-31a22.5 22.5 0 1 1-10.5-29z',
  d: 'M50 0Q67 28 91 50 67 72 50 100 33 72 9 50 33 28 50 0z',
  h: 'M50 100C38 76 3 57 3 29 3-3 42-7 50 24 58-7 97-3 97 29c0 28-35 47-47 71z',
} as const

/** The four colours of the text cards, by which suits are told apart at a glance. */
export const FOUR_COLORS: SuitColors = { s: 'black', h: '#d40000', c: 'green', d: '#f18507' }

/** Leaves, acorns, bells and hearts, in the same box. */
const GERMAN_SUITS: Readonly<Record<string, string>> = {
  s:
    '<path fill="#1d7a3a" d="M50 0C42 18 8 30 8 58c0 22 24 30 39 17l-4 25h11l-1-25c15 13 39 5 39-17C92 30 58 18 50 0z"/>' +
    '<path fill="#5aab3c" d="M50 0C42 18 8 30 8 58c0 22 24 30 39 17h3z"/>' +
    '<path fill="none" stroke="#114d24" stroke-width="3" stroke-linecap="round" d="M50 16v62M50 68 24 54m26 14 26-14M50 50 32 39m18 11 18-11"/>',
  c:
    '<path fill="#d9a421" d="M50 0c4 7 25 12 25 38v18H25V38C25 12 46 7 50 0z"/><path fill="#a5541b" d="M50 0c4 7 25 12 25 38v18H50z"/>' +
    '<path fill="#4a3318" d="M17 52q33-10 66 0c0 19-12 30-28 32l3 16H44l1-16C29 82 17 71 17 52z"/>' +
    '<path fill="none" stroke="#b99a5c" stroke-width="2.5" stroke-linecap="round" d="m28 58 14 17m0-20 16 20m-1-20 12 14M72 58 58 75m0-20L42 75m1-20L31 69"/>',
  d:
    '<circle cx="50" cy="10" r="7.5" fill="none" stroke="#8a4a08" stroke-width="5"/><circle cx="50" cy="92" r="8" fill="#8a4a08"/>' +
    '<circle cx="50" cy="53" r="38" fill="#f2b01e"/><path fill="#d9730d" d="M12 53a38 38 0 0 0 76 0z"/>' +
    '<rect x="8" y="46" width="84" height="14" rx="7" fill="#1d7a3a"/><path fill="#5c3005" d="M47 76a6 6 0 1 1 6 0v15h-6z"/>' +
    '<path fill="none" stroke="#fff3c9" stroke-width="4" stroke-linecap="round" d="M27 36q6-10 17-12"/>',
  h: `<path fill="#d40000" d="${suitPaths.h}"/><path fill="#a30d14" d="M50 24C58-7 97-3 97 29c0 28-35 47-47 71z"/>`,
}

/** A vector picture as the value of a style property. */
export const svgImage = (viewBox: string, content: string): string =>
  `url("data:image/svg+xml,${`<svg xmlns="${SVG_NS}" viewBox="${viewBox}">${content}</svg>`.replaceAll('"', "'").replaceAll('#', '%23')}")`

/** The rules that give the text cards their pips. A picture in a variable would be built anew at every restyling. */
export function pipRule(): string {
  const rule = (card: string, picture: string) =>
    `.solid_card${card}>.pip{background-image:${svgImage('0 0 100 100', picture)}}`
  const rules = Object.entries(suitPaths).flatMap(([suit, path]) => [
    rule(`[data-suit=${suit}]`, `<path fill="${FOUR_COLORS[suit]}" d="${path}"/>`),
    rule(`[data-suit=${suit}][data-card_deck=simplegerman]`, GERMAN_SUITS[suit] ?? ''),
  ])
  return rules.join('')
}

/** Puts the suits into the page once, for `<use href="#ozu-suit-s">`. */
export function ensureSuitSprite(): Element {
  const present = document.getElementById('ozu-suits')
  if (present) return present
  const hidden = { width: 0, height: 0, style: 'position:absolute;overflow:hidden', 'aria-hidden': 'true' }
  const sprite = svgElement('svg', { id: 'ozu-suits', ...hidden }, document.body)
  for (const [suit, d] of Object.entries(suitPaths)) {
    svgElement('path', { d }, svgElement('symbol', { id: `ozu-suit-${suit}`, viewBox: '0 0 100 100' }, sprite))
  }
  return sprite
}
