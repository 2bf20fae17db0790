import { readFileSync } from 'node:fs'
import { SVG_NS, suitPaths } from '../../src/cards/deck/suits'

export const picture = (viewBox: string, content: string) =>
  `<svg xmlns="${SVG_NS}" viewBox="${viewBox}">${content}</svg>`
/** A picture of several, of which the address names one after its "#". */
export const sprite = (viewBox: string, parts: readonly (readonly [id: string, content: string])[]) =>
  picture(
    viewBox,
    `<style>svg>g:not(:target){display:none}</style>${parts.map(([id, content]) => `<g id="${id}">${content}</g>`).join('')}`,
  )

/** The ranks as strokes in a box of 60 by 100: a picture cannot use the page's font. */
const GLYPHS: Readonly<Record<string, string>> = {
  a: 'M3 100 30 0 57 100M13 70h34',
  k: 'M9 0v100M53 0 9 60M26 41 56 100',
  q: 'M30 0C12 0 5 14 5 32v36c0 18 7 32 25 32s25-14 25-32V32C55 14 48 0 30 0zM33 75l26 31',
  j: 'M48 0v72c0 18-7 28-21 28S7 92 6 77',
  t: 'M-8 12 4 0v100M47 0C33 0 29 14 29 30v40c0 16 4 30 18 30s18-14 18-30V30C65 14 61 0 47 0z',
  9: 'M54 32c0 17-9 29-24 29S6 49 6 31 15 0 30 0s24 12 24 32v30c0 24-8 38-26 38-10 0-16-4-20-12',
  8: 'M30 46C17 46 9 37 9 23S17 0 30 0s21 9 21 23-8 23-21 23C15 46 6 57 6 73s9 27 24 27 24-11 24-27-9-27-24-27',
  7: 'M6 0h48C38 28 26 60 24 100',
  6: 'M6 68c0-17 9-29 24-29s24 12 24 30-9 31-24 31S6 88 6 68V38C6 14 14 0 32 0c10 0 16 4 20 12',
  5: 'M50 0H13L9 46c6-6 13-9 21-9 15 0 24 12 24 31s-10 32-26 32c-10 0-17-4-22-13',
  4: 'M44 100V0L3 71h55',
  3: 'M8 12C13 4 20 0 29 0c13 0 21 9 21 22S41 45 26 45c18 0 28 10 28 27S44 100 29 100C19 100 11 96 6 87',
  2: 'M7 20C9 7 17 0 30 0c14 0 22 10 22 25 0 24-24 44-45 75h48',
}

/** Where the pips of a number stand: the heights (0 to 1) of those in the two outer columns, and in the middle one. */
const PIP_ROWS: Readonly<Record<string, readonly [outer: number[], middle: number[]]>> = {
  2: [[], [0, 1]],
  3: [[], [0, 0.5, 1]],
  4: [[0, 1], []],
  5: [[0, 1], [0.5]],
  6: [[0, 0.5, 1], []],
  7: [[0, 0.5, 1], [0.25]],
  8: [
    [0, 0.5, 1],
    [0.25, 0.75],
  ],
  9: [[0, 1 / 3, 2 / 3, 1], [0.5]],
  t: [
    [0, 1 / 3, 2 / 3, 1],
    [1 / 6, 5 / 6],
  ],
}

const round = (value: number) => Number(value.toFixed(3))
const inkOf = (code: string) => ('hd'.includes(code.charAt(0)) ? '#c3202f' : '#1d2126')
const isCourt = (code: string) => 'kqj'.includes(code.charAt(1))
const turned = (content: string, x: number, y: number) => `<g transform="rotate(180 ${x} ${y})">${content}</g>`

/** A suit sign around a point. */
function pip(code: string, x: number, y: number, size: number, isUpsideDown = false): string {
  const scale = round((isUpsideDown ? -size : size) / 100)
  const path = suitPaths[code.charAt(0) as keyof typeof suitPaths]
  return `<path transform="translate(${round(x)} ${round(y)}) scale(${scale}) translate(-50 -50)" fill="${inkOf(code)}" d="${path}"/>`
}

