import { asWritten, type Markup, markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'

/** A field of the windows that ask for accounts. */
export interface Field {
  name: string
  label: string
  type: 'text' | 'password' | 'email'
  autocomplete: AutoFill
  inputmode?: 'email' | 'numeric'
  maxlength: number
  /** What is wrong with a text, as a phrase; undefined when it will do. */
  fault(text: string): string | undefined
}

/** Texts by field name. */
export type Texts = Readonly<Record<string, string>>

/** The field with its name above and room for what is wrong below. */
export function fieldMarkup({ name, label, type, autocomplete, inputmode, maxlength }: Field, value = ''): Markup {
  const input = markup`<input id="login_${name}" name="${name}" type="${type}" autocomplete="${autocomplete}"
    maxlength="${maxlength}" inputmode="${inputmode ?? 'text'}" autocapitalize="none" spellcheck="false"
    value="${asWritten(value)}" aria-describedby="login_${name}_fault">`
  const eye = markup`<button type="button" class="control" aria-label="{Showpassword}">
    ${icon('eye')}${icon('eyeOff')}</button>`
  return markup`<div class="field" data-field="${name}">
    <label for="login_${name}">${label}</label>
    ${type === 'password' ? markup`<div class="password">${input}${eye}</div>` : input}
    <p class="fault" id="login_${name}_fault" role="alert"></p>
  </div>`
}

/** What was typed, without the blanks that come with a pasted text. */
export function readFields(form: HTMLFormElement): Texts {
  return Object.fromEntries([...new FormData(form)].map(([name, value]) => [name, String(value).trim()]))
}

/** Says at each field what is wrong with it. */
export function showFaults(form: HTMLFormElement, faults: Texts): void {
  for (const field of form.querySelectorAll<HTMLElement>('.field')) {
    const fault = faults[field.dataset.field ?? '']
    field.querySelector('input')?.setAttribute('aria-invalid', String(Boolean(fault)))
    setContent(field.querySelector('.fault')!, fault)
  }
}

/** To the field that is wrong, else to the first empty one, else to the first: Enter must reach the form. */
export function focusField(form: HTMLFormElement): void {
  const fields = [...form.querySelectorAll('input')].filter(field => !field.hidden)
  const wrong = fields.find(field => field.ariaInvalid === 'true')
  if (wrong) wrong.select()
  const isTyping = fields.some(field => field === document.activeElement)
  const target = wrong ?? (isTyping ? undefined : (fields.find(field => !field.value) ?? fields[0]))
  target?.focus()
}
