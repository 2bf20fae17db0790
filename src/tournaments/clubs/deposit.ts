/*
 * Shows the window in which crells are paid into a club or the user's own account. The amount
 * field drives everything: check validates it on each input and sets both buttons, and each button
 * validates again before acting. One button moves crells from the user's account through
 * moveCrells, the other hands the amount to shopping.
 */
import { Bus } from '../../base/bus'
import { markup } from '../../base/markup'
import { askOnce } from '../../core/commands/asking'
import { tellUnanswered, UNANSWERED } from '../../core/commands/pay-once'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { numberOf, recordOf } from '../../gate/read'
import type { Limits } from '../../lang/amount'
import { serviceContent } from '../../lang/clean'
import { setContent } from '../../lang/phrases'
import { inCrells, showBalance } from '../../runtime/badges/amounts'
import { hide } from '../../runtime/kit/elements'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { shopping } from '../../runtime/shopping'
import { centsUp } from './amount'
import { amountField, checkAmount, fieldOf } from './amount-field'
import { actionButton, buttonOf, clubWindow, nameOf, onActions, partOf, refreshHints, styled } from './club'

/**
 * Merges the event into the Bus's own type, so that Bus.fire below accepts the name and requires a
 * User with it.
 */
declare module '../../base/bus' {
  interface BusEvents {
    /** Crells went from the user's account to this club's. */
    clubrefilled: User
  }
}

/** Crells paid into a club for its money; all three as texts. */
export interface Exchange {
  amount: string
  crell_amount: string
  rate: string
}

export interface RefillOptions {
  /** Crells that cannot be changed. */
  fixed?: number
  /** Crells that are proposed. */
  value?: number
  crell_available?: number
  /** Why the crells are needed. */
  title?: string
  exchange?: Exchange
  /** In crells, where the usual ones do not hold. */
  limits?: Limits
}

/**
 * Bounds in crells, used unless the options bring their own limits.
 */
const LIMITS = { min: 0.3, max: 5000 }
const PROPOSED = { club: 50, person: 20 }

/** Refills the crells of a club or of the user. */
export async function deposit(given: User | null | undefined, options: RefillOptions = {}): Promise<void> {
  const target = given instanceof User ? given : User.myself
  if (!target) return
  await styled()
  const { fixed, title, exchange } = options
  // A fixed amount wins over a proposed one, and that over the default of 50 for a club or 20 for
  // a person. Rounding goes up so that the sum needed is still covered: 3.333 becomes 3.34.
  const proposed = centsUp(fixed ?? options.value ?? (target.objectid === 'team' ? PROPOSED.club : PROPOSED.person))
  const balance = options.crell_available ?? target.crell_balance
  const mine = core.mycrells.value
  const available = numberOf(recordOf(core.mycrells).available)
  const window = clubWindow(
    `${target.itemid}_deposit`,
    markup`${nameOf(target)}. {Refill} 💰`,
    target,
    markup`${title && markup`<p>${serviceContent(title)}</p>`}
      ${balance !== undefined && markup`<p class="soft small">{Balance}: ${showBalance(balance)}</p>`}
      ${amountField('amount', proposed, '💰')}${UNANSWERED}
      <div class="actions">${actionButton('bytransfer', markup`{Frommyaccount}. 💰${showBalance(mine)}`)}${actionButton('pay', '', 'default')}</div>`,
  )
  const [field, own, pay] = [fieldOf(window, 'amount'), buttonOf(window, 'bytransfer'), buttonOf(window, 'pay')]
  field.readOnly = fixed !== undefined
  // Paying from one's own account makes no sense when the target is oneself, nor when neither the
  // balance nor the available amount is above zero.
  own.hidden = target.isMe || !(mine > 0 || (available ?? 0) > 0)
  tellUnanswered(partOf(window, '.unanswered'), depositTo(target))
  // Returns the valid amount, or undefined, in which case both buttons are disabled.
  const check = () => {
    const amount = checkAmount(field, options.limits ?? LIMITS)
    setContent(pay, amount === undefined ? '{Deposit}' : `{Deposit} ${inCrells(amount)}`)
    pay.disabled = amount === undefined
    // With 20 available, an amount of 50 disables the transfer. If the available sum is unknown,
    // the amount is compared with itself and so passes.
    own.disabled = amount === undefined || amount > (available ?? amount)
    return amount
  }
  window.oninput = check
  // Setting a value from code fires no input event, so the first state of the buttons needs this
  // call.
  check()
  // Wraps a button's task so that it runs only with an amount checked at the moment of the press.
  const withAmount = (task: (amount: number) => unknown) => () => {
    const amount = check()
    return amount !== undefined && task(amount)
  }
  onActions(window, {
    bytransfer: withAmount(async amount => {
      if (!(await askConfirm(markup`{Deposit}: ${nameOf(target)}.<br>{Frommyaccount} ${inCrells(amount)}`))) return
      // Hidden only after the confirmation, so declining it returns the user to the window with
      // the amount intact.
      void hide(window)
      await moveCrells(target, amount, exchange)
    }),
    pay: withAmount(amount => {
      void hide(window)
      const about = { reason: '{Deposit}', title: `${target.getShowName}. {Deposit}`, picture: target.getPicture }
      return shopping({ deposit: amount, payfor: target.itemid, exchange, ...about })
    }),
  })
  await window.show()
  field.setSelectionRange(field.value.length, field.value.length)
}

/**
 * The key under which a payment to this club is known. The window's notice about unanswered
 * payments and the request itself must both use it, or the notice would miss the payment.
 */
const depositTo = (club: User) => `deposit ${club.id}`

async function moveCrells(club: User, amount: number, exchange: Exchange | undefined): Promise<void> {
  const fields = { team_id: club.numericid, method: 'myaccount', amount: String(amount), exchange }
  // Any outcome but done ends here, so the balance shown and the event follow only a confirmed
  // transfer.
  if ((await askOnce('/team_deposit', fields, { payment: depositTo(club) })).is !== 'done') return
  toast('{Success}')
  // An unknown balance stays unknown; adding to undefined would give NaN.
  if (club.crell_balance !== undefined) club.crell_balance += amount
  Bus.fire('clubrefilled', club)
  await refreshHints()
}
