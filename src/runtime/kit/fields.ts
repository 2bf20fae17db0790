import { formText } from '../../gate/protocol/command-line'

/** A field of a form: a platform control, or an element of ours that offers a value. */
interface Field extends HTMLElement {
  name?: string
  value?: unknown
  /** What a custom element holds, as a structure. */
  valueJSON?: unknown
  /** What is meant, where `value` is only what is shown. */
  hiddenvalue?: unknown
  type?: string
  checked?: boolean
  validity?: ValidityState
}

export interface CollectOptions {
  /** Also gives the fields as one text for a command line: " name=`Anna` size=`4`". */
  serverstr?: boolean
  /** Only fields of these names. */
  names?: readonly string[]
  /** Only valid fields. */
  valid?: boolean
}

export type FieldValues = Record<string, unknown> & { serverstr?: string }

/** The named fields of the form or window around an element. Names that begin with "__" stay private. */
export function collectParams(element: Element, options: CollectOptions = {}): FieldValues {
  const values: FieldValues = {}
  const scope = element.closest('form, .bigwindow')
  if (!scope) return values
  const texts: Record<string, string> = {}
  for (const field of scope.querySelectorAll<Field>('[name], [data-name]')) {
    const name = field.getAttribute('name') || field.dataset.name
    if (!name || name.startsWith('__') || options.names?.includes(name) === false) continue
    if (options.valid && field.validity?.valid === false) continue
    const { value, text } = read(field)
    values[name] = value
    texts[name] = text
  }
  const line = options.serverstr && formText(texts)
  if (line) values.serverstr = line
  return values
}

function read(field: Field): { value: unknown; text: string } {
  if (field.type === 'checkbox') return { value: field.checked === true, text: field.checked ? '1' : '' }
  const value = field.valueJSON ?? field.dataset.value ?? field.value ?? ''
  const text = typeof value === 'object' ? JSON.stringify(value) : String(value)
  return { value: field.value && field.hiddenvalue ? field.hiddenvalue : value, text }
}

/** Whether a field of the form or window is invalid blocks the buttons that depend on it. */
export function checkValidity(form: Element): void {
  const isInvalid = form.querySelector(':is(input, select, textarea):invalid') !== null
  for (const button of form.querySelectorAll<HTMLButtonElement>('[data-checkvalidity], button[default]')) {
    button.disabled = isInvalid
  }
}
