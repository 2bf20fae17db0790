/*
 * Offers the games of king as buttons, all made once in the constructor, each stored with the word
 * that allows it. `parse` then only hides groups and disables buttons by the fields of a record,
 * and a press hands the button's code to the bidding box to confirm.
 */
import { flagOf, limitOf } from '../../gate/read'
import { construct } from '../../runtime/kit/elements'
import type Bidbox from './bidbox'
import type { BidPanel } from './bidbox'
import { bidButton, wordButton } from './buttons'
import type { Fields } from './offer'

/**
 * The keys are both the codes that are confirmed and the words looked up in `mayplay`, and their
 * order is that of the buttons.
 */
const GAMES = {
  tricks: '{Tricks}',
  hearts: '❤\uFE0F',
  boys: '👦 {Boys}',
  girls: '👧 {Girls}',
  king: '👑 {King_game}',
  last2: '{Last2tricks}',
  eralash: '🥣 {Eralash}',
}

/** Ordering a game of king: a negative one, a trump suit, or a positive copy of a negative one. */
export class King implements BidPanel {
  readonly holder = construct('.kingpanel')
  private readonly negativeTitle = construct('.bidtitle {Negativegames}', this.holder)
  private readonly negative = construct('.kinggames', this.holder)
  private readonly trumps = construct('.bidrow.strains')
  private readonly positive = construct('.kinggames')
  private readonly bylast: HTMLElement
  /** Each button with the word of `mayplay` that allows it. */
  private readonly buttons = new Map<HTMLButtonElement, string>()

  constructor(private readonly bidbox: Pick<Bidbox, 'game' | 'confirm'>) {
    for (const [name, label] of Object.entries(GAMES)) {
      this.negative.append(this.gameButton(name, label))
      this.positive.append(this.gameButton(`plus_${name}`, label))
    }
    for (const suit of 'scdh') {
      // The four trumps share one word, so they are allowed or refused together.
      this.buttons.set(this.trumps.appendChild(bidButton(bidbox.game, suit, () => bidbox.confirm(suit))), '+tricks')
    }
    this.bylast = this.gameButton('bylast', '{Bylastcard}')
    this.holder.append(construct('.bidtitle {Positivegames}'), this.trumps, this.bylast, this.positive)
  }

  parse({ otbiv, zakaz, mayplay }: Fields): void {
    // Trumps and positive copies exclude each other: `games` shows the copies, anything else the
    // trumps.
    this.trumps.hidden = otbiv === 'games'
    this.positive.hidden = otbiv !== 'games'
    this.negativeTitle.hidden = this.negative.hidden = !flagOf(zakaz)
    this.bylast.hidden = flagOf(zakaz)
    const allowed = limitOf(mayplay)
    if (allowed) for (const [button, word] of this.buttons) button.disabled = !allowed.includes(word)
  }

  private gameButton(code: string, text: string): HTMLElement {
    const button = wordButton(code, text, () => this.bidbox.confirm(code, { text }))
    // `plus_girls` is looked up as `+girls`, while `girls` and `bylast` stay as they are.
    this.buttons.set(button, code.replace('plus_', '+'))
    return button
  }
}
