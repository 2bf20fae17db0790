import { log } from '../../base/log'
import { setContent, setLabel } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'

declare global {
  interface Window {
    /** The chat input that has the focus; a table keeps its layout meanwhile. */
    chatInputFocused?: HTMLInputElement | undefined
  }
}

export interface InputOwner {
  send(): void
  /** Backspace was pressed in the empty input; true when that dropped a recipient. */
  dropRecipient(): boolean
  /** `byHand`: the user has written or erased something. */
  changed(byHand: boolean): void
}

/** The line under a chat: to whom, the text, and the button that sends it. */
export class InputLine {
  readonly element = construct('.inputfield')
  private readonly field = construct('.chat_field', this.element)
  readonly recipient = construct('button.recipient[type=button]', this.field)
  readonly input = construct(
    'input.chat_input.mytouch[name=message][dir=auto][autocomplete=off][enterkeyhint=send]',
    this.field,
  )
  /** Says what the placeholder behind the text says. */
  readonly heading = construct('span.chat_heading[aria-hidden=true]', this.field)
  readonly button = construct('button.chat_send.default[type=button]', this.element)

  constructor(private readonly owner: InputOwner) {
    const { input, button, recipient } = this
    recipient.hidden = button.disabled = true
    Object.assign(input, { placeholder: '...', mytouch: true })
    setLabel(input, '{Message}', 'aria-label')
    setLabel(button, '{Send}', 'aria-label')
    setContent(button, icon('send'))
    button.onclick = () => owner.send()
    // A phone's keyboard stays up for the next line.
    button.onmousedown = event => event.preventDefault()
    input.addEventListener('input', () => this.changed(true))
    input.addEventListener('keydown', event => this.pressed(event))
    input.addEventListener('focus', () => {
      log('chatInputFocus')
      window.chatInputFocused = input
    })
    input.addEventListener('blur', () => {
      log('chatInputBlur')
      if (window.chatInputFocused === input) window.chatInputFocused = undefined
    })
  }

  get text(): string {
    return this.input.value
  }

  set text(text: string) {
    this.input.value = text
    this.changed(false)
  }

  /** Puts a text in for the user to go on with. */
  offer(text: string): void {
    this.text = text
    this.input.focus()
    this.input.setSelectionRange(text.length, text.length)
  }

  private changed(byHand: boolean): void {
    this.button.disabled = !this.text.trim()
    this.owner.changed(byHand)
  }

  private pressed(event: KeyboardEvent): void {
    if (event.isComposing) return
    if (event.key === 'Enter') this.owner.send()
    // Whoever holds the key to erase a private line means to write it anew, to the same person.
    else if (event.key !== 'Backspace' || event.repeat || this.text || !this.owner.dropRecipient()) return
    event.stopPropagation()
    event.preventDefault()
  }
}
