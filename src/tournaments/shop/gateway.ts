/** The card gateway's form, behind the little that the shop needs of it. */
import type { Options, PaymentMethodOptions } from 'braintree-web-drop-in'
import { deployment } from '../../base/deployment'
import { importTry } from '../../runtime/modules/loader'

export type CardFormOptions = Pick<Options, 'authorization' | 'threeDSecure' | 'applePay' | 'locale'> & {
  container: HTMLElement
}

export type ApplePayRequest = NonNullable<Options['applePay']>['paymentRequest']

/** Stands for the card, once. */
export interface PaymentMethod {
  nonce: string
  type: string
}

export interface CardForm {
  isPaymentMethodRequestable(): boolean
  on(event: 'paymentMethodRequestable', handler: () => void): void
  on(event: 'noPaymentMethodRequestable', handler: () => void): void
  /** Rejects when the form is not filled in. */
  requestPaymentMethod(options?: PaymentMethodOptions): Promise<PaymentMethod>
  /** Forgets that record, which the form would else give again. */
  clearSelectedPaymentMethod(): void
  teardown(): Promise<unknown>
}

export interface CardGateway {
  create(options: CardFormOptions): Promise<CardForm>
}

const importStandIn = () => import('./stand-in-gateway')
const importDropIn = () => import('braintree-web-drop-in')

/** The gateway's code is large, and comes only when somebody pays. */
export async function loadGateway(): Promise<CardGateway> {
  if (deployment.cardStandIn) return (await importTry(importStandIn, 'card form')).standInGateway
  return (await importTry(importDropIn, 'card form')).default
}
