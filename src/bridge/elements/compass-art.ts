/*
 * Holds the vector art of the compass: shared shapes and gradients, the drawing that refers to
 * them, and the colours to paint it with. The drawing points to its shapes by id, so ensureSprite
 * has to put the definitions into the same document or shadow root first. The drawing contains the
 * three looks at once, under class names equal to the keys of PAINTS; whoever inserts it must hide
 * two of them, turn the dials, and fill in colours, letters and the number.
 */
import { markup } from '../../base/markup'

/**
 * Written into the sprite and looked up by ensureSprite, so that a root gets the definitions once.
 */
const SPRITE_ID = 'ozuCompassSprite'

/**
 * Builds a gradient from its inner, middle and rim colours. Its centre and radius are in drawing
 * units, not relative to the painted shape, so neighbouring edges of the square shade into one
 * another.
 */
const round = (id: string, [inner, middle, rim]: readonly string[]) =>
  markup`<radialGradient id="${id}" gradientUnits="userSpaceOnUse" cx="627" cy="600" r="700"><stop stop-color="${inner}"/><stop offset=".65" stop-color="${middle}"/><stop offset="1" stop-color="${rim}"/></radialGradient>`

/** A ray takes its fill and outline from its use, and its accent from the use's `color`. */
const SPRITE = markup`<svg id="${SPRITE_ID}" width="0" height="0" style="position:absolute" aria-hidden="true"><defs>
${round('ozuCmpG', ['#008800', '#008000', '#007900'])}${round('ozuCmpR', ['#E34352', '#DC3545', '#D12F3F'])}
<radialGradient id="ozuCmpI" cx=".42" cy=".38" r=".7"><stop stop-color="#FFFCF6"/><stop offset="1" stop-color="#FBF5EC"/></radialGradient>
<linearGradient id="ozuCmpY"><stop stop-color="#FFB515"/><stop offset=".5" stop-color="#FFC92C"/><stop offset="1" stop-color="#FFB20D"/></linearGradient>
<g id="ozuCmpRay" stroke-linejoin="round" stroke-linecap="round"><path d="M627 627 470 457Q462 447 466 435L612 74Q627 46 642 74L788 435Q792 447 784 457Z" stroke-width="16"/><path d="M604 170 512 410" stroke="currentColor" stroke-width="14"/><path d="M627 110V460" stroke="currentColor" stroke-width="5"/></g>
<path id="ozuCmpDealer" d="M627 1194 545 985 627 959 709 985Z" fill="#F7B500" stroke="#A66A00" stroke-width="12" stroke-linejoin="round"/>
<g id="ozuCmpSRay" stroke-linejoin="round"><path d="M512 512 362 362 512 16 662 362Z" stroke-width="12"/><path d="M512 40V512" stroke-width="6"/></g>
<path id="ozuCmpSDealer" d="M512 1012 432 850 512 770 592 850Z" fill="#F7B500" stroke="#A66A00" stroke-width="10" stroke-linejoin="round"/>
</defs></svg>`

/** Gives a document or a shadow root the definitions that every compass in it refers to. */
export function ensureSprite(root?: Document | ShadowRoot | null): void {
  // Safe to call repeatedly: a root that has the sprite, or no root at all, is left alone.
  if (!root || root.getElementById(SPRITE_ID)) return
  const template = document.createElement('template')
  template.innerHTML = SPRITE.html
  // A reference by id does not reach across a shadow boundary, so a shadow root gets a copy of its
  // own, while a document keeps its copy in the body.
  const home = root instanceof Document ? root.body : root
  home.prepend(template.content)
}

/** The edges of the lettered square, clockwise from the top: the middle of each, and where the dealer's dot stands. */
export const SLOTS = [
  { path: 'M40 40H1214L917 337H337Z', middle: [627, 188], dot: [817, 188] },
  { path: 'M1214 40V1214L917 917V337Z', middle: [1066, 627], dot: [1066, 817] },
  { path: 'M1214 1214H40L337 917H917Z', middle: [627, 1066], dot: [817, 1066] },
  { path: 'M40 1214V40L337 337V917Z', middle: [188, 627], dot: [188, 817] },
] as const

/**
 * One upward ray, used four times in quarter turns clockwise. The position in the list is the seat
 * number by which the rays are painted later, so the order matters. The centre must fit the shape:
 * 627 for the rose and 512 for the simple look, whose group is then scaled by 1.2246, bringing 512
 * to 627 as well.
 */
const rays = (shape: string, centre: number) =>
  [0, 1, 2, 3].map(
    seat => markup`<use class="ray" href="#${shape}" transform="rotate(${seat * 90} ${centre} ${centre})"/>`,
  )

/** All three looks in one drawing; a compass shows the layers of one. */
export const DRAWING = markup`<svg viewBox="0 0 1254 1254" width="100%" height="100%" style="display:block" font-weight="700" text-anchor="middle" aria-hidden="true">
<circle class="disc" cx="627" cy="627" r="600" stroke="#ccc" stroke-width="13"/>
<g class="rose" style="filter:drop-shadow(0 6px 10px #0004)"><g class="dial">${rays('ozuCmpRay', 627)}<use class="dealer" href="#ozuCmpDealer"/></g></g>
<g class="simple" transform="scale(1.2246)"><g class="dial">${rays('ozuCmpSRay', 512)}<use class="dealer" href="#ozuCmpSDealer"/></g></g>
<circle class="simple" cx="627" cy="627" r="157" fill="#fff"/>
<g class="rose"><circle cx="627" cy="627" r="171" fill="#F9D997"/><circle cx="627" cy="627" r="163" fill="url(#ozuCmpI)"/></g>
<g class="letters">${SLOTS.map(
  ({ path, middle: [x, y] }) =>
    markup`<path class="slot" d="${path}"/><text x="${x}" y="${y}" dy=".35em" font-size="210" fill="#fff"></text>`,
)}<path d="M337 337H917V917H337Z" fill="#FFFCF6"/><circle class="dealer" r="58" fill="url(#ozuCmpY)"/></g>
<text class="number" x="627" y="627" dy=".35em" fill="#1a1006"></text></svg>`

/** Colours of a side that is not vulnerable, and of one that is. */
export const PAINTS = {
  rose: [
    { fill: 'url(#ozuCmpG)', stroke: '#689C53', color: '#94C780' },
    { fill: 'url(#ozuCmpR)', stroke: '#C43D3D', color: '#EFA4AB' },
  ],
  simple: [
    { fill: '#3FAA76', stroke: '#B8E2C4' },
    { fill: '#DC3545', stroke: '#EFA4AB' },
  ],
  letters: [{ fill: 'url(#ozuCmpG)' }, { fill: 'url(#ozuCmpR)' }],
} as const
