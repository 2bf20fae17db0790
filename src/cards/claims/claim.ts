/*
 * Shows the box from which a claim is sent, either a fixed word or a number of tricks within a
 * range. `parse` turns the record into `claim` and `kept`, and `draw` derives the whole box from
 * these, from `covering` and from the user's role. At bridge the total is chosen in the panel,
 * which hides the box while it is open; elsewhere the cover is lifted first and the total is
 * changed with the step buttons. After drawing or a change of layout, `checkOverlap` moves the box
 * away from the cards.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { readText } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { construct, hide, isVisible, makeVisible } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { hasSize, moved, overlap, type Rect } from '../layout/rects'
import { cardsKind } from '../tricks/cards-kind'
import { type ClaimRange, readClaim, type WordClaim, within } from './offer'
import { ClaimPanel } from './panel'

/** A double click on the cover must not send a claim. */
const UNCOVER_MS = 500
/**
 * The gap in pixels between the box and the cards it has been moved away from.
 */
const AIR = 4
const SAMPLE = '0???????!......'

/** The user's offer to end the play of a deal. */
export default class Claim {
  readonly holder = construct('.claimbox.claimposition.hidewhenminifyed.display_none')
  private readonly cover = construct('button.cover.chip {Claim}', () => this.uncover(), this.holder)
  /**
   * Must stand before the buttons below, which are put into it as they are created: less, total,
   * more.
   */
  private readonly subholder = construct('.claimoffer', this.holder)
  private readonly decreaseButton = this.stepButton('−', '{Less}', -1)
  private readonly offerButton = construct('button.offer.chip', () => this.send(this.offer), this.subholder)
  private readonly increaseButton = this.stepButton('+', '{More}', 1)
  private readonly panel: ClaimPanel
  private claim: WordClaim | ClaimRange | undefined
  /** The total on the button; it lasts for its deal. */
  private kept: number | undefined
  /**
   * While "lifting", both the cover and the offer are hidden, so there is nothing for a second
   * click to hit.
   */
  private covering: 'covered' | 'lifting' | 'open' = 'covered'
  private lastStr = ''
  /**
   * The offset applied now; `checkOverlap` takes it off to find where the box would lie without
   * it.
   */
  private shift = { x: 0, y: 0 }

  constructor(private readonly game: Game) {
    void cssInject('claim')
    this.panel = new ClaimPanel(game, total => this.send(total))
    // Opening the panel hid the box, so closing it has to draw the box again.
    game.scope.listen(this.panel.dialog, 'close', () => {
      this.draw()
      game.ext.auction_center?.checkShow?.()
    })
    game.scope.listen(game.areas.playArea, 'cardholder', () => game.idle(this.checkOverlap))
    game.areas.fastButtonsParent.append(this.holder)
    game.attachObject(this, 'claim')
  }

  get isVisible(): boolean {
    return this.panel.dialog.open
  }

  parse(value: unknown): void {
    const { game, panel } = this
    const text = env.DEBUG && env.hashParams.has('claimsample') ? SAMPLE : readText(value)
    // The same text told again changes nothing, so the user's total and the lifted cover survive
    // it.
    if (text === this.lastStr) return
    this.lastStr = text
    const isDeclarer = game.info.isbridge && game.contracts.contract?.declarer === game.seats.myPlace
    const claim = (this.claim = readClaim(text, isDeclarer))
    if (!claim || 'word' in claim) panel.close(claim ? 'claim' : 'noclaim')
    else {
      // No total yet means the first range of this deal: the cover is put back and `forget` is
      // booked for the deal's end.
      if (this.kept === undefined) {
        game.moments.deal.add(() => this.forget())
        this.covering = 'covered'
        panel.setPanelOffer()
        panel.close('prepare')
      } else log(`claim: keep ${this.kept}`)
      // A total chosen earlier in the deal goes before the suggested one, and is fitted to the new
      // range.
      this.kept = within(claim, this.kept ?? claim.suggested)
      panel.setRange(claim)
    }
    this.draw()
  }

  /** What an operator may claim for the declarer is no claim of theirs once they play, nor the other way round. */
  onrightschanged(): void {
    this.forget()
  }

  panelClaim(): void {
    if (!this.range) return
    this.panel.open()
    // Hidden here directly; `draw` keeps it hidden as long as the dialog is open.
    void hide(this.holder)
    this.game.ext.auction_center?.hide?.()
    this.game.say.needCheckObjects()
  }

  watchResize(): void {
    this.game.idle(this.checkOverlap)
  }

  'watch_layout:after'(): void {
    if (this.isVisible) this.panel.place()
    this.game.idle(this.checkOverlap)
  }

  private get range(): ClaimRange | undefined {
    return this.claim && 'minTricks' in this.claim ? this.claim : undefined
  }

  private get offer(): string | number | undefined {
    return this.claim && ('word' in this.claim ? this.claim.word : this.kept)
  }

