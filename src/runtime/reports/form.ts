import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { appInfo } from '../../base/phone-app'
import { Scope } from '../../base/scope'
import { person, session } from '../../gate/session'
import { hide } from '../kit/elements'
import { type BigWindow, getTopBigWindow, makeBigWindow, toast } from '../kit/windows'

const SHORTEST = 10

/** The window in which the user tells what went wrong. */
export class ReportForm {
  private readonly window: BigWindow
  private readonly area: HTMLTextAreaElement
  private readonly sendButton: HTMLButtonElement
  /** Whose text it is. What a guest has begun is that of the first who signs in. */
  private writer: string | undefined

  constructor() {
    const send = markup`<button type="button" name="ok" class="primary" data-nonplay>{Send}</button>`
    const cancel = markup`<button type="button" name="cancel" data-nonplay data-closeselect="cancel" data-closebyescape>{Cancel}</button>`
    this.window = makeBigWindow(
      { id: 'bugreport', title: '{Bugreport}', compact: true },
      markup`<textarea name="text" rows="${env.OZVENA ? 4 : 3}" minlength="${SHORTEST}" required autofocus mytouch="1"
          data-kbkeep="button[name=ok]" placeholder="{Briefmessage}"
          aria-label="{Briefmessage}"></textarea>
        <div class="buttons">
          <span class="version soft small">${versionLine()}</span>
          ${env.OZVENA ? [cancel, send] : [send, cancel]}
        </div>`,
    )
    this.window.classList.toggle('ozvena', env.OZVENA)
    this.area = this.window.querySelector('textarea')!
    this.sendButton = this.window.querySelector<HTMLButtonElement>('[name=ok]')!
    this.area.addEventListener('input', () => this.update())
    this.sendButton.addEventListener('click', () => this.submit())
    Bus.on('sessionchanged', () => (this.writer ??= person()))
  }

  get isOpen(): boolean {
    return this.window.open
  }

  /** The text that the user wants to send; undefined when they do not. */
  async ask(): Promise<string | undefined> {
    if (this.writer && this.writer !== session.uid) {
      this.clear()
      this.writer = undefined
    }
    this.writer ??= person()
    const asking = new Scope()
    asking.listen<KeyboardEvent>(window, 'keydown', event => this.onKey(event), { capture: true })
    this.update()
    const answer = await this.window.promiseShow()
    asking.end()
    return answer === 'ok' ? this.text : undefined
  }

  /** Empties the form once its text has arrived; what could not be sent is still there at the next try. */
  clear(sent = this.text): void {
    if (this.text !== sent) return
    this.area.value = ''
    this.update()
  }

  private get text(): string {
    return this.area.value.trim()
  }

  private update(): void {
    this.sendButton.disabled = this.text.length < SHORTEST
  }

  private submit(): void {
    if (this.text.length >= SHORTEST) {
      void hide(this.window, 'ok')
      return
    }
    toast('{Bugreportdetails}')
    this.area.focus()
  }

  private onKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, shiftKey, isComposing } = event
    if (isComposing || getTopBigWindow() !== this.window) return
    if (key === 'Escape') {
      void hide(this.window, 'cancel')
    } else if (key === 'Enter' && (ctrlKey || metaKey)) {
      if (this.sendButton.disabled) return
      this.submit()
    } else if (key === 'Enter' && !shiftKey && event.target === this.area && this.endsWithEmptyLine()) {
      this.submit()
    } else return
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  private endsWithEmptyLine(): boolean {
    return this.text !== '' && this.area.value.endsWith('\n')
  }
}

function versionLine(): string {
  const app = appInfo()
  return app ? `${app.string ?? app.version}${app.debug ? ' dbg' : ''}` : ''
}
