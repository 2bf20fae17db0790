import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { asWritten, type Markup, markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { bridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { stored, tabStored } from '../../base/storage'
import { isGuestPlaying } from '../../core/core'
import { recordOf, textOf } from '../../gate/read'
import { isGuest } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, bigInfo, makeBigWindow, toast } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { setSpinner } from '../../runtime/waiting'
import { signInChain } from '../live'
import { providerAddress } from '../provider'
import type { RememberedAccount } from '../remembered'
import { fieldMarkup, focusField, readFields, showFaults, type Texts } from './fields'
import { LoginForm } from './form'
import { GOOGLE } from './marks'
import { STEPS, type StepName } from './steps'

/** Controls of the window by the name in their `data-go`. */
type Go = StepName | 'google' | 'other'

/** The one window for signing in, signing up and forgotten passwords: it draws the form and tells it what was typed. */
export class LoginWindow {
  private readonly form: LoginForm
  private readonly window: BigWindow
  private readonly element = document.createElement('form')
  /** The step that the window shows, to tell a new one from a change within it. */
  private drawn = ''
  /** The showing that lasts: whoever asks meanwhile waits for its end too. */
  private opened: Promise<void> | undefined

  constructor() {
    this.window = makeBigWindow({ repeatid: 'loginform', title: '{Authorization}', simple: true, compact: true })
    this.form = new LoginForm({
      clock: systemClock,
      stored,
      ask: (request, action) => {
        // Who has given up waiting and plays as a guest keeps the seat.
        const knewSeat = isGuestPlaying()
        const isWanted = () => !isGuestPlaying() || (knewSeat && this.window.open)
        return signInChain.request(request, action, isWanted)
      },
      changed: () => this.draw(),
      done: () => void hide(this.window),
      tell: text => toast(text, 'long'),
      isPlaying: isGuestPlaying,
    })
    Bus.on('loggedin', () => isGuest() || this.form.finish())
    this.element.className = 'login'
    this.element.noValidate = true
    this.element.addEventListener('submit', () => void this.form.submit(readFields(this.element)))
    this.element.addEventListener('input', ({ target }) => {
      if (target instanceof HTMLInputElement) this.form.edit(target.name, target.value)
    })
    this.element.addEventListener('keydown', event => {
      if (event.key === ' ' && event.target instanceof HTMLInputElement) event.preventDefault()
    })
    this.element.addEventListener('click', event => this.clicked(event))
  }

  get isSigningUp(): boolean {
    return this.form.isSigningUp
  }

  /** Resolves when the window is closed, by a person who has signed in or by one who would rather not. */
  open(signup = false): Promise<void> {
    this.opened ??= this.show(signup).finally(() => {
      this.opened = undefined
    })
    return this.opened
  }

  private async show(signup: boolean): Promise<void> {
    if (signup && this.refusesNewPeople()) return
    await cssInject('login')
    this.drawn = ''
    this.form.open(signup)
    await this.window.promiseShow()
    this.form.closed()
    // No password stays behind in a closed window.
    this.element.replaceChildren()
  }

  private clicked({ target }: Event): void {
    const control = target instanceof Element ? target.closest<HTMLElement>('[data-go], [data-account]') : null
    if (!control) return
    const { go, account } = control.dataset as { go?: Go; account?: string }
    if (account) this.form.choose(account)
    else if (go === 'google') signInWithGoogle()
    else if (go === 'other') this.form.choose()
    else if (go && !(go === 'selectid' && this.refusesNewPeople())) {
      const { userid = '' } = readFields(this.element)
      if (go === 'remind' && userid.includes('@')) this.form.email = userid
      this.form.go(go)
    }
  }

  /** Where people come by invitation only, the window tells them so. */
  private refusesNewPeople(): boolean {
    if (!env.EXTERNALDOMAIN || !signInChain.isSignupClosed) return false
    const picture = textOf(recordOf(env.domainData?.team).picture) || 'professor'
    bigInfo({ text: '{Biginfo_needaninvitationcodetoregister}', picture })
    return true
  }

  private draw(): void {
    const { step, account } = this.form
    const shown = `${step} ${account?.uid}`
    if (shown !== this.drawn) {
      this.drawn = shown
      this.window.setWinBody({ title: STEPS[step].title })
      this.element.dataset.signmode = step
      const seatNote = isGuestPlaying() && markup`<p class="soft">{Guestlosesseat}</p>`
      setContent(this.element, markup`${seatNote}${this.markup()}`)
      this.window.querySelector('.winbody')?.replaceChildren(this.element)
    }
    this.drawState()
    if (this.window.open && !this.form.isSending) focusField(this.element)
  }

  /** What changes within a step: words at the fields, and whether an answer is awaited. */
  private drawState(): void {
    const { faults, isSending } = this.form
    showFaults(this.element, faults)
    const ok = this.element.querySelector<HTMLButtonElement>('button.default')
    if (!ok) return
    setSpinner(ok, isSending)
    ok.disabled = isSending
  }

  private markup(): Markup {
    const { step, account, accounts, email } = this.form
    if (step === 'choose') return markup`${accounts.map(accountButton)}${otherWays()}`
    if (env.VIZIDOVOVADI && step === 'selectid') return markup`<p>{Signupclosed}</p>${links(step)}`
    const { fields, ok } = STEPS[step]
    const values: Texts = { userid: email || stored.get('lastlogin') || '', email, newemail: email }
    return markup`${account && chosenAccount(account)}
      ${step === 'confirmcode' && markup`<p class="sentto">{Confirmcodesentto} <b>${asWritten(email)}</b></p>`}
      ${fields.filter(({ name }) => name !== 'userid' || !account).map(field => fieldMarkup(field, values[field.name]))}
      <button type="submit" class="default">${ok}</button>
      ${step === 'signin' && googleLine()}${links(step, account)}`
  }
}

const accountLine = ({ uid, showname, subname }: RememberedAccount): Markup =>
  markup`<ozu-person data-id="${uid}" data-size="40" data-caption="none" data-noinfo="1"></ozu-person>
    <span class="who"><b class="ellipsis">${asWritten(showname ?? subname)}</b><span class="ellipsis soft small">${asWritten(subname)}</span></span>`

const accountButton = (account: RememberedAccount): Markup =>
  markup`<button type="button" class="account" data-account="${account.uid}">${accountLine(account)}${icon('right')}</button>`

/** The account whose password is asked; password managers find its name in the hidden field. */
const chosenAccount = (account: RememberedAccount): Markup =>
  markup`<div class="account chosen">${accountLine(account)}</div>
    <input type="text" name="hiddenid" autocomplete="username" value="${asWritten(account.showname ?? account.uid)}" hidden>`

const otherWays = (): Markup =>
  markup`<button type="button" class="control other" data-go="other">{Anotheraccount}</button>${googleLine()}
    ${links('choose')}`

const link = (go: Go, text: string): Markup =>
  markup`<button type="button" class="control link" data-go="${go}">${text}</button>`

/** The ways out of a step, under everything else. */
function links(step: StepName, account?: RememberedAccount): Markup {
  const takesNewPeople = !signInChain.isSignupClosed || env.EXTERNALDOMAIN
  const shown = {
    choose: [takesNewPeople && link('selectid', '{Iamnewuser}')],
    signin: [
      link('remind', '{Forgotpassword}'),
      account ? link('other', '{Anotheraccount}') : takesNewPeople && link('selectid', '{Iamnewuser}'),
    ],
    remind: [link('signin', '{Back}')],
    selectid: [link('signin', '{Ihaveanaccount}')],
    confirmcode: [link('selectid', '{Back}')],
  }[step]
  const bug =
    slot('callBugReport') &&
    markup`<button type="button" class="control bug" data-action="bugreport"
    aria-label="{Bugreport}">${icon('bug')}</button>`
  return markup`<div class="ways">${shown}${bug}</div>`
}

const googleLine = (): Markup | false =>
  !env.isTauri &&
  Boolean(coreParams().webClientId || bridge()?.signInWithGoogle) &&
  markup`<button type="button" class="google" data-go="google">${GOOGLE}{Signinwithgoogle}</button>`

function signInWithGoogle(): void {
  log('Auth: to the sign-in of Google')
  const native = bridge()?.signInWithGoogle
  const address = native ? undefined : providerAddress(tabStored, location.origin)
  if (address) location.assign(address)
  else native?.()
}

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** The phone's own sign-in with the provider; its reply comes to the sign-in by itself. */
    signInWithGoogle?(): void
  }
}
declare module '../../base/storage' {
  interface StoredKeys {
    /** What to offer as the id; pages around the client may write it. */
    lastlogin: string
  }
}

let only: LoginWindow | undefined

/** The window is made on first use and kept. */
export const loginForm = (): LoginWindow => (only ??= new LoginWindow())