/** The rank, `height` high around the line `x`, with its suit under it. */
function index(code: string, x: number, top: number, height: number, pipSize: number): string {
  const stroke = `fill="none" stroke="${inkOf(code)}" stroke-width="17" stroke-linecap="round" stroke-linejoin="round"`
  const place = `translate(${x} ${top}) scale(${height / 100}) translate(-30 0)`
  return `<path transform="${place}" ${stroke} d="${GLYPHS[code.charAt(1)]}"/>${pip(code, x, top + height * 1.26 + pipSize / 2, pipSize)}`
}

/** The upper half of a court figure, in a box of 1300 by 2000. */
const figure = (code: string) =>
  readFileSync(`scripts/card-art/courts/${code}.svg`, 'utf8').replace(/<\/?svg[^>]*>|\n/g, '')

/** A drawing inside an outline. */
const framed = (code: string, outline: string, content: string) =>
  `<clipPath id="frame-${code}"><path d="${outline}"/></clipPath><path fill="#fdf6e3" d="${outline}"/>` +
  `<g clip-path="url(#frame-${code})">${content}</g><path fill="none" stroke="#2b4a8b" stroke-width="1.5" d="${outline}"/>`

/** The figure with both its heads, in a frame around a point. The frame gives way to the indices in two corners. */
function court(code: string, x: number, y: number, width: number, height: number, notch: [number, number]): string {
  const [left, top] = [x - width / 2, y - height / 2]
  const [across, down] = notch
  const [restX, restY] = [width - across, height - down]
  const outline = `M${left + across} ${top}h${restX}v${restY}h${-across}v${down}h${-restX}v${-restY}h${across}z`
  const place = `translate(${left} ${top}) scale(${round(width / 1300)} ${round(height / 2000)})`
  const half = `<g id="half-${code}" transform="${place}">${figure(code)}</g>`
  return framed(code, outline, half + turned(`<use href="#half-${code}"/>`, x, y))
}

/** The pips of a number or an ace; `width` and `height` are between the middles of the outermost. */
function pips(code: string, x: number, y: number, width: number, height: number, size: number): string {
  const rows = PIP_ROWS[code.charAt(1)]
  if (!rows) return pip(code, x, y, size * 2.2)
  const column = (at: number, heights: number[]) =>
    heights.map(share => pip(code, at, y + (share - 0.5) * height, size, share > 0.5)).join('')
  return column(x - width / 2, rows[0]) + column(x, rows[1]) + column(x + width / 2, rows[0])
}

/** The classic card, 200 by 300; its index fits the quarter that a tight hand leaves free. */
export function atlasFace(code: string): string {
  const corner = index(code, 26, 15, 44, 34)
  const middle = isCourt(code) ? court(code, 100, 150, 164, 264, [33, 94]) : pips(code, 100, 150, 60, 186, 38)
  return middle + corner + turned(corner, 100, 150)
}

/** White, with large indices in two corners around a small classic middle. */
export function whiteFace(code: string): string {
  const corner = index(code, 38, 18, 60, 44)
  const middle = isCourt(code) ? court(code, 105, 142.5, 170, 253, [53, 126.5]) : pips(code, 105, 142.5, 38, 150, 27)
  return picture(
    '0 0 210 285',
    `<path fill="#fff" d="M0 0h210v285H0z"/>${middle}${corner}${turned(corner, 105, 142.5)}`,
  )
}

/** Red and black with the largest index, one pip, and a court's head in place of it. */
export function simpleFace(code: string): string {
  const portrait = () => `<svg x="92" y="150" width="110" height="126" viewBox="250 -40 850 974">${figure(code)}</svg>`
  const head = () => framed(code, 'M92 262v-57a55 55 0 0 1 110 0v57q0 14-14 14h-82q-14 0-14-14z', portrait())
  const corner = isCourt(code) ? head() : pip(code, 148, 218, 100)
  return picture('0 0 210 285', corner + index(code, 52, 22, 82, 62))
}
