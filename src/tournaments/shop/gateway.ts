/** The card gateway's form, behind the little that the shop needs of it. */
import { deployment } from '../../base/deployment'

export interface CardFormOptions {
  authorization: string
  container: HTMLElement
  threeDSecure: boolean
  applePay?: { displayName: string; paymentRequest: { currencyCode: string; total: { label: string; amount: string } } }
}

export interface CardForm {
  isPaymentMethodRequestable(): boolean
  on(event: 'paymentMethodRequestable' | 'noPaymentMethodRequestable', handler: () => void): void
  /** Gives the record that stands for the card, once; rejects when the form is not filled in. */
  requestPaymentMethod(options: { threeDSecure?: object }): Promise<{ nonce: string; type: string }>
  teardown(): Promise<unknown>
}

export interface CardGateway {
  create(options: CardFormOptions): Promise<CardForm>
}

/** The gateway's code is large, and comes only when somebody pays. */
export async function loadGateway(): Promise<CardGateway> {
  if (deployment.cardStandIn) return (await import('./stand-in-gateway')).standInGateway
  return (await import('braintree-web-drop-in')).default as unknown as CardGateway
}
