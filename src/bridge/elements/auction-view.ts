/*
 * Shows the text of an auction as a table of calls under four seat heads. The attributes are the
 * only input: each draw parses them afresh and replaces the whole content, so nothing is carried
 * over between draws, not even an opened note. Changes of an attribute or of the tracked side mode
 * lead to the same draw.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { seatLetter } from '../../cards/deal/cards'
import { setContent } from '../../lang/phrases'
import { track } from '../../runtime/settings'
import { dress } from '../../runtime/styles'
import { type BidToken, parseBBO, withoutClosingPasses } from './bids'
import { suitSign } from './common'
import { bottomSeat, seatIndex, seatSign, seatsFromLeft } from './seats'

export { parseBBO }

declare global {
  interface HTMLElementTagNameMap {
    'ozu-auctionview': AuctionViewElement
  }
}

const PLAIN_CALLS: Record<string, [text: string, style: string]> = {
  P: ['p', 'av_pass'],
  D: ['X', 'av_x'],
  R: ['XX', 'av_xx'],
}

/** An auction to read: `<ozu-auctionview data-value="1N P 2H(transfer)" data-dealer="n" data-pov="2">`. */
export class AuctionViewElement extends HTMLElement {
  static readonly observedAttributes = ['data-value', 'data-dealer', 'data-pov']

  constructor() {
    super()
    // The listener sits on the element itself, so it outlives the children that a draw replaces.
    this.addEventListener('click', event => this.toggleNote(event.target as Element))
  }

  connectedCallback(): void {
    dress(this, 'deal')
    track(this, 'sidemode')
    this.draw()
  }

  attributeChangedCallback(): void {
    // Attributes may arrive before the element is in the page; connectedCallback makes up for the
    // draw skipped here.
    if (this.isConnected) this.draw()
  }

  /** The settings tell of a change before they hold the new value. */
  ontrack(): void {
    queueMicrotask(() => this.draw())
  }

  private draw(): void {
    const { value, dealer, pov } = this.dataset
    const calls = withoutClosingPasses(parseBBO(value))
    if (calls.length === 0) {
      this.replaceChildren()
      return
    }
    const viewer = bottomSeat(pov)
    const seats = seatsFromLeft(viewer)
    const heads = seats.map(
      seat =>
        markup`<span class="av_head${seat === seatIndex(pov) && ' mine'}" data-side="${seatLetter(seat)}" title="${seatLetter(seat)}">${seatSign(seat, viewer)}</span>`,
    )
    // Empty cells move the first call under its dealer: a dealer in the third column gives two. An
    // unknown dealer has index -1, which is raised to 0.
    const gap = Array.from({ length: Math.max(0, seats.indexOf(seatIndex(dealer))) }, () => markup`<span></span>`)
    const noteLine = calls.some(call => call.note) && markup`<span class="av_note"></span>`
    setContent(this, markup`${heads}${gap}${calls.map(callCell)}${noteLine}`)
  }

  private toggleNote(target: Element): void {
    const line = this.querySelector('.av_note')
    const note = target.closest<HTMLElement>('.av_noted')?.title ?? ''
    // A second click on the same note clears the line, and so does a click on a call without one.
    if (line) line.textContent = line.textContent === note ? '' : note
  }
}

/**
 * Passes and doubles are found in PLAIN_CALLS; other calls are split into level and strain, so 1N
 * becomes 1NT and 2H becomes 2 with the heart sign.
 */
function callCell({ bid, alert, note }: BidToken): Markup {
  const [word, style] = PLAIN_CALLS[bid] ?? []
  const strain = bid.charAt(1).toLowerCase()
  const text = word ?? markup`${bid.charAt(0)}${strain === 'n' ? 'NT' : suitSign(strain)}`
  const classes = ['av_call', style, alert && 'av_alert', note && 'av_noted'].filter(Boolean).join(' ')
  return markup`<span class="${classes}"${note && markup` title="${asWritten(note)}"`}>${text}</span>`
}

customElements.define('ozu-auctionview', AuctionViewElement)
