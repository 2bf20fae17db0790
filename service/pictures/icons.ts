/*
 * Builds SVG text for pictures asked for by name and for the emblems of clubs without an uploaded
 * picture. A name goes first to the signs of the games, which come back ready made, and then to a
 * table of inner drawings, which get their outer svg tag on the way out. A name found in neither
 * gives undefined, so that the caller can ask elsewhere. An emblem depends on the hex digits of
 * the id alone, so the same id gives the same picture and nothing has to be kept.
 */
import { GAME_SIGNS, type GameSign, gameSign } from '../../src/runtime/game-signs'

/**
 * Named pictures of rooms, clubs and guests, drawn for a square of 64 by 64. They sit on light and dark ground alike.
 */
export function drawIcon(name: string): string | undefined {
  // Takes off the last ending only: "cat.webp" becomes "cat", and "a.b.png" becomes "a.b".
  const key = name.replace(/\.\w+$/, '')
  // The signs come first, so a name that both tables hold gives the sign.
  if (Object.hasOwn(GAME_SIGNS, key)) return gameSign(key as GameSign).html
  const drawing = ICONS[key]
  // A missing drawing passes through as undefined. An entry that shows nothing, such as "pixel",
  // must still be a non-empty text, or the && would hand back an empty string instead of an svg.
  return drawing && `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">${drawing}</svg>`
}

