/*
 * Fills the panel from a record and passes each press to the bidding box. In the phase `order` it
 * lists the contracts from the lowest allowed one up; in other phases it shows what was said and a
 * button for each word on offer. Both ways refill the same three rows, so nothing of the previous
 * phase remains.
 */
import { markup } from '../../base/markup'
import { numberOf, textOf, wordsOf } from '../../gate/read'
import { type Content, setContent } from '../../lang/phrases'
import { construct, html } from '../../runtime/kit/elements'
import type Bidbox from './bidbox'
import type { BidPanel } from './bidbox'
import { wordButton } from './buttons'
import type { Fields } from './offer'
import { actionHtml, bidHtml, STEPS, stepCode, stepIndex } from './prefa-contracts'

export { Kitapi } from './kitapi'
export { contractHtml } from './prefa-contracts'

/** Greek preferans in the bidding box: the words of the bidding, the order, and the answers of the defence. */
export default class PrefaBox implements BidPanel {
  readonly holder = construct('.prefapanel')
  private readonly info = construct('.prefainfo.hideempty', this.holder)
  private readonly steps = construct('.prefasteps.hideempty', this.holder)
  private readonly asoi = html(markup`<label class="check"><input type="checkbox">{Prefa_asoi}</label>`, this.holder)!
  private readonly asoiBox = this.asoi.querySelector('input')!
  private readonly actions = construct('.bidrow.extras.hideempty', this.holder)

  constructor(private readonly bidbox: Pick<Bidbox, 'game' | 'bid'>) {}

  parse(record: Fields): void {
    // A tick left from an earlier order must not slip into the next one.
    this.asoiBox.checked = false
    this.asoi.hidden = record.phase !== 'order' || !numberOf(record.asoi)
    if (record.phase === 'order') this.offerSteps(record)
    else this.offerWords(record)
  }

  private offerWords(record: Fields): void {
    const said = textOf(record.phase === 'bid' ? record.last : record.contract)
    // Only a bid has a speaker to name; a missing holder becomes seat -1.
    const nick = record.phase === 'bid' && this.bidbox.game.seats.getPlayer(numberOf(record.holder) ?? -1)?.nick
    setContent(this.info, said ? actionHtml(said) : '')
    if (said && nick) construct('small.speaker', this.info).textContent = ` ${nick}`
    this.steps.replaceChildren()
    this.actions.replaceChildren(...wordsOf(record.actions).map(code => this.action(code, actionHtml(code))))
  }

  private offerSteps({ min, solo }: Fields): void {
    // A missing or unreadable `min` gives -1, which is raised to step 0, so all contracts are
    // offered.
    const first = Math.max(0, stepIndex(textOf(min) ?? ''))
    setContent(this.info, '{Prefa_order}')
    // Empty cells keep every strain in its column.
    this.steps.replaceChildren(...Array.from({ length: first % 5 }, () => construct('span')))
    // With `min` "7H" the first step is 8: three empty cells, then 17 buttons for steps 8 to 24.
    for (let step = first; step < STEPS; step++) {
      const code = stepCode(step)
      // The box is read when the button is pressed, so ticking it later still counts: "order:8S"
      // becomes "order:A8S".
      const order = () => void this.bidbox.bid(`order:${this.asoiBox.checked ? 'A' : ''}${code}`, 'prefa')
      this.steps.append(wordButton(code, bidHtml(code), order))
    }
    // The label names the lowest contract allowed, but the code sent is the bare word `solo`.
    this.actions.replaceChildren(...(solo ? [this.action('solo', actionHtml(`{Prefa_solo} ${stepCode(first)}`))] : []))
  }

  private action(code: string, label: Content): HTMLElement {
    return wordButton(code, label, () => void this.bidbox.bid(code, 'prefa'))
  }
}
