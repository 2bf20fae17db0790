/** Getting club money: by an order to the manager, or for crells where the club exchanges them. */
import { markup } from '../../base/markup'
import { askOnce, askToShow } from '../../core/commands/asking'
import { User } from '../../core/users/user'
import { numberOf, recordOf, textOf } from '../../gate/read'
import { type Limits, readAmount } from '../../lang/amount'
import { inlineContent } from '../../lang/clean-inline'
import { type Content, setContent } from '../../lang/phrases'
import { showBalance } from '../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, toast } from '../../runtime/kit/windows'
import { pressOnce } from '../../runtime/waiting'
import { centsDown, centsUp } from './amount'
import { amountField, checkAmount, fieldOf } from './amount-field'
import {
  actionButton,
  buttonOf,
  clubMoney,
  clubWindow,
  nameOf,
  onActions,
  openChat,
  styled,
  symbolArgument,
  symbolOf,
} from './club'
import { deposit } from './deposit'

/** Club money for one crell, and the limits in crells. */
interface Rate extends Limits {
  /**
   * Always above zero, as `readRate` gives no rate otherwise; `convert` divides by it.
   */
  rate: number
  /**
   * The number of crells that the form starts with.
   */
  proposed: number
}

function readRate(given: unknown): Rate | undefined {
  const { rate, crell_min, crell_max, crell_default } = recordOf(given)
  const value = numberOf(rate) ?? 0
  // A minimum of 0 or none becomes 0.01, so nothing can be bought for zero crells. A missing
  // maximum is passed on as it is.
  const limits = { min: numberOf(crell_min) || 0.01, max: numberOf(crell_max) }
  // Without a positive rate the club exchanges nothing, and the window shows the order alone.
  return value > 0 ? { rate: value, proposed: numberOf(crell_default) || 10, ...limits } : undefined
}

