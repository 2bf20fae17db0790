/** One payment by card, from the empty form to the service's answer: the same in the window and on the page. */
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { type Markup, markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { askOnce } from '../../core/commands/asking'
import { tellUnanswered } from '../../core/commands/pay-once'
import { checkAuth } from '../../core/me/sign-in'
import { session } from '../../gate/session'
import { phrases } from '../../lang/active'
import { type Content, setContent } from '../../lang/phrases'
import { whileNotModal } from '../../runtime/kit/stack'
import { partOf } from '../clubs/club'
import { type ApplePayRequest, type CardForm, loadGateway, type PaymentMethod } from './gateway'
import type { Entry, Showcase } from './showcase'

export interface Order {
  showcase: Showcase
  entry: Entry
  /** The entry's price, else the deposit. */
  amount: number | undefined
  /** Without the bank's check of the payer. */
  no3d?: boolean
  withApplePay?: boolean
  /** What or whom the purchase is for. */
  payfor?: unknown
  exchange?: unknown
  onPaid(): void
  onRefused?(): void
}

export const paymentMarkup = (label: Content): Markup =>
  markup`<div class="payment"><div class="cardform"></div><p class="status soft" role="status">{Pleasewait}...</p>
    <button type="button" class="default pay" hidden>${label}</button></div>`

export class Payment {
  private form: CardForm | undefined
  private readonly button: HTMLButtonElement
  private readonly isSecured: boolean
  /** By this the same purchase is known when its window is opened again. */
  private readonly name: string
  /** Money may be on its way: until the service refuses it, nothing more is sent. */
  private isLocked = false
  private isOver = false

  /** `holder` holds the payment's markup. */
  constructor(
    private readonly holder: HTMLElement,
    private readonly order: Order,
  ) {
    this.button = partOf(holder, 'button.pay')
    this.button.onclick = () => this.submit()
    this.isSecured = !order.no3d && order.showcase.clientToken !== undefined && !env.LOCALTEST
    this.name = ['card', order.entry.selector ?? order.amount, order.payfor].filter(Boolean).join(' ')
  }

  /** Builds the gateway's form; false when that fails. */
  async start(): Promise<boolean> {
    const { showcase, entry, amount, withApplePay } = this.order
    const total = { label: env.DOMAIN, amount: String(amount) }
    // The gateway adds the country and the card networks from the merchant's account.
    const paymentRequest = { currencyCode: entry.currency ?? showcase.currency ?? 'USD', total } as ApplePayRequest
    try {
      this.form = await (await loadGateway()).create({
        authorization: showcase.clientToken ?? coreParams().braintreeTokenization ?? '',
        container: partOf(this.holder, '.cardform'),
        threeDSecure: this.isSecured,
        locale: phrases.language,
        ...(withApplePay && { applePay: { displayName: env.DOMAIN, paymentRequest } }),
      })
    } catch (failure) {
      log(`pay: dropin failed ${messageOf(failure)}`)
      this.say('{Paymentnotready}')
      return false
    }
    if (this.isOver) this.end()
    this.form?.on('paymentMethodRequestable', () => this.offer(true))
    this.form?.on('noPaymentMethodRequestable', () => this.offer(false))
    this.offer(this.form?.isPaymentMethodRequestable() === true)
    this.button.hidden = false
    tellUnanswered(partOf(this.holder, '.status'), this.name)
    return true
  }

  end(): void {
    this.isOver = true
    this.form?.teardown().catch(failure => log(`pay: teardown failed ${messageOf(failure)}`))
    this.form = undefined
  }

  private say(text: Content): void {
    const status = this.holder.querySelector('.status')
    if (status) setContent(status, text)
  }

  private offer(canPay: boolean): void {
    this.button.disabled = this.isLocked || !canPay
  }

  private lock(on: boolean, status: Content): void {
    this.isLocked = on
    this.offer(true)
    this.say(status)
  }

  private async submit(): Promise<void> {
    const { form } = this
    if (this.isLocked || !form) return
    const { showcase, entry, payfor, exchange, onPaid, onRefused } = this.order
    this.lock(true, '{Pleasewait}...')
    // The session may have ended since the form was opened. Somebody else who signs in finds it closed.
    const { uid } = session
    if (!uid) {
      await checkAuth()
      return this.lock(false, '')
    }
    const { paysystem = 'braintree', currency, crell_amount } = showcase
    const report = {
      paysystem,
      /** Undefined until the payer is asked for it, null when they have not given it. */
      method: undefined as PaymentMethod | null | undefined,
      currency,
      crell_amount,
      selector: entry.selector,
      price: entry.price,
      payfor,
      exchange,
    }
    const askMethod = async () => {
      const method = await this.askMethod(form).catch(failure => log(`pay: no method: ${messageOf(failure)}`))
      // Whoever has closed the form meanwhile does not want to pay, nor does who has left it for anybody else.
      report.method = this.isOver || session.uid !== uid ? null : (method ?? null)
      return report.method !== null
    }
    const payment = { what: this.name, asks: () => (report.method ? undefined : askMethod) }
    const overdue = () => this.say('{Outcomeunknown}')
    const outcome = await askOnce('/pay_dopayment', report, { payment, overdue })
    log(`pay: ${outcome.is} by ${report.method?.type}${this.isSecured ? ' (3d)' : ''}`)
    if (report.method === null) return this.lock(false, '{Paymentfailed}')
    if (outcome.is === 'done') return onPaid()
    if (outcome.is === 'unknown' || outcome.is === 'withheld') return this.say('{Outcomeunknown}')
    this.lock(false, '{Paymentfailed}')
    form.clearSelectedPaymentMethod()
    onRefused?.()
  }

  private async askMethod(form: CardForm) {
    if (!this.isSecured) return form.requestPaymentMethod()
    const threeDSecure = { amount: String(this.order.amount), ...this.order.showcase.payer }
    // The bank asks the payer in a frame that lies over the page.
    return whileNotModal(() => form.requestPaymentMethod({ threeDSecure }))
  }
}
