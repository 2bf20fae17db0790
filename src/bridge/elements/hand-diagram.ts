/*
 * Draws one hand as a custom element and keeps `data-value` in its clean form. Connecting, a
 * changed attribute and typing all lead to `setValue`, which cleans the text and stores, draws,
 * counts and writes back only a hand that differs. That write calls `attributeChangedCallback`
 * again, where the equal hand ends the round. A changed order or name only redraws.
 */
import { setContent, setLabel } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { dress } from '../../runtime/styles'
import { cleanPBN, diagramPBN, sortByRange, typedForm } from './hand-text'

export { cleanPBN, diagramPBN, sortByRange }

declare global {
  interface HTMLElementTagNameMap {
    'ozu-handdiagram': HandDiagram
  }
}

/** One hand as four suit lines: `<ozu-handdiagram data-value="akq.jt9.87654.32">`; with `data-editable` it can be typed. */
export class HandDiagram extends HTMLElement {
  static readonly observedAttributes = ['data-value', 'data-order', 'data-name']
  private hand: string | undefined
  private readonly lines = construct('.hd_lines')
  private field: HTMLInputElement | undefined

  connectedCallback(): void {
    dress(this, 'deal')
    // An element that is moved in the page connects again; its lines and field are kept, and no
    // second field is added.
    if (this.contains(this.lines)) return
    this.replaceChildren(this.lines)
    this.setValue(this.dataset.value)
    if (this.dataset.editable) this.addField()
  }

  attributeChangedCallback(name: string): void {
    // A new value may clean to the hand already held: "AKQ" for "akq" draws nothing, but the
    // attribute is still put right.
    if (name !== 'data-value') this.draw()
    else if (!this.setValue(this.dataset.value)) this.writeBack()
  }

  /** Takes a hand in any loose form; tells whether the hand changed. */
  setValue(text?: string, isTyped = false): boolean {
    const hand = cleanPBN(text)
    // Before the first call the hand is undefined, which differs from an empty one, so an empty
    // hand is drawn and counted too.
    if (hand === this.hand) return false
    // Must come before `writeBack`, whose write returns to this method and has to find the hand
    // unchanged.
    this.hand = hand
    this.draw()
    this.writeBack()
    this.dataset.count = String(hand.replaceAll('.', '').length)
    // Text being typed is left alone, or a blank after "AKQ" would vanish at once.
    if (this.field && !isTyped) this.field.value = typedForm(hand)
    return true
  }

  private writeBack(): void {
    if (this.dataset.value !== this.hand) this.dataset.value = this.hand
  }

  private draw(): void {
    setContent(this.lines, diagramPBN(this.hand, this.dataset.order, this.dataset.name))
  }

  private addField(): void {
    const field = construct('input.hd_field[size=20]', this)
    this.field = field
    field.placeholder = 'AKQ JT9 87654 32'
    setLabel(field, '{Selecthand}', 'aria-label')
    field.spellcheck = false
    field.autocapitalize = 'characters'
    field.value = typedForm(this.hand ?? '')
    field.addEventListener('input', event => {
      // The page hears `input` only when the hand changed, and `data-value` is already up to date
      // by then.
      if (!this.setValue(field.value, true)) event.stopPropagation()
    })
    this.tabIndex = 0
    this.addEventListener('focus', ({ relatedTarget }) => {
      // Shift+Tab out of the field passes here, and must get past.
      if (relatedTarget === field) return
      field.value = typedForm(this.hand ?? '')
      field.focus()
      field.select()
    })
    field.autofocus = !!this.dataset.autofocus
    if (field.autofocus) field.focus()
  }
}

customElements.define('ozu-handdiagram', HandDiagram)