/** A club's emblem fills its square, so that a name can lie over the lower part. */
export function drawEmblem(id: string): string {
  // Takes the hex digit at one place of the id, modulo the length of the list: for "c7a…", place 1
  // gives 7 % 4 = 3, the club, and place 2 gives 10 % 4 = 2, "#7a2e3a". Both places must hold hex
  // digits, since parseInt gives NaN for other characters and no entry is found. Place 0 would be
  // no choice, being "c" for all ids that Pictures sends here.
  const pick = <T>(list: readonly T[], place: number) => list[Number.parseInt(id[place]!, 16) % list.length]!
  const mark = `fill="${PAPER}" d="${pick(Object.values(SUITS), 1)}"`
  // Four faint copies centred at (8, 8), (8, 56), (56, 8) and (56, 56). A suit reaches about 8
  // units from its centre, so each copy just fits its corner.
  const corners = [8, 56].flatMap(x =>
    [8, 56].map(y => `<path ${mark} opacity=".2" transform="translate(${x} ${y})"/>`),
  )
  // The scale applies before the shift, so the large suit stays centred at (32, 24) and ends near
  // y = 38, above the place of the name. In the other order the centre would move to about (51,
  // 38).
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><path fill="${pick([DEEP, '#284b8f', '#7a2e3a', '#5b3f86'], 2)}" d="M0 0h64v64H0z"/>${corners.join('')}<path ${mark} transform="translate(32 24)scale(1.600)"/></svg>`
}

const GREEN = '#17806a'
const DEEP = '#0c5446'
const ORANGE = '#d9772b'
const PAPER = '#fdfaf1'
const DARK = '#2a3438'
const EDGE = `stroke="${DARK}" stroke-opacity=".18"`

/**
 * Each path is drawn around the point (0, 0), which lets drawEmblem place it by a shift alone. The
 * order counts: emblems pick by position, so moving or adding a suit changes the emblems of
 * existing ids.
 */
const SUITS = {
  spade: 'M0-7C3-3 7-1 7 3c0 4-5 5-6 2 0 2 1 3 2 4h-6c1-1 2-2 2-4-1 3-6 2-6-2 0-4 4-6 7-10z',
  heart: 'M0 8C-4 4-7 1-7-3c0-5 5-6 7-2 2-4 7-3 7 2 0 4-3 7-7 11z',
  diamond: 'M0-8L6 0 0 8-6 0z',
  club: 'M0-8a3.600 3.600 0 0 1 3 6c4-2 6 6 1 6-2 0-3-1-3-2 0 3 1 4 2 6h-6c1-2 2-3 2-6 0 1-1 2-3 2-5 0-3-8 1-6a3.600 3.600 0 0 1 3-6z',
}
/**
 * Both eyes lie at the same distance from the middle line x = 32: eyes(34, 7) puts them at x = 25
 * and x = 39.
 */
const eyes = (y: number, apart: number) =>
  `<g fill="${DARK}"><circle cx="${32 - apart}" cy="${y}" r="2.800"/><circle cx="${32 + apart}" cy="${y}" r="2.800"/></g>`

/** An animal's head: its ears behind, then the head, then what makes its face. */
const animal = (ground: string, ears: string, fur: string, face: string) =>
  `<circle cx="32" cy="32" r="31" fill="${ground}"/>${ears}<circle cx="32" cy="36" r="18" fill="${fur}"/>${face}`
const nose = (fill = DARK) => `<path fill="${fill}" d="M28.500 39h7c0 3-2 4-3.500 4s-3.500-1-3.500-4z"/>`

/**
 * Only the ground differs between cats. The whiskers start at x = 12 and x = 52, 2 units outside
 * the head, which spans 14 to 50.
 */
const cat = (ground: string) =>
  animal(
    ground,
    '<path fill="#727b85" d="M14 13l16 9-14 12zM50 13l-16 9 14 12z"/>',
    '#8b949d',
    `${eyes(34, 7)}${nose('#e88f93')}<path stroke="${PAPER}" stroke-width="1.600" stroke-linecap="round" d="M12 39l9 1M12 45l9-1M52 39l-9 1M52 45l-9-1"/>`,
  )

/**
 * The lower edge of the shoulders is an arc with the radius of the disc, 31, so that it follows
 * the rim.
 */
const PERSON = `<circle cx="32" cy="32" r="31" fill="#cfd8d3"/><circle cx="32" cy="25" r="11" fill="#8c9a94"/><path fill="#8c9a94" d="M11 54c2-12 10-17 21-17s19 5 21 17a31 31 0 0 1-42 0z"/>`

/**
 * Inner parts only, without the svg tag, which drawIcon adds. The values are built while the
 * module loads, so this table must stay below the colours and helpers it uses. Within an entry,
 * later shapes cover earlier ones.
 */
const ICONS: Record<string, string> = {
  home: `<path fill="${PAPER}" ${EDGE} d="M13 29h38v22a4 4 0 0 1-4 4H17a4 4 0 0 1-4-4z"/><path fill="${ORANGE}" d="M32 7L6 29c-2 2 0 5 3 5h46c3 0 5-3 3-5z"/><path fill="${GREEN}" d="M26 55V43a6 6 0 0 1 12 0v12z"/>`,
  tophatblue: `<path fill="#3b6ea8" d="M17 10h30l-3 38H20z"/><path fill="${ORANGE}" d="M19 37h26l-1 8H20z"/><rect x="6" y="45" width="52" height="9" rx="4.5" fill="#2d5686"/>`,
  gem: `<path fill="${GREEN}" d="M17 11h30l12 15-27 31L5 26z"/><path fill="none" stroke="#fff" stroke-opacity=".6" stroke-width="2" d="M5 26h54M26 11l-5 15 11 31 11-31-5-15"/>`,
  coins: `<g ${EDGE}><circle cx="40" cy="25" r="18" fill="${ORANGE}"/><circle cx="25" cy="38" r="20" fill="#eab040"/></g><circle cx="25" cy="38" r="12" fill="none" stroke="${ORANGE}" stroke-width="3"/>`,
  person: PERSON,
  /** What stands for people without a picture; the second one where a name lies over it. */
  nophoto: PERSON,
  pixel: '<path d="M0 0"/>',
  kobrl: `<g transform="rotate(45 32 32)"><rect x="13" y="13" width="17" height="17" rx="4" fill="${GREEN}"/><rect x="34" y="13" width="17" height="17" rx="4" fill="${ORANGE}"/><rect x="13" y="34" width="17" height="17" rx="4" fill="${GREEN}"/><rect x="34" y="34" width="17" height="17" rx="4" fill="${GREEN}"/></g>`,
  gaspo: `<rect x="8" y="8" width="48" height="48" rx="14" fill="${GREEN}"/><path fill="none" stroke="${PAPER}" stroke-width="6" stroke-linecap="round" stroke-linejoin="round" d="M22 22h20L22 42h9"/><circle cx="42" cy="42" r="4.500" fill="${ORANGE}"/>`,
  owl: animal(
    '#d9e3f0',
    '<path fill="#7b5b43" d="M14 14l12 8H14zM50 14l-12 8h12z"/>',
    '#8f6b4f',
    `<g fill="${PAPER}"><circle cx="24.500" cy="33" r="8.500"/><circle cx="39.500" cy="33" r="8.500"/></g>${eyes(33, 7.5)}<path fill="${ORANGE}" d="M29 38h6l-3 6z"/>`,
  ),
  fox: animal(
    '#e3ecd9',
    `<path fill="${ORANGE}" d="M13 11l17 11-14 12zM51 11L34 22l14 12z"/>`,
    ORANGE,
    `<path fill="${PAPER}" d="M15 39c8-2 13 2 17 7 4-5 9-9 17-7-2 9-8 15-17 15s-15-6-17-15z"/>${eyes(34, 7)}${nose()}`,
  ),
  bear: animal(
    '#f4e2cc',
    '<g fill="#8a5f3f"><circle cx="18" cy="21" r="7"/><circle cx="46" cy="21" r="7"/></g>',
    '#9c6d49',
    `<ellipse cx="32" cy="43" rx="9" ry="7" fill="#e2c3a0"/>${eyes(33, 7)}${nose()}`,
  ),
  cat: cat('#f3dada'),
  tuvalk: cat(GREEN),
  frog: animal(
    '#f5ead0',
    `<g fill="#5d9b55"><circle cx="21" cy="21" r="8"/><circle cx="43" cy="21" r="8"/></g><g fill="${PAPER}"><circle cx="21" cy="20" r="5"/><circle cx="43" cy="20" r="5"/></g>${eyes(20, 11)}`,
    '#6bab61',
    `<path fill="none" stroke="${DARK}" stroke-width="2" stroke-linecap="round" d="M21 39c6 7 16 7 22 0"/>`,
  ),
  hare: animal(
    '#d6eae4',
    '<g fill="#c9b7a6"><ellipse cx="25" cy="15" rx="5" ry="13"/><ellipse cx="39" cy="15" rx="5" ry="13"/></g><g fill="#eec5c0"><ellipse cx="25" cy="16" rx="2.200" ry="9"/><ellipse cx="39" cy="16" rx="2.200" ry="9"/></g>',
    '#d8c8b8',
    `${eyes(34, 7)}${nose('#dc8f8b')}`,
  ),
  panda: animal(
    '#dfe7c9',
    `<g fill="${DARK}"><circle cx="18" cy="20" r="7"/><circle cx="46" cy="20" r="7"/></g>`,
    PAPER,
    `<g fill="${DARK}"><ellipse cx="24" cy="34" rx="5" ry="6" transform="rotate(20 24 34)"/><ellipse cx="40" cy="34" rx="5" ry="6" transform="rotate(-20 40 34)"/></g><g fill="${PAPER}"><circle cx="25" cy="33" r="1.800"/><circle cx="39" cy="33" r="1.800"/></g>${nose()}`,
  ),
  tiger: animal(
    '#d5e4ef',
    '<g fill="#d98a35"><circle cx="18" cy="21" r="6"/><circle cx="46" cy="21" r="6"/></g>',
    '#e99f45',
    `<path fill="${DARK}" d="M30 18.500h4l-2 8zM15 33l7 2-8 2zM49 33l-7 2 8 2zM24 20l4 6-6-4zM40 20l-4 6 6-4z"/><ellipse cx="32" cy="44" rx="8" ry="6" fill="${PAPER}"/>${eyes(34, 7)}${nose()}`,
  ),
}
