/*
 * Lets the user compose a contract from rows of buttons for level, strain and, if asked for,
 * declarer. The unfinished choice lives in a private field, while the data-value attribute holds
 * complete contracts only. A click changes the field, repaints the buttons and then writes the
 * attribute; a value written from outside travels the other way, from the attribute into the
 * field.
 */
import { type Markup, markup } from '../../base/markup'
import { htmlsuits } from '../../base/text'
import { SEATS } from '../../cards/deal/cards'
import { setContent } from '../../lang/phrases'
import { dress } from '../../runtime/styles'
import { fire, suitSign } from './common'

declare global {
  interface HTMLElementTagNameMap {
    'ozu-biddingbox': BiddingBox
  }
}

type Group = 'level' | 'strain' | 'side'

const ARROWS: Record<string, Markup> = {
  N: markup`⬆\uFE0E`,
  E: markup`<span class="turned">⬆\uFE0E</span>`,
  S: markup`⬇\uFE0E`,
  W: markup`⬅\uFE0E`,
}

/**
 * Picks a contract: `<ozu-biddingbox data-value="4sS" data-selectside="yes">`. The value is empty until the choice is
 * complete; a click that changes it fires "input".
 */
export class BiddingBox extends HTMLElement {
  static readonly observedAttributes = ['data-value', 'data-selectside']
  /** A group that is not in use has no entry. */
  private choice: { level: string; strain: string; side?: string } = { level: '', strain: '' }

  constructor() {
    super()
    this.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest('button')
      if (button) this.pick(button.dataset.group as Group, button.value)
    })
  }

  connectedCallback(): void {
    dress(this, 'deal')
    if (!this.firstElementChild) this.build()
    this.paint()
  }

  attributeChangedCallback(name: string): void {
    const { level, strain } = this.choice
    // Takes the value apart by character: "4sS" gives level 4, strain s and side S.
    const [newLevel = '', newStrain = '', side = ''] = this.dataset.value ?? ''
    if (name === 'data-value') {
      // When a side is asked for, "4s" gets an empty side entry, which marks the choice as
      // incomplete.
      this.choice = { level: newLevel, strain: newStrain, ...((side || this.asksSide) && { side }) }
    } else this.choice = { level, strain, ...(this.asksSide && { side }) }
    this.paint()
  }

  /**
   * Any text but "false" turns the question on, even an empty one.
   */
  private get asksSide(): boolean {
    return (this.dataset.selectside ?? 'false') !== 'false'
  }

  private build(): void {
    const row = (group: Group, values: string, face: (value: string) => Markup | string | undefined) =>
      markup`<div class="bb_row">${[...values].map(
        value => markup`<button type="button" data-group="${group}" value="${value}">${face(value)}</button>`,
      )}</div>`
    const sides = row('side', SEATS, side => (this.hasAttribute('data-arrows') ? ARROWS[side] : side))
    const strains = row('strain', 'cdhsn', strain => (strain === 'n' ? htmlsuits.n : suitSign(strain)))
    setContent(
      this,
      markup`${row('level', '1234567', String)}${strains}<fieldset class="bb_sides"><legend>{Declarer}</legend>${sides}</fieldset>`,
    )
  }

  private pick(group: Group, value: string): void {
    const former = this.choice[group]
    // A made choice has to be undone by its own button before another in the group can be taken.
    if (former && former !== value) return
    this.choice[group] = former ? '' : value
    this.paint()
    // The order of the entries is the order in the value: level, strain, side. With 4 and s chosen
    // and the side still empty, the value stays empty.
    const parts = Object.values(this.choice)
    const newValue = parts.every(Boolean) ? parts.join('') : ''
    if (newValue === (this.dataset.value ?? '')) return
    // This runs attributeChangedCallback at once, which reads the choice back from the value, so
    // undoing one part of a complete contract empties the others too.
    this.dataset.value = newValue
    fire(this, 'input', { newValue })
  }

  private paint(): void {
    for (const button of this.querySelectorAll('button')) {
      const chosen = this.choice[button.dataset.group as Group]
      button.disabled = !!chosen && chosen !== button.value
      button.classList.toggle('selected', chosen === button.value)
      button.ariaPressed = String(chosen === button.value)
    }
    const sides = this.querySelector('fieldset')
    if (!sides) return
    sides.hidden = !this.asksSide
    // The declarer's row is marked as due once level and strain are both chosen.
    sides.classList.toggle('due', !!this.choice.level && !!this.choice.strain)
  }
}

customElements.define('ozu-biddingbox', BiddingBox)
