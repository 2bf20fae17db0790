/*
 * Draws a compass that tells the vulnerability, the dealer and the deal number, seen from one
 * seat. The drawing is inserted once, on first connection; after that, draw only shows or hides
 * layers, turns them and repaints them from the data attributes. A click either switches the look
 * for the whole page through the side mode or steps the element's own value. Both ways end in
 * draw: the first through the window's "sidemode" event, the second through the changed attribute.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { seatLetter } from '../../cards/deal/cards'
import { setAttributes } from '../../runtime/kit/elements'
import { sideMode, toggleSideMode } from '../../runtime/settings'
import { fire } from './common'
import { DRAWING, ensureSprite, PAINTS, SLOTS } from './compass-art'
import { SOUTH, seatIndex, VULNERABILITIES } from './seats'

export { ensureSprite }

declare global {
  interface HTMLElementTagNameMap {
    'ozu-compass': Compass
  }
}

type Look = keyof typeof PAINTS

/**
 * The points the dials turn about; they must equal the centres that the rays are rotated around in
 * the drawing.
 */
const CENTRES = { rose: 627, simple: 512 }

function currentLook(): Look {
  if (sideMode() === 'letters') return 'letters'
  return env.L_LEGACY || env.VIZIDOVOVADI ? 'rose' : 'simple'
}

/**
 * Who is vulnerable and who dealt: `<ozu-compass data-value="ns" data-dealer="e" data-pov="s" data-dealno="2">`. A click
 * switches between letters and arrows; with `data-editable="1"` it steps through `data-variants` and fires "input".
 */
export class Compass extends HTMLElement {
  static readonly observedAttributes = [
    'value',
    'variants',
    'dealer',
    'pov',
    'label',
    'dealno',
    'nobg',
    'editable',
  ].map(name => `data-${name}`)
  private viewer = SOUTH
  /**
   * Kept in a field because removeEventListener needs the very function that was added.
   */
  private readonly redraw = () => this.draw()

  constructor() {
    super()
    ensureSprite(document)
    this.addEventListener('click', () => this.onClick())
  }

  connectedCallback(): void {
    const root = this.getRootNode()
    if (root instanceof ShadowRoot) ensureSprite(root)
    // An element that is moved in the page connects again and keeps the drawing it has.
    if (!this.querySelector('svg')) this.build()
    window.addEventListener('sidemode', this.redraw)
    this.draw()
  }

  disconnectedCallback(): void {
    window.removeEventListener('sidemode', this.redraw)
  }

  attributeChangedCallback(name: string, former: string | null, value: string | null): void {
    if (value === former) return
    // Noted even before the element is connected, so that the first draw already has the right
    // viewer.
    if (name === 'data-pov') this.viewer = readViewer(value)
    if (this.isConnected) this.draw()
  }

  private get variants(): readonly string[] {
    return this.dataset.variants?.split(' ') ?? VULNERABILITIES
  }

  private get isEditable(): boolean {
    return this.dataset.editable === '1'
  }

  /** It needs no style sheet: it also stands in shadow roots and in pictures made of the page. */
  private build(): void {
    this.innerHTML = DRAWING.html
    // A size or fill that the owner has set inline stays.
    this.style.fill ||= 'white'
    this.style.width ||= '48px'
    this.style.height ||= '48px'
    const drawing = this.querySelector('svg')
    if (drawing) drawing.style.cssText += ';width:inherit;height:inherit'
  }

  private onClick(): void {
    const { variants } = this
    // An event's table gives the click a meaning of its own.
    if (this.closest('[data-owncompass]')) return
    if (!this.isEditable) toggleSideMode()
    else if (variants.length > 1) {
      // An unknown value has index -1 and so steps to the first variant; the last one wraps round
      // to it. Writing the attribute redraws at once, so listeners to "input" find the new state
      // drawn.
      this.dataset.value = variants[(variants.indexOf(this.dataset.value ?? '') + 1) % variants.length]
      fire(this, 'input')
    }
  }

