/*
 * Draws a table of bids with their points and marks the chosen one. The custom element draws when
 * it is connected and again when an observed attribute changes, and leaves the work to a function
 * that also serves plain elements with the same data attributes.
 */
import { markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import type { Page } from '../../runtime/shell/page'
import type { Game } from '../game'

/** Puzzles write a bid with its level first: "1s" is our "s1". */
export const strainFirst = (bid: string): string => bid.replace(/^(\d)(.)/, '$2$1')

/** What each bid of a puzzle is worth: `<div is="ozu-grades" data-grades="1s:10 2s:7" data-value="2s">`. */
export class GradesElement extends HTMLDivElement {
  static readonly observedAttributes = ['data-grades', 'data-value']

  connectedCallback(): void {
    this.classList.add('grades')
    this.attributeChangedCallback()
  }

  attributeChangedCallback(): void {
    // Attributes can be set before the element is in the document, where no table could be found
    // around it; connectedCallback draws then.
    if (this.isConnected) drawGrades(this)
  }
}

/**
 * From "1s:10 2s:7" with the value "2s" come two rows, and the second is ticked. The value is
 * compared as the puzzle writes it, while `data-bid` holds the turned form, "s2".
 */
export function drawGrades(element: HTMLElement): void {
  const { grades = '', value } = element.dataset
  const rows = (grades.match(/[^\s,]+/g) ?? []).map(item => {
    const [bid = '', points] = item.split(':')
    return markup`<span class="bid suitcode" data-bid="${strainFirst(bid)}">${bid}</span>
      <span class="${bid === value && 'chosen'}">${points}</span><span>${bid === value && '✅'}</span>`
  })
  setContent(element, markup`${rows}`)
  // Outside a play area there is no game, and the bids stay as the plain text written above.
  const game = element.closest<Page>('.playarea')?.gameObject as Game | undefined
  for (const cell of element.querySelectorAll<HTMLElement>('[data-bid]'))
    game?.contracts.setContract(cell, cell.dataset.bid, true)
}

// Defining the same name twice throws, hence the check.
if (!customElements.get('ozu-grades')) customElements.define('ozu-grades', GradesElement, { extends: 'div' })
