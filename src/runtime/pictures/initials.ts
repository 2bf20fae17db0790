import { encodeText, hashOf } from '../../base/text'

const COLORS = [
  '#5B8DEF',
  '#E06B6B',
  '#4CB58E',
  '#D98F3C',
  '#8E6BD0',
  '#3CA9C9',
  '#C75D9E',
  '#7A9A3C',
  '#C9A23C',
  '#4E7A9A',
]

/** The person's initials on a colour that stays the same for the id; undefined for people without a name of their own. */
export function initialsAvatar({ id, getShowName }: { id: string; getShowName: string }): string | undefined {
  const name = getShowName.trim()
  if (!name || name.startsWith('@') || name.startsWith('{')) return undefined
  const letters = name.split(/\s+/, 2).map(word => [...word][0]?.toUpperCase() ?? '')
  const text = letters.join('').replace(/[<&]/g, letter => `&#${letter.charCodeAt(0)};`)
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64" viewBox="0 0 64 64">' +
    `<rect width="64" height="64" fill="${colorOf(id)}"/>` +
    // A shade deep enough for white letters on every colour.
    '<rect width="64" height="64" opacity=".3"/>' +
    '<text x="32" y="32" dy=".36em" fill="#fff" text-anchor="middle" font-weight="600" ' +
    'font-family="system-ui, -apple-system, Helvetica, Arial, sans-serif" ' +
    `font-size="${letters.length > 1 ? 26 : 30}">${text}</text></svg>`
  return `data:image/svg+xml;utf8,${encodeText(svg)}`
}

function colorOf(id: string): string {
  return COLORS[hashOf(id) % COLORS.length]!
}
