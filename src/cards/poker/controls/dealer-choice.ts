/*
 * Lets the dealer put a game together from rule buttons and a two-flops box. `route_move` shows
 * the panel and restores a starting choice; after that each rule or box change passes through
 * `choose`, which keeps the box, the button text, both storages and the service in step. The go
 * button sends only `gochoice`, so it relies on the `prechoice` that went before it.
 */
import { markup } from '../../../base/markup'
import { stored, tabStored } from '../../../base/storage'
import { setContent } from '../../../lang/phrases'
import { construct, makeVisible } from '../../../runtime/kit/elements'
import type { Game } from '../../../table/game'
import type { PokerMove, PokerRoutes } from '../records'
import { checkBox } from './check-box'
import { type Choice, describeChoice, FIRST_CHOICE, readChoice, ruleText } from './game-choice'

declare module '../../../base/storage' {
  interface StoredKeys {
    poker_dealerchoice: string
  }
  interface TabKeys {
    poker_dealerchoice: string
  }
}

const RULES = { 'FL-H': 'FLH', 'NL-H': 'NLH', O: 'PLO', 'O-HILO': 'Hi/Lo', O5: 'PLO-5', SD: 'SD' }

/** The panel in which the dealer chooses the next game. */
export class DealerChoice implements PokerRoutes {
  readonly panel = construct('.poker-choice.display_none')
  private readonly twoFlops = checkBox('select_twoflops', '{Twoflops}', twoFlops =>
    this.choose({ ...this.choice, twoFlops }),
  )
  private readonly go = construct(
    'button[name=select_go][pokercolor=call]',
    () => void this.game.commands.send('move', 'gochoice'),
  )
  private choice = FIRST_CHOICE

  constructor(private readonly game: Pick<Game, 'commands'>) {
    const rules = construct('.poker-fast', this.panel)
    for (const [rule, text] of Object.entries(RULES)) {
      // A key becomes text for `readChoice`: 'O-HILO' is read as 'O HILO', which turns NL H into
      // PL O Hi/Lo. A limit that the key leaves out comes from the current choice.
      construct(`button[name=selectrule_${rule}] ${text}`, rules, () =>
        this.choose(readChoice(rule.replace('-', ' '), this.choice)),
      )
    }
    construct('.poker-go', this.panel).append(this.twoFlops.label, this.go)
  }

  route_move(move: PokerMove | undefined): void {
    void makeVisible(this.panel, move?.dochoice)
    if (!move?.dochoice) return
    const text = tabStored.get('poker_dealerchoice') || move.lastchoice || stored.get('poker_dealerchoice') || 'NL'
    // The box overrides an x2 in the restored text. `choose` also sends a `prechoice` here, before
    // the dealer has clicked anything.
    this.choose({ ...readChoice(text, this.choice), twoFlops: this.twoFlops.input.checked })
  }

  private choose(choice: Choice): void {
    const rule = ruleText(choice)
    this.choice = choice
    this.twoFlops.input.checked = choice.twoFlops
    setContent(this.go, markup`${rule}<small>${describeChoice(choice)}</small>`)
    stored.set('poker_dealerchoice', rule)
    tabStored.set('poker_dealerchoice', rule)
    void this.game.commands.send('move', `prechoice ${rule}`)
  }
}
