/*
 * Draws two radio buttons in place of card fields and answers through the same interface as the
 * real form. The choice is read only when a payment method is asked for, so the nonce is
 * "standin-valid" or "standin-declined" by what is checked then.
 */
import { markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import type { CardGateway } from './gateway'

/** Stands in for the card gateway where there is none: it takes no card, and says so. */
export const standInGateway: CardGateway = {
  async create({ container }) {
    setContent(
      container,
      markup`<fieldset class="standincard"><p class="soft small">{Standincard_note}</p>
        <label><input type="radio" name="card" value="valid" checked>{Standincard_valid}</label>
        <label><input type="radio" name="card" value="declined">{Standincard_declined}</label></fieldset>`,
    )
    return {
      isPaymentMethodRequestable: () => true,
      // Handlers are dropped, since the form can be asked from the start and that does not change.
      on() {},
      clearSelectedPaymentMethod() {},
      requestPaymentMethod: async () => ({
        nonce: `standin-${container.querySelector<HTMLInputElement>(':checked')?.value}`,
        type: 'CreditCard',
      }),
      teardown: async () => container.replaceChildren(),
    }
  },
}
