/*
 * Carries one exchange with the assistant at a time, from a question or a wanted hint to the shown
 * answer. Both ways check isBusy and then meet in wait(), which shows the typing dots, hands the
 * answer to a callback and turns its suggestions into buttons. A pressed button calls ask() with
 * its own text, and so begins the next exchange.
 */
import { session } from '../../gate/session'
import { construct } from '../../runtime/kit/elements'
import { type Answer, assist } from './assist'

/** What is shown of an answer as a line. */
export type Said = Pick<Answer, 'text' | 'html' | 'linked'>

/** A conversation with the assistant under a list of lines: the wait for an answer, and what to ask next. */
export class AssistantTalk {
  private isWaiting = false
  private readonly chips = construct('.assist_suggestions')

  constructor(
    private readonly list: { element: HTMLElement; follow(): void },
    private readonly showQuestion: (text: string) => void,
    private readonly showAnswer: (answer: Said) => void,
  ) {}

  get isBusy(): boolean {
    return this.isWaiting || assist.busy
  }

  async ask(question: string): Promise<void> {
    if (this.isBusy) return
    this.suggest([])
    this.showQuestion(question)
    await this.wait(assist.ask(question), this.showAnswer)
  }

  async hint(show: (answer: Said) => void): Promise<void> {
    if (!this.isBusy && assist.hintWanted()) await this.wait(assist.hint(), show)
  }

  suggest(questions: readonly string[]): void {
    this.chips.replaceChildren()
    if (questions.length === 0) {
      this.chips.remove()
      return
    }
    for (const question of questions) {
      construct('button[type=button]', this.chips, () => void this.ask(question)).textContent = question
    }
    // Appending puts the buttons below the last line, also when they stood higher before.
    this.list.element.append(this.chips)
    this.list.follow()
  }

  private async wait(coming: ReturnType<typeof assist.hint>, show: (answer: Said) => void): Promise<void> {
    this.isWaiting = true
    // Kept from before the wait: if somebody else is signed in when the answer comes, they must
    // not see it.
    const asker = session.uid
    const thinking = construct('.assist_typing[role=status][aria-label=…]', this.list.element)
    thinking.append(...[1, 2, 3].map(() => construct('span')))
    this.list.follow()
    const answer = await coming
    thinking.remove()
    // Freed before the answer is looked at, so that one which is dropped does not block the next
    // question.
    this.isWaiting = false
    if (!answer || 'busy' in answer || session.uid !== asker) return
    const { text, html, linked, suggestions } = answer
    show({ text, html, linked })
    this.list.follow()
    this.suggest(suggestions)
  }
}
