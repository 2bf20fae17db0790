import type { Page } from '../../runtime/shell/page'
import type { Game } from '../../table/game'
import { cardHost } from '../deck/game-host'
import { Cardholder } from './cardholder'

/** A holder written as markup anywhere in a table's play area: `<div is="ozu-cardholder" data-id="talon">`. */
export class OzuCardholder extends HTMLDivElement {
  /** The holder sets it, and it lasts when the element is moved. */
  declare cardHolder: Cardholder | undefined

  connectedCallback(): void {
    const game = this.closest<Page>('.playarea')?.gameObject as Game | undefined
    if (game && !this.cardHolder) new Cardholder(cardHost(game), this.dataset.id ?? '', { holder: this })
  }
}

customElements.define('ozu-cardholder', OzuCardholder, { extends: 'div' })
