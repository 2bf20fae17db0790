import { slot } from '../../base/slots'
import { checkValidity } from '../kit/fields'
import { toast } from '../kit/toast'
import { show } from '../kit/visibility'
import { findAll } from '../queries'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

/** What a change in a field leads to, by the field's markup. */
export function onInput({ target }: Event): void {
  if (!(target instanceof Element) || !target.matches('input, select, textarea')) return
  const field = target as Field
  const { autosize, storebuttonselector, onchangeapi } = field.dataset
  if (autosize !== undefined && field instanceof HTMLInputElement) field.size = Math.max(1, field.value.length)
  if (storebuttonselector) offerStoring(storebuttonselector)
  const form = field.closest('[data-validityform]')
  if (form) checkValidity(form)
  if (onchangeapi && field.validity.valid) void store(field, onchangeapi, field.value)
}

function offerStoring(selector: string): void {
  for (const button of findAll<HTMLButtonElement>(selector)) {
    show(button)
    button.disabled = false
  }
}

/** Fields on their way to the service, each with the value that it took meanwhile. */
const storing = new Map<Field, string | undefined>()

/** Stores a field by itself. One request at a time, so that the last value is the one that stays. */
async function store(field: Field, path: string, value: string): Promise<void> {
  if (storing.has(field)) {
    storing.set(field, value)
    return
  }
  storing.set(field, undefined)
  const origin = field.closest<HTMLElement>('[data-origin]')?.dataset.origin
  const reply = await slot('API')?.(path, { origin, name: field.name, value }, 'internal')
  const next = storing.get(field)
  storing.delete(field)
  if (next !== undefined) await store(field, path, next)
  else if (reply?.ok) toast('Ok')
}
