/*
 * Asks a person how they want to sign in and gives the choice back as one word. The window is
 * built once in the constructor, and each call of ask resets its reason and its form before
 * showing it. A provider button carries its word in its markup, while the form goes through
 * submit, which calls the signIn function it was given and closes the window itself.
 */
import { APPLE, GOOGLE } from '../../accounts/login/marks'
import { systemClock } from '../../base/clock'
import { asWritten, markup } from '../../base/markup'
import type { End } from '../../base/scope'
import { setContent } from '../../lang/phrases'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'

/** Signs in, and gives the refusal if there is one. */
type SignIn = (credentials: { email: string; password: string }) => Promise<string | undefined>

const LONG_PRESS = 1500

/** Offers the providers. Reviewers of app stores, who have none, get a form by holding the heading. */
export class SignInWindow {
  private readonly window: BigWindow
  private readonly form: HTMLFormElement

  constructor(private readonly signIn: SignIn) {
    const hasApple = !/android/i.test(navigator.userAgent)
    this.window = makeBigWindow(
      { id: 'supa_auth_win', closebutton: true, compact: true },
      markup`<div class="column providers">
        <h2>{Login}</h2>
        <p hidden></p>
        <button type="button" data-closeselect="google">${GOOGLE}Google</button>
        ${hasApple && markup`<button type="button" data-closeselect="apple">${APPLE}Apple</button>`}
        <form name="reviewlogin" class="column" hidden>
          <input name="email" type="email" required autocomplete="username" placeholder="{Emailfield}" aria-label="{Emailfield}">
          <input name="password" type="password" required autocomplete="current-password" placeholder="{Password}"
            aria-label="{Password}">
          <button class="primary">{Login}</button>
        </form>
        <a href="/privacy" target="_blank" rel="noopener">{Privacypolicy}</a>
      </div>`,
    )
    this.form = this.window.querySelector('form')!
    this.form.onsubmit = event => {
      event.preventDefault()
      void this.submit()
    }
    this.revealByHolding(this.window.querySelector('h2')!)
  }

  /** "google", "apple", "review" after a sign-in by the form; anything else when the window was closed. */
  async ask(reason = ''): Promise<string> {
    await cssInject('hosted')
    const words = this.window.querySelector('p')!
    setContent(words, reason)
    words.hidden = !reason
    // A form revealed during an earlier ask, and left unused, would otherwise still be showing.
    this.form.hidden = true
    return this.window.promiseShow()
  }

  private revealByHolding(heading: HTMLElement): void {
    let stop: End | undefined
    heading.onpointerdown = () => {
      // A second press without a release in between would leave the first timer running with
      // nothing to stop it.
      stop?.()
      stop = systemClock.after(LONG_PRESS, () => (this.form.hidden = false))
    }
    // Letting go or sliding off after 900 ms stops the timer, so the form stays hidden; only 1500
    // ms on the heading reveals it.
    heading.onpointerup = heading.onpointerleave = heading.onpointercancel = () => stop?.()
  }

  private async submit(): Promise<void> {
    const { form } = this
    const fields = new FormData(form)
    // Only the email is trimmed, as spaces may belong to a password.
    const [email, password] = [String(fields.get('email')).trim(), String(fields.get('password'))]
    if (!email || !password) return
    const button = form.querySelector('button')!
    button.disabled = true
    const refusal = await this.signIn({ email, password })
    button.disabled = false
    if (refusal) return toast(asWritten(refusal))
    form.reset()
    form.hidden = true
    // HostedSignIn.authorize takes this word to mean that the sign-in is already done.
    await hide(this.window, 'review')
  }
}