  private draw(): void {
    const { variants, dataset } = this
    // Writing the value here runs draw once more from within; the value is then among the
    // variants, so it goes no deeper.
    if (!variants.includes(dataset.value ?? '')) dataset.value = variants[0]
    this.style.cursor = !this.isEditable || variants.length > 1 ? 'pointer' : ''
    const look = currentLook()
    for (const name of Object.keys(PAINTS)) this.showLayers(`svg > .${name}`, name === look)
    this.showLayers('.disc', look !== 'letters' && !dataset.nobg)
    // With -1 no seat matches and the dealer's marks are hidden.
    const dealer = /^[nesw]$/i.test(dataset.dealer ?? '') ? seatIndex(dataset.dealer) : -1
    this.showLayers('.dealer', dealer >= 0)
    if (look === 'letters') this.drawSquare(dealer)
    else this.drawDial(look, dealer)
    const label = dataset.label || (Number(dataset.dealno) > 0 ? String(dataset.dealno) : '')
    for (const text of this.querySelectorAll('.number')) {
      text.textContent = label
      text.setAttribute('font-size', label.length > 2 ? '155' : '212')
    }
  }

  private drawDial(look: 'rose' | 'simple', dealer: number): void {
    const turn = (part: string, quarters: number) =>
      this.querySelector(`.${look} .${part}`)?.setAttribute(
        'transform',
        `rotate(${(quarters & 3) * 90} ${CENTRES[look]} ${CENTRES[look]})`,
      )
    // The viewer's ray is brought to the bottom. With seats counted 0 to 3 from north, a viewer in
    // the east gives 2 - 1, one quarter clockwise.
    turn('dial', SOUTH - this.viewer)
    // The dealer's mark is drawn at the south and lies inside the dial, so it is turned relative
    // to south and not to the viewer. North gives 0 - 2, which the mask makes 2 quarters.
    turn('dealer', dealer - SOUTH)
    for (const [seat, ray] of this.querySelectorAll(`.${look} .ray`).entries()) this.paint(ray, look, seat)
  }

  private drawSquare(dealer: number): void {
    const edges = this.querySelectorAll('.slot')
    const dot = this.querySelector('.letters .dealer')
    for (const [
      index,
      {
        dot: [cx, cy],
      },
    ] of SLOTS.entries()) {
      // Slots run clockwise from the top, so the third is the viewer's: for east, (2 + 1 - 2) & 3
      // is 1, east again.
      const seat = (index + this.viewer - SOUTH) & 3
      const edge = edges[index]
      if (edge) this.paint(edge, 'letters', seat)
      // In the drawing the text of an edge directly follows its path.
      edge?.nextElementSibling?.replaceChildren(seatLetter(seat))
      if (dot && seat === dealer) setAttributes(dot, { cx, cy })
    }
  }

  private paint(shape: Element, look: Look, seat: number): void {
    const value = this.dataset.value ?? ''
    // Odd seats are east and west. A value that is not "all" and names neither side leaves
    // everybody not vulnerable.
    const isVulnerable = value === 'all' || value.includes(seat % 2 ? 'ew' : 'ns')
    setAttributes(shape, PAINTS[look][isVulnerable ? 1 : 0])
  }

  private showLayers(selector: string, on: boolean): void {
    for (const layer of this.querySelectorAll<SVGElement>(selector)) layer.style.display = on ? '' : 'none'
  }
}

/**
 * Takes a seat's letter or number. Anything else is logged, reported if a reporter is present, and
 * read as south.
 */
function readViewer(pov: string | null): number {
  if (!pov) return SOUTH
  if (/^[nesw0-3]$/i.test(pov)) return seatIndex(pov)
  log(`compass: unusable data-pov '${pov}'`)
  slot('bugReport')?.(`compass data-pov: unusable value '${pov}'`)
  return SOUTH
}

customElements.define('ozu-compass', Compass)
