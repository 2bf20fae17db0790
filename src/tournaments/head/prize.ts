/*
 * Shows a tournament's prize fund with some of its sponsors and lets the user add to it. A press
 * on the card or the control opens a window for choosing an amount; from there pay leads through
 * the name prompt and the balance check to the server command. Whether the fund is open is asked
 * again along the way, because the tournament can end in between, and isPaying admits one payment
 * at a time.
 */
import { type Markup, markup } from '../../base/markup'
import { hasApi } from '../../base/params'
import { phraseWith } from '../../base/text'
import { askOnce, wireId } from '../../core/commands/asking'
import { tellUnanswered, UNANSWERED } from '../../core/commands/pay-once'
import { askForName } from '../../core/me/sign-in'
import { core } from '../../core/state'
import { numberOf, recordOf } from '../../gate/read'
import { isGuest } from '../../gate/session'
import { inCrells } from '../../runtime/badges/amounts'
import { icon } from '../../runtime/icons'
import { construct, hide } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { shopping } from '../../runtime/shopping'
import { playSound } from '../../runtime/sounds'
import { partOf } from '../clubs/club'
import { iconButton, put } from '../drawing'
import { canAddToPrize, isWaiting, prizeLevel, showsPrizeLine } from './rules'
import type { Tournament } from './tournament'

/**
 * The first amount is the one preselected in the window.
 */
const AMOUNTS = [50_000, 100_000, 500_000, 1_000_000]
/**
 * Sponsoring at least this much plays a second sound. The label in the window appears only because
 * the same number is also among AMOUNTS.
 */
const TRUSTEE = 1_000_000
const GOES_TO_FUND = '100%'
const SPONSORS_SHOWN = 5

/** The prize fund with its sponsors, and the window in which anybody adds to it. */
export class PrizeLine {
  readonly element = construct('.tourcard.prizeline.clickable[hidden]')
  /** Founds a fund once the tournament runs. */
  readonly control = iconButton('coins', '{Prizefund}', 'prize', () => this.showPrize(true))
  private readonly amount = construct('.sum', this.element)
  private readonly sponsors = construct('.sponsors.hideempty', this.element)
  private readonly add = construct('button[type=button][data-action=addprize]', this.element)
  private window: BigWindow | undefined
  private isPaying = false

  constructor(private readonly tour: Tournament) {
    this.element.onclick = ({ target }) => {
      // A press on a sponsor's face does not open the window. A press on the add button opens it
      // with the amounts unfolded.
      if (!(target as Element).closest('ozu-person')) this.showPrize(this.add.contains(target as Node))
    }
    tour.watch(() => this.draw())
    tour.on('sponsored', value => {
      void playSound('cash')
      if ((numberOf(recordOf(value).sum) ?? 0) >= TRUSTEE) void playSound('appl')
    })
    tour.scope.add(() => this.window && void hide(this.window))
  }

  /**
   * The same key goes to tellUnanswered and to askOnce, so both speak of the same payment, and the
   * id keeps tournaments apart.
   */
  private get payment(): string {
    return `prize ${this.tour.id}`
  }

  private get isOpen(): boolean {
    return hasApi() && canAddToPrize(this.tour.state)
  }

  private get fund(): number {
    return this.tour.state.prize?.amount ?? 0
  }

  private get amountMarkup(): Markup {
    const { fund } = this
    return markup`<span class="prizeamount" data-tourid="${this.tour.id}" data-prizelevel="${prizeLevel(fund)}">${
      fund ? inCrells(fund) : '{none}'
    }</span>`
  }

  private draw(): void {
    const { state } = this.tour
    const { fund, isOpen } = this
    // Even where the rules allow the line, it is hidden if the fund is empty, nobody has sponsored
    // and nothing can be added.
    this.element.hidden = !showsPrizeLine(state) || (!isOpen && fund === 0 && state.sponsors.length === 0)
    // Meant for an empty fund: as soon as it holds anything, this control goes and the card's own
    // button remains for adding.
    this.control.hidden =
      !state.prize || !isOpen || fund > 0 || !!this.tour.entrance.price?.clubmoney || isWaiting(state)
    this.add.hidden = !isOpen
    this.add.disabled = this.control.disabled = this.isPaying
    put(this.amount, markup`<span class="soft">{Prizefund}:</span> ${this.amountMarkup}`)
    put(this.add, fund ? markup`${icon('add')}{Add}` : '{Foundprizefund}')
    const faces = state.sponsors.slice(0, SPONSORS_SHOWN)
    put(
      this.sponsors,
      markup`${faces.map(id => markup`<ozu-person data-id="${id}" data-size="32" data-caption="none"></ozu-person>`)}`,
    )
    // Nobody pays into the fund of a tournament that is over by now.
    if (this.window && !isOpen) void hide(this.window)
    // Only the sum inside an open window is replaced, so the chosen amount and the unfolded part
    // survive a redraw.
    const shown = this.window?.open && this.window.querySelector('.fund')
    if (shown) put(shown, this.amountMarkup)
  }

  private showPrize(wantsToAdd: boolean): void {
    if (!this.isOpen || this.isPaying) return
    const choices = AMOUNTS.map(
      (amount, index) => markup`<label><input type="radio" name="amount" value="${amount}"${!index && ' checked'}>
        ${inCrells(amount)} ${amount === TRUSTEE && markup`<span class="soft">{trustee}</span>`}</label>`,
    )
    // Kept in the field so that draw and pay can reach it later. The amounts start unfolded when
    // the user came to add or when the fund is still empty.
    const window = (this.window = makeBigWindow(
      { repeatid: 'tourprize', title: '{Prizefundnow}' },
      markup`<p class="fund">${this.amountMarkup}</p>
        <details${(wantsToAdd || !this.fund) && ' open'}><summary>{Increaseprizefund}</summary>
          <div class="column">${choices}<button type="button" class="primary" name="pay"></button>${UNANSWERED}
          <p class="soft small">${phraseWith('goestoprizefund', GOES_TO_FUND)}</p></div>
        </details>`,
    ))
    const pay = window.querySelector<HTMLElement>('[name=pay]')!
    tellUnanswered(partOf(window, '.unanswered'), this.payment)
    // One radio button is checked from the start, so there is an amount to read before the user
    // touches anything.
    const chosen = () => Number(window.querySelector<HTMLInputElement>(':checked')?.value)
    const showChoice = () => put(pay, `{Add} ${inCrells(chosen())}`)
    showChoice()
    window.onchange = showChoice
    pay.onclick = () => void this.pay(chosen())
    void window.show()
  }

  private async pay(amount: number): Promise<void> {
    if (this.isPaying) return
    // Raised before the first await, so a second press finds it set and returns. The draw below
    // disables the buttons, and the one at the end enables them again.
    this.isPaying = true
    if (this.window) void hide(this.window)
    this.draw()
    // A user who is still a guest after this pays nothing.
    await askForName()
    // It may be over by now.
    if (!isGuest() && this.isOpen && (await this.send(amount)) === 'done') toast('{Thanks}')
    this.isPaying = false
    this.draw()
  }

  private async send(amount: number) {
    // With 40000 crells and a choice of 50000 nothing is sent; the shop opens with the needed
    // amount instead.
    if (core.mycrells.value < amount) {
      return shopping({ ids: 'crells', needcrells: amount })
    }
    // The percentage sent is the one the window displayed, which is why both use the same
    // constant.
    const fields = { tourid: wireId(this.tour.id), amount, showedpercent: GOES_TO_FUND }
    return (await askOnce('/addtourprize', fields, { payment: { what: this.payment, within: this.tour.stage } })).is
  }
}