export async function chargeClubAccount(club: User, { need }: { need?: unknown } = {}): Promise<void> {
  const team_id = club.numericid
  // A reply may name a club that this page has not met yet: its name, currency and manager are still on their way.
  const known = club.name ? undefined : User.whenloaded(club.id)
  const [reply] = await Promise.all([askToShow('team_getchargeoptions', { team_id }), styled(), known])
  if (!reply) return
  if (!reply.allowed) return void toast(`{Nodepositinclub,${club.getShowNameEnc}}`, 'long')
  // The manager named in the reply comes first, the club's captain is the fallback. Both may be
  // missing, which is why the chat action checks again.
  const manager = User.set(textOf(reply.capuin)) ?? club.captain
  const rate = readRate(reply.exchange)
  const says = (text: Content) =>
    markup`<div class="saying">${fillPlayerHTML(manager, { size: 64, nofio: true, noinfo: true })}<p class="speech">${text}</p></div>`
  const words = inlineContent(textOf(reply.charge_captaintext) ?? '')
  // The order starts with what is needed, then the reply's default, then 0, rounded up to a cent
  // so that it covers the need: 4.201 becomes 4.21. The part for paying in crells is drawn only
  // where there is a rate.
  const window = clubWindow(
    `deposit_${club.id}`,
    markup`{Deposit}: ${nameOf(club)}`,
    club,
    markup`${says(words || `{Zt_short_clubdeposit_bycap,${symbolArgument(club)}}`)}
      ${amountField('ask_amount', centsUp(numberOf(need) ?? numberOf(reply.default) ?? 0), symbolOf(club))}
      <div class="actions">${actionButton('chatwithmanager', '💬 {Chat}')}${actionButton('askcap', '{Order}', 'default')}</div>
      ${
        rate &&
        markup`<hr>${says('{Zt_short_capexchangemessage}')}
          <div class="pair">${amountField('pay_amount', centsDown(rate.proposed * rate.rate), symbolOf(club), '{Clubmoney}')}${amountField('pay_crell_amount', rate.proposed, '💰', '{Crells}')}</div>
          ${actionButton('pay', '{Pay}')}`
      }`,
  )
  // Checks the order, shows what is wrong beside the field, and writes the amount on the button.
  // It returns undefined for an amount outside the limits, and the button is disabled then.
  const checkOrder = () => {
    const amount = checkAmount(fieldOf(window, 'ask_amount'), {
      min: numberOf(reply.min) || 0.01,
      max: numberOf(reply.max),
    })
    const button = buttonOf(window, 'askcap')
    button.disabled = amount === undefined
    setContent(button, amount === undefined ? '{Order}' : markup`{Doorder} ${clubMoney(amount, club)}`)
    return amount
  }
  // One handler serves the three fields. Without a rate the two of the exchange do not exist, so
  // nothing else has to be done.
  window.oninput = ({ target }) => {
    const { name } = target as HTMLInputElement
    if (name === 'ask_amount') checkOrder()
    else if (rate) convert(window, rate, name)
  }
  // Both halves are checked once before the window is shown, so a starting amount outside the
  // limits already has its button disabled.
  checkOrder()
  if (rate) convert(window, rate, 'pay_amount')
  // The first three letters tell the halves apart: 'ask_amount' gives 'ask', both fields of the
  // exchange give 'pay'.
  for (const field of window.querySelectorAll('input'))
    field.onfocus = () => markDefault(window, field.name.slice(0, 3))
  onActions(window, {
    chatwithmanager: () => Promise.all([hide(window), manager && openChat(manager.id)]),
    askcap: () =>
      pressOnce(`order ${club.id}`, async () => {
        // The amount is read at the moment of the press, and a refusal leaves the window open with
        // what was typed.
        if ((await askOnce('/team_askdeposit', { team_id, amount: String(checkOrder()) })).is !== 'done') return
        toast('{Messagesent}')
        await hide(window)
      }),
    pay() {
      const [amount, crells] = ['pay_amount', 'pay_crell_amount'].map(
        name => readAmount(fieldOf(window, name).value).value,
      )
      // An empty, unreadable or zero amount stops here, before the window is closed.
      if (!rate || !amount || !crells) return undefined
      // The exchange goes on in the deposit window, with the crells fixed and the same limits as
      // here.
      void hide(window)
      const exchange = { amount: String(amount), crell_amount: String(crells), rate: String(rate.rate) }
      return deposit(club, { fixed: crells, exchange, limits: { min: rate.min, max: rate.max } })
    },
  })
  await window.show()
}

/** Enter presses the button that belongs to the field: "ask…" or "pay…". */
function markDefault(window: BigWindow, start: string): void {
  for (const button of window.querySelectorAll<HTMLElement>('[data-action]'))
    button.classList.toggle('default', button.dataset.action?.startsWith(start) === true)
}

/** Fills in the other field. Fractions of a cent never fall to the buyer. */
function convert(window: BigWindow, { rate, ...limits }: Rate, changed: string): void {
  // The typed field is left as it is and the other one is calculated. At a rate of 3, 10 in club
  // money costs 10 / 3, rounded up to 3.34 crells, while 2.5 crells bring 7.5.
  const [money, crells] = [fieldOf(window, 'pay_amount'), fieldOf(window, 'pay_crell_amount')]
  const typed = readAmount(fieldOf(window, changed).value).value
  if (typed !== undefined && changed === money.name) crells.value = String(centsUp(typed / rate))
  else if (typed !== undefined) money.value = String(centsDown(typed * rate))
  // Both fields are checked, as rounding down can leave nothing to buy: 0.01 crells at a rate of
  // 0.5 give 0.00, and the button stays disabled.
  const [bought, price] = [checkAmount(money, { min: 0.01 }), checkAmount(crells, limits)]
  const button = buttonOf(window, 'pay')
  button.disabled = bought === undefined || price === undefined
  // The price appears on the button only when both amounts hold.
  setContent(button, markup`{Pay} ${!button.disabled && showBalance(price, '?')}`)
}