  /** A player uncovers the claim with a button; an operator opens the panel from a menu. */
  private get hasCover(): boolean {
    const { roles, seats } = this.game
    return seats.isPlayer || !roles.canOperate
  }

  /**
   * Emptying the text as well as the total lets the same record be read afresh later, as the first
   * of its deal.
   */
  private forget(): void {
    this.parse('')
    this.kept = undefined
  }

  private send(offer: string | number | undefined): void {
    // Tests for undefined, because 0 is a total that can be claimed.
    if (offer !== undefined) void this.game.commands.send('claim', String(offer), { within: this.game.moments.deal })
  }

  private stepButton(sign: string, name: string, step: number): HTMLButtonElement {
    const modifyOffer = () => {
      // Fitted to the range, so a click at either end leaves the total where it is.
      if (this.range && this.kept !== undefined) this.kept = within(this.range, this.kept + step)
      this.draw()
    }
    return construct(`button.step.chip.round[aria-label=${name}] ${sign}`, modifyOffer, this.subholder)
  }

  private uncover(): void {
    const { game } = this
    if (game.info.isbridge) return void this.panelClaim()
    log('Uncover claim')
    this.covering = 'lifting'
    this.draw()
    game.scope.after(game.clock, UNCOVER_MS, () => {
      // A new deal may have put the cover back during the wait; the old timer must not open that
      // one.
      if (this.covering === 'lifting') this.covering = 'open'
      this.draw()
    })
  }

  private draw(): void {
    const { game, claim, range, cover, hasCover, offerButton } = this
    const total = this.kept ?? 0
    // The cover concerns a range alone; a word claim, or a user without a cover, has the offer
    // open at once.
    const covering = range && hasCover ? this.covering : 'open'
    cover.hidden = covering !== 'covered'
    this.subholder.hidden = covering !== 'open'
    // A word claim brings its own label. A total equal to the maximum reads as "all": with a
    // maximum of 5, the button shows 4 as a number but not 5.
    setContent(
      offerButton,
      claim && 'label' in claim ? claim.label : total === range?.maxTricks ? '{all}' : String(total),
    )
    offerButton.dataset.textstyle = !range ? '' : range.doubtful.has(total) ? 'bad' : 'good'
    offerButton.toggleAttribute('data-number', range !== undefined)
    // Steps make no sense when the range holds a single total.
    this.decreaseButton.hidden = this.increaseButton.hidden =
      !range || range.minTricks === range.maxTricks || game.info.isbridge
    this.decreaseButton.disabled = total === range?.minTricks
    this.increaseButton.disabled = total === range?.maxTricks
    // At bridge a total is chosen in the panel alone.
    const hasButtons = claim && (hasCover || !range || !game.info.isbridge)
    // An operator who is not playing gets no box for a range at bridge, but does get one for a
    // word claim.
    void makeVisible(this.holder, hasButtons && !this.isVisible)
    game.say.needCheckObjects()
    game.idle(this.checkOverlap)
  }

  /** Keeps the controls off the user's hand, and off an open hand on the right. */
  private readonly checkOverlap = (): void => {
    // An arrow function in a field, so that it can be handed to `idle` and still find this object.
    const { game, holder } = this
    const cards = cardsKind(game)
    if (!cards || !isVisible(holder)) return
    const { bottom, right } = game.view.bypos
    // Gives the hand's rectangle only when both boxes have a size and really overlap. The cards
    // themselves are measured if possible, otherwise their holder.
    const meeting = (seat: number | undefined, box: Rect) => {
      const hand = seat === undefined ? undefined : cards.holders.cardHolder[seat]
      const rect = hand && (cards.handCardsRect(seat!) ?? hand.holder.getBoundingClientRect())
      return rect && hasSize(rect) && hasSize(box) && overlap(rect, box) > 0 ? rect : undefined
    }
    // Measured without the present offset; otherwise a box already moved clear would seem to need
    // no shift and would jump back on the next check.
    const home = moved(holder.getBoundingClientRect(), -this.shift.x, -this.shift.y)
    const below = meeting(bottom, home)
    // With the cards' top at 580 and the box's bottom at 600, y is 580 - 600 - 4 = -24, so the box
    // rises by 24 pixels.
    const y = below ? Math.round(below.top - home.bottom - AIR) : 0
    // The hand on the right is tested against the box as already raised, and only when it lies
    // open.
    const beside = cards.holders.cardHolder[right ?? -1]?.isOpened() && meeting(right, moved(home, 0, y))
    const x = beside ? Math.round(beside.left - home.right - AIR) : 0
    this.shift = { x, y }
    // Claim controls among the move controls get the same offset, to stay in step with the box.
    for (const element of [
      holder,
      ...game.areas.playArea.querySelectorAll<HTMLElement>('.movecontrols > .claimposition'),
    ]) {
      element.style.transform = x || y ? `translate(${x}px, ${y}px)` : ''
    }
  }
}
