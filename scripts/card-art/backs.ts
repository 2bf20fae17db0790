import { SVG_NS } from '../../src/cards/deck/suits'
import { sprite } from './faces'

const WIDTH = 62
const HEIGHT = 82
const STEP = 15
/** Far enough apart that no run looks into the view of another. */
const APART = 2000

const BACK =
  '<pattern id="net" width="5" height="5" patternUnits="userSpaceOnUse" patternTransform="translate(31 41) rotate(45)">' +
  '<path fill="#284b8f" d="M0 0h5v5H0z"/><path fill="none" stroke="#fff" stroke-opacity=".2" stroke-width=".9" d="M0 0h5v5H0z"/></pattern>' +
  '<g id="back"><rect x=".4" y=".4" width="61.2" height="81.2" rx="5.2" fill="#fdfcf7" stroke="#141814" stroke-opacity=".35" stroke-width=".8"/>' +
  '<rect x="3.2" y="3.2" width="55.6" height="75.6" rx="3" fill="url(#net)"/>' +
  '<rect x="6" y="6" width="50" height="70" rx="1.6" fill="none" stroke="#fdfcf7" stroke-opacity=".55" stroke-width=".6"/>' +
  '<circle cx="31" cy="41" r="12" fill="#1f3c75" stroke="#e9c877" stroke-width=".8"/>' +
  '<path fill="#e9c877" d="M31 31.5q1.5 8 8 9.5-6.5 1.5-8 9.5-1.5-8-8-9.5 6.5-1.5 8-9.5z"/></g>'

/** Runs of one to ten face-down cards, each under its number: "h.svg#7". */
export function cardBacks(isVertical: boolean): string {
  const runs = Array.from({ length: 10 }, (_, last) => {
    const [x, y] = isVertical ? [0, STEP] : [STEP, 0]
    const origin = last * APART
    const cards = Array.from(
      { length: last + 1 },
      (_, at) => `<use href="#back" x="${origin + at * x}" y="${origin + at * y}"/>`,
    )
    return `<view id="${last + 1}" viewBox="${origin} ${origin} ${WIDTH + last * x} ${HEIGHT + last * y}"/>${cards.join('')}`
  })
  return `<svg xmlns="${SVG_NS}"><defs>${BACK}</defs>${runs.join('')}</svg>`
}

/** The cells of a three by three grid that carry a pip, for the halves 0 to 9. */
const DOMINO_PIPS = ['', '4', '26', '246', '0268', '02468', '023568', '0234568', '01235678', '012345678']

/** The halves of the classic tiles: "classic.svg#dom5". */
export function dominoHalves(): string {
  const pip = (cell: string) => {
    const [x, y] = [24 + 26 * (Number(cell) % 3), 24 + 26 * Math.floor(Number(cell) / 3)]
    return `<circle cx="${x}" cy="${y + 1.2}" r="10" fill="#fff"/><circle cx="${x}" cy="${y}" r="9.8" fill="#23201b"/>`
  }
  return sprite(
    '0 0 100 100',
    DOMINO_PIPS.map((cells, value) => [`dom${value}`, [...cells].map(pip).join('')]),
  )
}
