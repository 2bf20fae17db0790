import { setContent } from '../../../lang/phrases'
import { askConfirm } from '../../../runtime/kit/confirm'
import { construct } from '../../../runtime/kit/construct'
import { makeVisible } from '../../../runtime/kit/visibility'
import type { Cards } from '../cards'

interface Special {
  caption: string
  move: string
  /** Asked before the move is sent; true for the button's own text. */
  question?: string | true
  /** The move takes the place of a card, so the cards are no longer on offer. */
  endsInput?: true
}

const SPECIALS: Readonly<Record<string, Special>> = {
  change7: { caption: '⇅7', move: 'change7' },
  doezd: { caption: '🎯', move: 'doezd', question: '🎯 {Doezd}' },
  redeal: { caption: '{Redeal}', move: 'bid redeal' },
  remiz1000: { caption: '{Remiz1000}', move: 'remiz', question: true },
  beru: { caption: '{Itake}', move: 'bid beru', endsInput: true },
  hvatit: { caption: '{Hvatit}', move: 'bid hva', endsInput: true },
  four8: { caption: '{Four} 8', move: 'bid four8' },
}

/** Buttons for the moves that are no card; the offer of a move names those that apply. */
export class SpecialButtons {
  readonly specButtons = new Map<string, HTMLButtonElement>()

  constructor(private readonly view: Pick<Cards, 'game' | 'holders' | 'input'>) {}

  start(): void {
    const { game, holders, input } = this.view
    for (const [name, special] of Object.entries(SPECIALS)) {
      const home = name === 'change7' ? holders.pack.holder : game.areas.moveControls
      const button = construct('button.display_none.specialmove', () => void this.press(special, button), home)
      button.dataset.code = special.move.replace('bid ', '')
      this.specButtons.set(name, button)
    }
    game.areas.moveControls.append(input.doDropButton)
  }

  show(captions: ReadonlyMap<string, string> | undefined): void {
    for (const [name, button] of this.specButtons) {
      if (captions?.has(name)) setContent(button, captions.get(name) || SPECIALS[name]?.caption)
      makeVisible(button, captions?.has(name))
    }
  }

  private async press({ move, question, endsInput }: Special, button: HTMLElement): Promise<void> {
    const { game, input } = this.view
    const within = game.moments.offer('move', 'onemove')
    if (question && !(await askConfirm(`${question === true ? button.textContent : question}?`, within))) return
    if (endsInput) input.dropMove(move)
    else void game.commands.send('move', move, { within })
  }
}
