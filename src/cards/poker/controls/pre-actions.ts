import { isRefusal } from '../../../gate/reply'
import { setContent } from '../../../lang/phrases'
import { construct, makeVisible } from '../../../runtime/kit/elements'
import type { Poker } from '../poker'
import type { PokerRoutes } from '../records'
import { checkBox } from './check-box'

/** The letters that offer a box; their capitals tick it. */
const BOXES = [
  { action: 'check', letters: 'kf', colour: 'fold', text: '{Poker_fold}' },
  { action: 'call', letters: 'cb', colour: 'call', text: '{Poker_call}' },
  { action: 'bet', letters: 'p', colour: 'raise', text: '{Poker_betpot}' },
]

/** Decisions made ahead of one's turn. */
export class PreActions implements PokerRoutes {
  readonly panel = construct('.poker-pre.display_none')
  private readonly boxes = BOXES.map(({ action, letters, colour, text }) => {
    const box = checkBox(`pre_${action}`, text, isOn => void this.send(action, isOn))
    box.label.setAttribute('pokercolor', colour)
    this.panel.append(box.label)
    return { ...box, letters: [...letters] }
  })
  private offer = ''

  constructor(private readonly poker: Pick<Poker, 'game' | 'seats'>) {}

  route_prebuttons(text: string): void {
    this.offer = text
    this.checkShown()
    for (const { input, letters } of this.boxes) {
      input.disabled = !letters.some(letter => text.toLowerCase().includes(letter))
      input.checked = letters.some(letter => text.includes(letter.toUpperCase()))
    }
    setContent(this.boxes[0]!.caption, /k/i.test(text) ? '{Poker_checkfold}' : '{Poker_fold}')
  }

  route_indeal = () => this.checkShown()
  onplacechanged = () => this.checkShown()

  private checkShown(): void {
    void makeVisible(this.panel, this.offer && this.poker.seats.iamindeal)
  }

  /**
   * "Call" at a bet of 20 says nothing of a raise to 900. When that was on its way already, the service has taken the
   * tick for an answer to it. Whoever folds does so to any bet of the deal.
   */
  private async send(action: string, isOn: boolean): Promise<void> {
    const { commands, moments, scope } = this.poker.game
    const within = action === 'check' ? moments.deal : moments.turn
    const reply = await commands.send('move', `pre.${action}.${Number(isOn)}`, { within })
    if (isRefusal(reply)) this.route_prebuttons(this.offer)
    else if (isOn && within.ended) void commands.send('move', `pre.${action}.0`, { within: scope })
  }
}
