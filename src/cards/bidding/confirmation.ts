/*
 * Puts a bid before the user once more: a button that shows it, and a way to refuse. `ask` clears
 * what was there, opens a child scope of the game and fills the holder; where the bid can be
 * explained it adds a comment field, an alert box and key handling tied to that scope. Neither
 * answer hides the box by itself: that is left to `close`, which ends the scope and empties the
 * holder.
 */
import { markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { type Content, setContent } from '../../lang/phrases'
import { construct, html } from '../../runtime/kit/elements'
import { isShortcut } from '../../runtime/kit/shortcuts'
import { isTyping } from '../../runtime/shell/mode'
import type { Game } from '../../table/game'
import { pointerFine } from '../deck/media'

export interface Question {
  /** What the button shows, as a bid. */
  shown: string
  /** Shown instead of that. */
  text?: Content
  /** At bridge: the bid may be alerted and explained. */
  canExplain: boolean
  /**
   * Without `canExplain` the note is a fixed one: no alert and an empty comment.
   */
  onYes(note: { isAlert: boolean; comment: string }): void
  onNo(): void
}

const SUIT_SIGNS: Readonly<Record<string, string>> = { s: '♠\uFE0F', h: '❤\uFE0F', d: '🔶', c: '♣\uFE0F' }
const FOCUS_MS = 100

/** "5+ !s" becomes "5+ ♠️". */
const withSuitSign = (text: string) => text.replace(/!([shdc])$/i, (_, suit: string) => SUIT_SIGNS[suit.toLowerCase()]!)

/** The last question before a bid goes out. */
export class Confirmation {
  readonly holder = construct('.bidconfirm[hidden]')
  private asking: Scope | undefined

  constructor(private readonly game: Game) {}

  ask(question: Question): void {
    // A new question replaces the old one, whose buttons would otherwise stay in the holder and
    // whose key listener would go on answering.
    this.close()
    this.asking = this.game.scope.child()
    const yes = construct('button.yes.suitcode', this.holder)
    if (question.text) setContent(yes, question.text)
    else this.game.contracts.setContract(yes, question.shown)
    if (question.canExplain) this.askExplanation(question, yes, this.asking)
    else {
      yes.onclick = () => question.onYes({ isAlert: false, comment: '' })
      construct('button.no {No}', question.onNo, this.holder)
    }
    this.holder.hidden = false
  }

  close(): void {
    this.asking?.end()
    this.asking = undefined
    this.holder.hidden = true
    this.holder.replaceChildren()
  }

  private askExplanation({ onYes, onNo }: Question, yes: HTMLElement, scope: Scope): void {
    const { game, holder } = this
    html(
      markup`<input class="comment" placeholder="{Comment}" aria-label="{Comment}" maxlength="200" enterkeyhint="send"
          data-kbkeep=".bidconfirm > .no">
        <label class="check"><input type="checkbox">Alert</label>`,
      holder,
    )
    // Taken by position: the comment field must stay the first input of the markup and the
    // checkbox the second.
    const [comment, alert] = [...holder.querySelectorAll('input')] as [HTMLInputElement, HTMLInputElement]
    construct('button.no {Cancel}', onNo, holder)
    const send = () => onYes({ isAlert: alert.checked, comment: comment.value.trim() })
    yes.onclick = send
    comment.oninput = () => {
      const text = withSuitSign(comment.value)
      if (text !== comment.value) comment.value = text
    }
    if (pointerFine()) scope.after(game.clock, FOCUS_MS, () => comment.focus({ preventScroll: true }))

    const onKey = (event: KeyboardEvent) => {
      const { key, target } = event
      // While an input method composes, Enter and Space belong to it.
      if (!game.isActive || event.isComposing || key === 'Tab' || key === 'Shift') return
      if (target !== comment && (isTyping(target as Element) || !isShortcut(event, game.holder))) return
      // Space is a shortcut for the alert only until there is text; after that it is a character.
      // Any other key returns before `preventDefault`, so a letter pressed elsewhere moves the
      // focus and still lands in the field.
      if (key === 'Escape') onNo()
      else if (key === 'Enter') send()
      else if (key === ' ' && !comment.value) alert.checked = !alert.checked
      else return comment.focus({ preventScroll: true })
      event.preventDefault()
      event.stopPropagation()
    }
    // Capturing on the window handles the key before elements below see it.
    scope.listen(window, 'keydown', onKey, { capture: true })
  }
}
