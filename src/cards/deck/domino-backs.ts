import { clamp } from '../../base/numbers'
import { svgImage } from './suits'

/** The most tiles that one picture shows. */
export const BACKS_MAX = 15

/** A four-pointed star, 91.596 high like the space kept for it. */
const EMBLEM = 'M54.57 0Q61 39 100 45.8 61 52 54.57 91.596 48 52 9 45.8 48 39 54.57 0z'
const EMBLEM_SCALE = 0.16492276117351706
const EMBLEM_TOP = 1 + (48 - 91.596 * EMBLEM_SCALE) / 2 - 3

const drawn = (count: number) => clamp(count, 1, BACKS_MAX)
/** In a strip 50 high, tiles of 24 by 48 begin 14 apart. */
const stripLength = (count: number) => 26 + 14 * (drawn(count) - 1)

/** The length in pixels of a run of face-down tiles of this height. */
export const backsRun = (count: number, height: number): number => (height * stripLength(count)) / 50

/** The scale of the backs at the side seats. */
export const dominoSideScale = (cardHeight: number): number => clamp(44 / cardHeight, 0.5, 1)

const backAt = (x: number) =>
  `<rect x="${x}" y="1" width="24" height="48" rx="3" fill="#2f6f8f" stroke="rgba(0,0,0,0.35)"/>` +
  `<path d="${EMBLEM}" fill="rgba(255,255,255,0.13)" transform="translate(${x + 21} ${EMBLEM_TOP}) scale(${-EMBLEM_SCALE} ${EMBLEM_SCALE})"/>`

/** A run of face-down tiles as a background image. */
export function backsImage(count: number, vertical = false): string {
  const length = stripLength(count)
  const tiles = Array.from({ length: drawn(count) }, (_, index) => backAt(1 + 14 * index)).join('')
  return vertical
    ? svgImage(`0 0 50 ${length}`, `<g transform="matrix(0 1 1 0 0 0)">${tiles}</g>`)
    : svgImage(`0 0 ${length} 50`, tiles)
}
