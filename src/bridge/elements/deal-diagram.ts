/*
 * Lays out the hands of a deal around a table, with a compass for four players, names, and corners
 * that the owner fills. Attributes and properties are the source, and draw rebuilds the whole grid
 * from them; what must outlast a redraw is therefore kept in fields. Attribute changes are
 * gathered into one draw in a microtask, names draw at once, and a corner or the busy state is
 * patched into the grid that stands.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { clamp } from '../../base/numbers'
import { seatLetter } from '../../cards/deal/cards'
import { type Content, setContent } from '../../lang/phrases'
import { cssInject, dress } from '../../runtime/styles'
import { takeOverProperties } from './common'
import './compass'
import './hand-diagram'
import { SOUTH, seatIndex } from './seats'

declare global {
  interface HTMLElementTagNameMap {
    'ozu-dealdiagram': DealDiagram
  }
}

/** Clockwise from the viewer, by the number of players. */
const PLACES: Record<number, readonly string[]> = {
  2: ['bottom', 'top'],
  3: ['bottom', 'left', 'right'],
  4: ['bottom', 'left', 'top', 'right'],
}

type Cell = 'corner' | 'topright' | 'bottomright'

/**
 * The hands of a deal in a cross, the viewer's at the bottom; hands beyond `data-players` lie in the middle. The owner
 * may fill three corners. With `data-fit` the text takes the size at which the deal fills the element.
 */
export class DealDiagram extends HTMLElement {
  static readonly observedAttributes = ['value', 'players', 'dealer', 'vul', 'pov', 'order', 'fit', 'dealno'].map(
    name => `data-${name}`,
  )
  private readonly cells: Record<Cell, Content> = { corner: '', topright: '', bottomright: '' }
  private playerNames: readonly string[] | undefined
  private isBusy = false
  private isStale = false

  constructor() {
    super()
    // Has to follow the field initialisers, since the setters called here write to those fields.
    takeOverProperties<DealDiagram>(this, ['corner', 'topright', 'bottomright', 'names', 'busy'])
  }

  get corner(): Content {
    return this.cells.corner
  }
  set corner(content: Content) {
    this.fill('corner', content)
  }

  get topright(): Content {
    return this.cells.topright
  }
  set topright(content: Content) {
    this.fill('topright', content)
  }

  get bottomright(): Content {
    return this.cells.bottomright
  }
  set bottomright(content: Content) {
    this.fill('bottomright', content)
  }

  /** By seat. An empty list keeps room for names that are still to come. */
  get names(): readonly string[] | undefined {
    return this.playerNames
  }
  set names(names: readonly string[] | undefined) {
    // Anything but a list counts as no names at all.
    this.playerNames = Array.isArray(names) ? names : undefined
    this.draw()
  }

  get busy(): boolean {
    return this.isBusy
  }
  set busy(on: boolean) {
    this.isBusy = on
    // Patched in place to spare a redraw; draw sets the same class from the field.
    this.querySelector('.dd_middle')?.classList.toggle('spinner', on)
  }

  connectedCallback(): void {
    dress(this, 'deal')
    void cssInject('spinner')
    this.draw()
  }

  /** A deal comes in half a dozen attributes, and is drawn once. */
  attributeChangedCallback(): void {
    if (this.isStale) return
    this.isStale = true
    // A direct draw in the meantime clears the flag, and the queued one is then dropped.
    queueMicrotask(() => this.isStale && this.draw())
  }

  private fill(cell: Cell, content: Content): void {
    // Stored first, so that the next draw can put it back. The cell itself is missing before the
    // first draw, and for bottomright with three players.
    this.cells[cell] = content ?? ''
    const element = this.querySelector(`.dd_${cell} > div`)
    if (element) setContent(element, content)
  }

  private draw(): void {
    this.isStale = false
    if (!this.isConnected) return
    const hands = this.dataset.value?.match(/\S+/g) ?? []
    // Without a usable data-players the number of hands decides, and without hands it is 4. Five
    // hands thus give four players and one hand in the middle.
    const players = clamp(Math.trunc(Number(this.dataset.players)) || hands.length || 4, 2, 4)
    const viewer = seatIndex(this.dataset.pov)
    // Without a viewer, south sits at the bottom of a table of four, and otherwise the first seat.
    // A viewer's number beyond the players wraps round.
    const bottom = viewer >= 0 ? viewer % players : players === 4 ? SOUTH : 0
    const seated = (PLACES[players] ?? []).map((place, step) => {
      // With four players and seat 2 at the bottom, the places from bottom to right get seats 2,
      // 3, 0 and 1.
      const seat = (bottom + step) % players
      return markup`<div class="dd_${place}">${this.hand(seat, hands[seat])}</div>`
    })
    // The hands left over are numbered on from the last player, so they take no player's name
    // unless the list goes on that far.
    const widow = hands.slice(players).map((hand, index) => this.hand(players + index, hand))
    const cells = (['corner', 'topright', 'bottomright'] as const)
      .filter(cell => players !== 3 || cell !== 'bottomright')
      .map(cell => markup`<div class="dd_${cell}"><div>${this.cells[cell]}</div></div>`)
    // No list leaves the attribute out, while a list without any filled name is marked as awaited.
    const names = this.names && (this.names.some(Boolean) ? 'given' : 'awaited')
    setContent(
      this,
      markup`<div class="dd_grid" data-players="${players}"${names && markup` data-names="${names}"`}>${
        players === 4 && this.compass(viewer < 0 ? -1 : bottom)
      }${seated}<div class="dd_middle${this.isBusy && ' spinner'}">${widow}</div>${cells}</div>`,
    )
  }

  /**
   * A seat without cards still gets its element, with an empty value.
   */
  private hand(seat: number, cards = ''): Markup {
    const attributes = [optional('order', this.dataset.order), optional('name', this.names?.[seat])]
    return markup`<ozu-handdiagram data-seat="${seat}" data-value="${asWritten(cards)}"${attributes}></ozu-handdiagram>`
  }

  private compass(viewer: number): Markup {
    const { vul = '', dealer, dealno } = this.dataset
    // An unknown seat becomes an empty text: the dealer's attribute is then left out, and the
    // compass reads an empty data-pov as south.
    const letter = (seat: number) => (seat < 0 ? '' : seatLetter(seat).toLowerCase())
    const attributes = [
      optional('dealer', letter(seatIndex(dealer))),
      optional('dealno', Number(dealno) > 0 ? dealno : ''),
    ]
    return markup`<ozu-compass style="width:2.5em;height:2.5em" data-nobg="1" data-value="${vul}" data-pov="${letter(viewer)}"${attributes}></ozu-compass>`
  }
}

const optional = (name: string, value: string | undefined): Markup =>
  value ? markup` data-${name}="${asWritten(String(value))}"` : markup``

customElements.define('ozu-dealdiagram', DealDiagram)
