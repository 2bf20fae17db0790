import type { Clock } from '../../base/clock'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import type { Storage, StoredKeys } from '../../base/storage'
import type { SignInReply } from '../../core/state'
import { recordOf, textOf } from '../../gate/read'
import { NO_ANSWER } from '../chain'
import { type RememberedAccount, rememberedAccounts } from '../remembered'
import type { Field, Texts } from './fields'
import { STEPS, type StepName } from './steps'

/** What the form needs of the client around it. */
export interface LoginWorld {
  clock: Clock
  stored: Storage<StoredKeys>
  /** Sends a request; a reply that signs in has done so when it comes. */
  ask(request: object, action: 'signin' | 'signup' | 'remind'): Promise<SignInReply>
  /** The form shows something else now. */
  changed(): void
  /** The form has done its work. */
  done(): void
  tell(text: string): void
  /** A guest at a table, who would lose the seat to the new account. */
  isPlaying?(): boolean
}

const CODE_CHECK = 10_000

/** Signing in, signing up and asking for a forgotten password, step by step. It knows no page: the window draws it. */
export class LoginForm {
  step: StepName = 'signin'
  /** The account that was chosen from those that signed in on this device. */
  account: RememberedAccount | undefined
  /** The address that goes from step to step. */
  email = ''
  /** What is wrong, in words, by field name. */
  faults: Texts = {}
  isSending = false
  private isOpen = false
  /** Requests sent in the present step. */
  private sent = 0
  private stopCheck: End | undefined

  constructor(private readonly world: LoginWorld) {
    const { mode, phase, id } = recordOf(world.stored.json('signingUP'))
    this.email = textOf(id) ?? ''
    if (mode === 'signup') this.step = phase === 'confirmcode' && this.email ? 'confirmcode' : 'selectid'
  }

  get accounts(): readonly RememberedAccount[] {
    return rememberedAccounts(this.world.stored)
  }

  get isSigningUp(): boolean {
    return this.step === 'selectid' || this.step === 'confirmcode'
  }

  /** A sign-up that was begun comes back where it was; else the accounts of this device come first. */
  open(signup = false): void {
    this.isOpen = true
    const isUnderWay = this.isSigningUp && this.email !== ''
    if (signup && !isUnderWay) this.go('selectid')
    else if (!isUnderWay) this.go(this.accounts.length > 0 ? 'choose' : 'signin')
    else this.go(this.step)
  }

  closed(): void {
    this.isOpen = false
    this.storeSignUp()
  }

  go(step: StepName): void {
    if (step !== 'signin') this.account = undefined
    if (step !== this.step) {
      this.sent = 0
      this.stopCheck?.()
    }
    this.step = step
    this.faults = {}
    log(`Sign mode is ${step}`)
    this.storeSignUp()
    this.world.changed()
  }

  /** Signs in with an account of this device, of which only the password is asked, or with any other. */
  choose(uid?: string): void {
    this.account = this.accounts.find(account => account.uid === uid)
    this.go('signin')
  }

  /** A text was changed: what was wrong with it may be right now. */
  edit(name: string, text: string): void {
    if (name === 'newemail') this.email = text
    if (Object.keys(this.faults).length > 0) {
      this.faults = {}
      this.world.changed()
    }
    this.storeSignUp()
    // Most people type a code once and right.
    const isCode = this.step === 'confirmcode' && this.sent === 0 && !STEPS.confirmcode.fields[0]?.fault(text)
    if (isCode) void this.submit({ confirmcode: text })
  }

  async submit(texts: Texts): Promise<void> {
    if (this.isSending) return
    const { step } = this
    this.faults = this.faultsOf(texts)
    if (Object.keys(this.faults).length > 0) return this.world.changed()

    this.isSending = true
    this.sent++
    this.world.changed()
    const sending = this.send(texts)
    const { email } = this
    const reply = await sending
    this.isSending = false
    if (step !== this.step) return this.world.changed()
    this.faults = this.refusal(reply)
    if (Object.keys(this.faults).length > 0) return this.world.changed()
    // The letter went there, whatever was typed since.
    this.email = email
    this.next(reply)
  }

  /** What is asked for now: a chosen account is its own id. */
  private get fields(): readonly Field[] {
    return STEPS[this.step].fields.filter(({ name }) => name !== 'userid' || !this.account)
  }

  private faultsOf(texts: Texts): Texts {
    const faults = this.fields.map(({ name, fault }) => [name, fault(texts[name] ?? '')] as const)
    return Object.fromEntries(faults.filter((entry): entry is [string, string] => entry[1] !== undefined))
  }

  private send(texts: Texts): Promise<SignInReply> {
    const { ask } = this.world
    if (this.step === 'signin') return ask({ id: this.account?.uid ?? texts.userid, password: texts.psw }, 'signin')
    if (this.step === 'remind') return ask({ id: (this.email = texts.email ?? '') }, 'remind')
    if (this.step === 'confirmcode')
      return ask({ id: this.email, phase: 'confirmcode', code: texts.confirmcode }, 'signup')
    this.email = texts.newemail ?? ''
    return ask({ id: this.email, phase: 'selectid' }, 'signup')
  }

  /** The words of a refusal, at a field that is there: about the id at the first, all else at the last. */
  private refusal({ ok, error, errors = {} }: SignInReply): Texts {
    const { fields } = this
    const { id, ...others } = errors
    const isWordless = ok === false && !id
    const other = error ?? Object.values(others)[0] ?? (isWordless ? NO_ANSWER : undefined)
    return {
      ...(id && { [fields[0]?.name ?? '']: id }),
      ...(other && { [fields.at(-1)?.name ?? '']: other === NO_ANSWER ? '{Noanswertryagain}' : other }),
    }
  }

  private next({ newphase }: SignInReply): void {
    if (this.step === 'signin') this.finish()
    else if (this.step === 'remind') {
      this.world.tell(`{Remindersentto} ${this.email}`)
      this.go('signin')
    } else if (newphase === 'registered' || (this.step === 'confirmcode' && !newphase)) this.finish()
    else if (newphase) this.go(newphase === 'confirmcode' ? 'confirmcode' : 'selectid')
    else {
      this.go('confirmcode')
      this.checkLater()
    }
  }

  /** The person may confirm by the link in the letter, even in another browser. */
  private checkLater(): void {
    this.stopCheck = this.world.clock.after(CODE_CHECK, async () => {
      if (this.world.isPlaying?.()) return this.checkLater()
      const request = { id: this.email, phase: 'confirmcode', periodiccheck: true }
      const reply = await this.world.ask(request, 'signup')
      if (this.step !== 'confirmcode') return
      if (!reply.error && reply.long_token) this.finish()
      else this.checkLater()
    })
  }

  /** The form has nothing more to do: somebody has signed in, here or in another tab. */
  finish(): void {
    this.account = undefined
    // The next person at this device is not told it.
    this.email = ''
    this.stopCheck?.()
    this.step = 'signin'
    this.world.done()
  }

  /** A page that is loaded again in the middle of a sign-up goes on with it. */
  private storeSignUp(): void {
    const { step, email, world } = this
    if (this.isOpen && this.isSigningUp && email)
      world.stored.setJson('signingUP', { mode: 'signup', phase: step, id: email })
    else world.stored.remove('signingUP')
  }
}
