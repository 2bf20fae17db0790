/*
 * Shows the belote auction and sends the finished call. `parse` starts a new `BazarChoice` for
 * each record, and every button or checkbox goes through `press`, which either hands a code to the
 * box or calls `update`. `update` redraws everything from the choice, so the elements hold no
 * state of their own that counts.
 */
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { flagOf, textOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { construct, html } from '../../runtime/kit/elements'
import { BazarChoice, type BazarPress } from './bazar-choice'
import type Bidbox from './bidbox'
import type { BidPanel } from './bidbox'
import { bidButton, markChosen, wordButton } from './buttons'
import type { Fields } from './offer'

const SUITLESS: Readonly<Record<string, string>> = { n: '{nt}', a: '{alltrumps_}' }

/** The auction of belote and its coinche variants: a strain, a level on a stepper, and the calls above them. */
export class Bazar implements BidPanel {
  readonly holder = construct('.bazarpanel')
  /**
   * An empty choice stands in until the first record, so that presses and drawing have something
   * to read.
   */
  choice = new BazarChoice({})
  /**
   * The fields run in the order written, and each row appends itself to the holder: moving one
   * moves it on the screen, and a button needs its row first.
   */
  private readonly suitRow = construct('.bidrow.strains', this.holder)
  private readonly stepper = construct('.bidrow.stepper', this.holder)
  private readonly minus = this.button('-', '−', this.stepper)
  private readonly bidButton = this.button('bid', '', this.stepper)
  private readonly plus = this.button('+', '+', this.stepper)
  private readonly specials = construct('.bidrow', this.holder)
  private readonly capot = this.button('capot', '{Coinche_capot}', this.specials)
  private readonly generale = this.button('generale', '{Coinche_generale}', this.specials)
  private readonly calls = construct('.bidrow.extras', this.holder)
  private readonly double = this.button('double', 'X', this.calls)
  private readonly kapo = html(markup`<label class="check"><input type="checkbox">{kapo}</label>`, this.calls)!
  private readonly kapoBox = this.kapo.querySelector('input')!
  private readonly suits = new Map<string, HTMLElement>()

  constructor(private readonly bidbox: Pick<Bidbox, 'game' | 'bid'>) {
    for (const suit of 'scdhna') {
      const button = bidButton(bidbox.game, suit, () => this.press({ suit }), 'compact')
      this.suits.set(suit, this.suitRow.appendChild(button))
    }
    this.button('pass', '{pass}', this.calls)
    this.bidButton.classList.add('suitcode', 'yes')
    this.minus.classList.add('step')
    this.plus.classList.add('step')
    // The checkbox only reports the press; `update` then sets its mark from the choice, which may
    // have kept the kapo.
    this.kapoBox.onchange = () => this.press('kapo')
  }

  parse(record: Fields): void {
    this.choice = new BazarChoice(record)
    const suit = env.LOCALTEST && textOf(record.onlysuit)
    // Goes through the choice rather than a field, so the level is brought to the floor of that
    // suit as with a real press.
    if (suit) this.choice.press({ suit })
    this.update()
  }

  private button(what: BazarPress & string, label: string, row: HTMLElement): HTMLButtonElement {
    return row.appendChild(wordButton(what, label, () => this.press(what)))
  }

  private press(what: BazarPress): void {
    const code = this.choice.press(what)
    // No redraw is needed after a bid: the box closes and gives this panel an empty record.
    if (code) void this.bidbox.bid(code, 'bazarbid')
    else this.update()
  }

  private update(): void {
    const { choice } = this
    const { params, nobid, suit = '', confirm } = choice
    this.suitRow.hidden = nobid
    for (const [each, button] of this.suits) {
      // The flag removes both no trumps and all trumps, the two keys of `SUITLESS`.
      button.hidden = each in SUITLESS && flagOf(params.nosuitless)
      markChosen(button, each === suit)
    }
    for (const name of ['capot', 'generale'] as const) {
      this[name].hidden = nobid || !flagOf(params[name])
      markChosen(this[name], choice.special === name)
    }
    this.specials.hidden = this.capot.hidden && this.generale.hidden
    this.double.hidden = !params.double
    setContent(this.double, this.doubleText())
    // The checkbox is shown only where kapo is a free choice: not when it is forced, not in
    // coinche, and not while a call waits.
    this.kapo.hidden = Boolean(confirm) || nobid || choice.mustkapo || choice.coinche
    this.kapoBox.checked = choice.kapo

    const text = this.bidText()
    // A waiting pass or double has a text even where `nobid` is set, so this row comes back to
    // serve as its confirmation.
    this.stepper.hidden = !text
    this.minus.disabled = !choice.canLower
    this.plus.disabled = !choice.canRaise
    // A waiting call needs no strain; a contract does, as `contract` gives nothing without one.
    this.bidButton.disabled = !confirm && !suit
    this.bidButton.dataset.suit = confirm ? '' : suit
    // The two suitless strains are written out, "9 {nt}" for 'n' at 9. A suit is passed on through
    // `data-suit` instead.
    setContent(this.bidButton, confirm || !SUITLESS[suit] ? text : `${text} ${SUITLESS[suit]}`)
  }

  private doubleText(): string {
    const { params, coinche } = this.choice
    const isRedouble = params.double === 'XX'
    if (!coinche) return isRedouble ? 'XX' : 'X'
    // Builds the phrase key from two choices: 'XX' with `nosuitless` gives {Coinche_surcontre},
    // 'X' without it gives {Coinche_coinche}.
    return `{Coinche_${isRedouble ? 'sur' : ''}${flagOf(params.nosuitless) ? 'contre' : 'coinche'}}`
  }

  /** Without the strain; empty when there is nothing to bid. */
  private bidText(): string {
    const { confirm, special, hasStepper, kapo, value, params } = this.choice
    if (confirm) return confirm === 'pass' ? '{pass}' : this.doubleText()
    if (special) return `{Coinche_${special}}`
    if (!hasStepper) return ''
    // Only the display is multiplied: with `x10` a value of 9 reads "90", while the code sent
    // still carries 9. Kapo shows its extra level unmultiplied, "{kapo}+2", or "{kapo}" alone at
    // zero.
    return kapo ? `{kapo}${value ? `+${value}` : ''}` : String(value * (flagOf(params.x10) ? 10 : 1))
  }
}
