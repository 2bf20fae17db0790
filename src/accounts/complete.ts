import { Bus } from '../base/bus'
import { asWritten, markup } from '../base/markup'
import { withApostrophes } from '../base/text'
import { API } from '../core/commands/api'
import { core, type SignInInfo } from '../core/state'
import { User } from '../core/users/user'
import { flagOf, recordOf, textOf } from '../gate/read'
import { session } from '../gate/session'
import { localizePlain } from '../lang/phrases'
import { hide } from '../runtime/kit/elements'
import { makeBigWindow } from '../runtime/kit/windows'
import { cssInject } from '../runtime/styles'
import { setSpinner } from '../runtime/waiting'
import { signInChain } from './live'
import { type Field, fieldMarkup, focusField, readFields, showFaults } from './login/fields'

type Choice = 'nick' | 'password' | 'showname'

const FORMS: Readonly<Record<Choice, RegExp>> = {
  nick: /^[a-z\dа-я_]{4,12}$/i,
  password: /^\S{6,30}$/,
  showname: /^[^'"`]{2,32}$/,
}

const field = (name: Choice, label: string, rules: string, autocomplete: AutoFill, maxlength: number): Field => ({
  name,
  label,
  autocomplete,
  maxlength,
  type: name === 'password' ? 'password' : 'text',
  fault: text => (FORMS[name].test(text) ? undefined : rules),
})

/** What a new account may still have to choose, in the order in which it is asked. */
const CHOICES: readonly Field[] = [
  field('nick', '{Yournick}', '{Nickrules}', 'username', 12),
  field('password', '{Newpassword}', '{Passwordrules}', 'new-password', 30),
  field('showname', '{Yourname}', '{Namerules}', 'name', 32),
]

let asking: Promise<void> | undefined

export const isIncomplete = (): boolean => missing() !== undefined

const isNeeded = (name: string) => flagOf(recordOf(core.auth.needselect)[name])

const missing = () => CHOICES.find(({ name }) => isNeeded(name))

/**
 * Asks for what the account lacks, one thing after the other, until it is complete or the person has had enough. Whoever
 * wants that meanwhile waits for the end too.
 */
export function completeAccount(mayLeave = false): Promise<void> {
  asking ??= askForAll(mayLeave).finally(() => (asking = undefined))
  return asking
}

async function askForAll(mayLeave: boolean): Promise<void> {
  await cssInject('login')
  for (let choice = missing(); choice; choice = missing()) if (!(await ask(choice, mayLeave))) break
}

/** Whether the choice was made. */
async function ask(choice: Field, mayLeave: boolean): Promise<boolean> {
  const { id, uid = '' } = core.auth
  const window = makeBigWindow(
    { repeatid: `select${choice.name}`, title: '{Pleasecompleteregistration}', simple: true, compact: true },
    markup`<form class="login" novalidate>
      <input type="text" autocomplete="username" value="${asWritten(id ?? uid)}" hidden>
      ${choice.name !== 'showname' && markup`<p>${choice.name === 'nick' ? '{Selectnick}' : '{Setpassword}'}: <b>${asWritten(id ?? uid)}</b></p>`}
      ${fieldMarkup(choice)}<button type="submit" class="default">{Ok}</button>
      ${mayLeave && markup`<button type="button" class="control link" data-closeselect="signout">{Signout}</button>`}
    </form>`,
  )
  const form = window.querySelector('form')!
  form.onsubmit = async () => {
    const typed = readFields(form)[choice.name] ?? ''
    const text = choice.name === 'showname' ? withApostrophes(typed) : typed
    const fault = choice.fault(text) ?? (await store(choice.name, text, form.querySelector('button.default')!))
    showFaults(form, fault ? { [choice.name]: fault } : {})
    if (fault) focusField(form)
    else void hide(window, 'chosen')
  }
  form.oninput = () => showFaults(form, {})
  const stopListening = Bus.on('checkmyself', () => isNeeded(choice.name) || void hide(window, 'chosen'))
  const answer = await window.promiseShow()
  stopListening()
  if (answer === 'signout') Bus.fire('signout')
  return answer === 'chosen'
}

/** Gives what is wrong, in words. */
async function store(name: string, text: string, button: HTMLButtonElement): Promise<string | undefined> {
  setSpinner(button, true)
  button.disabled = true
  const reply = await API('/setmydata', { data: { [name]: text } }, 'internal')
  setSpinner(button, false)
  if (!reply?.ok) return textOf(reply?.error) || localizePlain('{Noanswertryagain}')
  const uid = textOf(reply.uid) ?? session.uid
  const info = recordOf(reply.info)
  void User.update({ ...info, uid })
  const { auth } = core
  if (uid !== auth.uid) return undefined
  auth.needselect = reply.needselect ?? { ...recordOf(auth.needselect), [name]: false }
  auth.info = { ...auth.info, ...info } as SignInInfo
  signInChain.store()
  Bus.delay('checkmyself')
  return undefined
}
