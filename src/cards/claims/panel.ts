/*
 * Shows a modal dialog in which the user picks a number of tricks to claim, with the result and
 * score that it would bring. The caller sets the allowed totals with setRange, and open then draws
 * and places the dialog. The total on offer isn't stored but worked out from the range, the user's
 * choice and the current contract, so a change to one of them shows only after the next draw.
 */
import { signed } from '../../base/text'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import type { Game } from '../../table/game'
import { markHandled } from '../../table/handled'
import { markChosen } from '../bidding/buttons'
import { type ClaimRange, claimScore, within } from './offer'

const MOST_TOTALS = 9
const MOST_IN_ROW = 7

/** Choosing the total of a claim, with the score that it would bring. */
export class ClaimPanel {
  readonly dialog = construct('dialog.claimpanel[aria-label={Claim}]', event => this.onClick(event))
  private readonly body = construct('.claimbody', this.dialog)
  private readonly row: HTMLElement
  private readonly levels: HTMLElement[]
  private readonly claimButton: HTMLElement
  private readonly preview: HTMLElement
  private range: ClaimRange | undefined
  /** What the user has chosen in this deal. */
  private chosen: number | undefined

  constructor(
    private readonly game: Game,
    onClaim: (total: number) => void,
  ) {
    construct('.claimtitle {Claim}: {totalnumberoftricks}', this.body)
    const row = (this.row = construct('.claimlevels', this.body))
    // A button's index is its total, 0 to 13; draw relies on this when it walks over the entries.
    this.levels = Array.from({ length: 14 }, (_, total) =>
      construct(`button[data-total=${total}] ${total}`, () => this.setPanelOffer(total), row),
    )
    const claim = () => {
      this.close('claim')
      onClaim(this.panelOffer)
    }
    this.claimButton = construct('button.doclaim[autofocus]', claim, this.body)
    this.preview = construct('.claimscore.goodbad', this.body)
    construct('button.cancel {Cancel}', () => this.close(''), this.body)
    // Escape is for the panel alone: the table would leave on it.
    this.dialog.addEventListener('keydown', event => event.stopPropagation())
    game.areas.addMoveElement(this.dialog)
  }

  setRange(range: ClaimRange): void {
    this.range = range
    this.draw()
  }

  /** Without a total the contract is offered as made. */
  setPanelOffer(total?: number): void {
    this.chosen = total
    this.draw()
  }

  /** It stands where the bidding box stood, so that the user's cards stay in view. */
  place(): void {
    const { left, width, bottom } = this.game.areas.moveControls.getBoundingClientRect()
    this.dialog.style.setProperty('--at-x', `${left + width / 2}px`)
    this.dialog.style.setProperty('--at-y', `${bottom}px`)
  }

  open(): void {
    this.draw()
    this.place()
    // Escape closes a dialog without touching returnValue, so the "claim" of an earlier use would
    // still stand there.
    this.dialog.returnValue = ''
    if (!this.dialog.open) this.dialog.showModal()
  }

  close(reason: string): void {
    this.dialog.close(reason)
  }

  /**
   * A chosen 0 counts as a choice, but a contract level of 0 gives way to the highest total. The
   * clamp comes last: with totals 5 to 9 and a contract of 10 tricks, 9 is offered.
   */
  private get panelOffer(): number {
    const { range } = this
    return range ? within(range, this.chosen ?? (this.game.contracts.contract?.level || range.maxTricks)) : 0
  }

  private draw(): void {
    const { range, panelOffer: total, game } = this
    if (!range) return
    const { contract } = game.contracts
    for (const [each, button] of this.levels.entries()) {
      // Totals outside the range are hidden, and a long range loses its lowest ones: for 0 to 13
      // the limit is 13 - 9 = 4, which leaves 5 to 13.
      button.hidden = each !== within(range, each) || each <= range.maxTricks - MOST_TOTALS
      button.dataset.textstyle = range.doubtful.has(each) ? 'bad' : 'good'
      markChosen(button, each === total)
    }
    // On a phone so many take two even rows.
    const count = this.levels.filter(({ hidden }) => !hidden).length
    // Eight visible buttons stand 4 across and nine 5 across; up to seven share one row.
    this.row.style.setProperty('--across', String(count > MOST_IN_ROW ? Math.ceil(count / 2) : count))
    // Against a contract of 10 tricks a total of 12 shows the difference 2, and 8 shows -2;
    // without a contract the bare total is shown.
    const result = !contract ? total : total === contract.level ? '{contractmaking}' : signed(total - contract.level)
    setContent(this.claimButton, `${total === range.maxTricks ? '{Allmine}' : '{Claim}'}: ${result}`)
    this.claimButton.dataset.textstyle = range.doubtful.has(total) ? 'bad' : 'good'
    const score = contract && game.info.isbridge ? claimScore(contract, total, game.info.getVuln) : undefined
    this.preview.textContent = score === undefined ? '' : signed(score)
    this.preview.dataset.textstyle = (score ?? 0) < 0 ? 'bad' : 'good'
  }

  private onClick(event: MouseEvent): void {
    markHandled(event)
    // A click on the backdrop has the dialog itself as its target, while one on the body or a
    // button has an inner element.
    if (event.target === this.dialog) this.close('')
  }
}
