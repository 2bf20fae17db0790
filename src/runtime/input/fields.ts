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
  if (onchangeapi && field.validity.valid) void store(field, onchangeapi)
}

function offerStoring(selector: string): void {
  for (const button of findAll<HTMLButtonElement>(selector)) {
    show(button)
    button.disabled = false
  }
}

/** Fields on their way to the service, and whether they have changed again since. */
const storing = new Map<Field, boolean>()

/** Stores a field by itself. One request at a time, so that the last value is the one that stays. */
async function store(field: Field, path: string): Promise<void> {
  if (storing.has(field)) {
    storing.set(field, true)
    return
  }
  storing.set(field, false)
  const origin = field.closest<HTMLElement>('[data-origin]')?.dataset.origin
  const reply = await slot('API')?.(path, { origin, name: field.name, value: field.value }, 'internal')
  const hasChanged = storing.get(field)
  storing.delete(field)
  if (hasChanged) await store(field, path)
  else if (reply?.ok) toast('Ok')
}
