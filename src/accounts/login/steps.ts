/*
 * A table of what the sign-in window shows at each step: the window looks up the current step and
 * draws its title, fields and main button from it. A field's fault function returns undefined for
 * text that will do, otherwise a phrase key in braces.
 */
import type { Field } from './fields'

/** What the sign-in window asks for at one time. */
export type StepName = 'choose' | 'signin' | 'remind' | 'selectid' | 'confirmcode'

export interface Step {
  title: string
  fields: readonly Field[]
  /** The main button. */
  ok: string
}

const ID = /^[\p{Script=Latin}\p{Script=Cyrillic}\d_.@-]+$/u
const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

const faultOfAddress = (text: string) => (ADDRESS.test(text) ? undefined : text ? '{Checkemail}' : '{Enteremail}')

const email = { label: 'Email', inputmode: 'email', maxlength: 50 } as const

export const STEPS: Readonly<Record<StepName, Step>> = {
  choose: { title: '{Authorization}', fields: [], ok: '' },
  signin: {
    title: '{Authorization}',
    fields: [
      {
        ...email,
        name: 'userid',
        // People may also sign in with their names.
        type: 'text',
        autocomplete: 'username',
        fault: text => (ID.test(text) || ADDRESS.test(text) ? undefined : text ? '{Checkemail}' : '{Enteremail}'),
      },
      {
        name: 'psw',
        label: '{Password}',
        type: 'password',
        autocomplete: 'current-password',
        maxlength: 30,
        // The upper bound repeats maxlength. "ab" gives {Checkpassword}, an empty field
        // {Enterpassword}, and a space anywhere fails.
        fault: text => (/^\S{3,30}$/.test(text) ? undefined : text ? '{Checkpassword}' : '{Enterpassword}'),
      },
    ],
    ok: '{Login}',
  },
  remind: {
    title: '{Passwordreminder}',
    fields: [{ ...email, name: 'email', type: 'email', autocomplete: 'email', fault: faultOfAddress }],
    ok: '{Sendreminder}',
  },
  selectid: {
    title: '{Signup}',
    fields: [{ ...email, name: 'newemail', type: 'email', autocomplete: 'email', fault: faultOfAddress }],
    ok: '{Register}',
  },
  confirmcode: {
    title: '{Signup}',
    fields: [
      {
        name: 'confirmcode',
        label: '{Code}',
        type: 'text',
        autocomplete: 'one-time-code',
        inputmode: 'numeric',
        maxlength: 4,
        // Letters pass too: inputmode only suggests a keyboard.
        fault: text => (/^\S{4}$/.test(text) ? undefined : '{Entercode}'),
      },
    ],
    ok: '{Nextstep}',
  },
}
