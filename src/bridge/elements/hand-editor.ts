/*
 * Lets a hand be picked from a grid of card buttons. `data-value` leads: a click changes the set
 * of chosen cards and writes the dotted hand to the attribute, whose callback rebuilds the set and
 * brings the buttons, the line, the count and `data-pretty` into step. A value set from outside
 * takes the same way, but only a click fires `input`.
 */
import { markup } from '../../base/markup'
import { RANKS, SUITS } from '../../cards/deal/cards'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { dress } from '../../runtime/styles'
import { flashSuccess, shake } from '../../table/effects/motion'
import { fire, suitSign } from './common'
import { prettyHand, suitsOf } from './hand-text'

declare global {
  interface HTMLElementTagNameMap {
    'ozu-handeditor': Handeditor
  }
}

const FULL_HAND = 13
const ALL_RANKS = [...RANKS.toUpperCase()]

/** A grid of the 52 cards on which a hand is clicked together. Writes `data-value`, `data-count` and `data-pretty`. */
export class Handeditor extends HTMLElement {
  static readonly observedAttributes = ['data-value']
  /** "sA", "hT". */
  private chosen = new Set<string>()
  private readonly line = construct('.he_line')
  private readonly count = construct('.he_count')
  /**
   * One handler serves the whole grid; a click between the buttons finds no `data-card` and does
   * nothing.
   */
  private readonly grid = construct('.he_grid', ({ target }) => {
    const card = (target as HTMLElement).dataset.card
    if (card) this.toggle(card)
  })

  connectedCallback(): void {
    dress(this, 'deal')
    if (this.contains(this.grid)) return
    const rows = [...SUITS].map(
      suit =>
        markup`${suitSign(suit)}${ALL_RANKS.map(
          rank => markup`<button type="button" data-card="${suit}${rank}">${rank === 'T' ? 10 : rank}</button>`,
        )}`,
    )
    setContent(this.grid, markup`${rows}`)
    this.replaceChildren(this.line, this.count, this.grid)
    // Writing the attribute runs the callback even when the value stays the same, and only now are
    // there buttons for it to mark.
    this.dataset.value = (this.dataset.value ?? '').toLowerCase()
  }

  attributeChangedCallback(): void {
    const hand = this.dataset.value ?? ''
    // "ak.2.." gives "sA", "sK" and "h2"; a card named twice counts once.
    this.chosen = new Set(suitsOf(hand).flatMap((ranks, suit) => [...ranks].map(rank => SUITS.charAt(suit) + rank)))
    for (const cell of this.grid.querySelectorAll('button')) {
      cell.ariaPressed = String(this.chosen.has(cell.dataset.card ?? ''))
    }
    const { size } = this.chosen
    // Only `data-value` is observed, so these writes don't call this method again.
    this.dataset.count = String(size)
    this.dataset.pretty = prettyHand(hand)
    // The emoji of spades and clubs vanish on a dark ground.
    const suits = suitsOf(hand).map(
      (ranks, suit) => ranks && markup`${suitSign(SUITS.charAt(suit))}${ranks.replace('T', '10')} `,
    )
    setContent(this.line, size > 0 ? markup`${suits}` : this.dataset.placeholder || '{Selecthand}')
    this.count.textContent = size === FULL_HAND ? '' : `(${size})`
  }

  private toggle(card: string): void {
    // `delete` is false for a card that was not chosen, so only adding meets the limit and a full
    // hand can still be thinned.
    if (!this.chosen.delete(card)) {
      if (this.chosen.size >= FULL_HAND) {
        shake(this.line)
        return
      }
      this.chosen.add(card)
    }
    // Filtering the full list of ranks makes the order of clicks irrelevant. Empty suits keep
    // their dots: "sA" and "h2" give "a.2..".
    const suits = [...SUITS].map(suit => ALL_RANKS.filter(rank => this.chosen.has(suit + rank)).join(''))
    const newValue = suits.join('.').toLowerCase()
    // The callback has run by the next line, so listeners to `input` find the other attributes up
    // to date.
    this.dataset.value = newValue
    fire(this, 'input', { newValue })
    if (this.chosen.size === FULL_HAND) flashSuccess(this.line)
  }
}

customElements.define('ozu-handeditor', Handeditor)
