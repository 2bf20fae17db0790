import { slot } from '../../base/slots'
import { checkValidity } from '../kit/fields'
import { toast } from '../kit/toast'
import { show } from '../kit/visibility'
import { findAll } from '../queries'

/** A control of the platform, or an element of ours that offers a value. */
interface Field extends HTMLElement {
  name?: string
  value?: unknown
  validity?: ValidityState
}

/** What a change in a field leads to, by the field's markup. */
export function onInput({ target }: Event): void {
  if (!(target instanceof HTMLElement)) return
  const field: Field = target
  const { autosize, storebuttonselector, onchangeapi } = field.dataset
  if (autosize !== undefined && field instanceof HTMLInputElement) field.size = Math.max(1, field.value.length)
  if (storebuttonselector) offerStoring(storebuttonselector)
  const form = field.closest('[data-validityform]')
  if (form) checkValidity(form)
  if (onchangeapi && field.validity?.valid !== false) void store(field, onchangeapi, field.value)
}

function offerStoring(selector: string): void {
  for (const button of findAll<HTMLButtonElement>(selector)) {
    show(button)
    button.disabled = false
  }
}

/** Fields on their way to the service, with the value that each took meanwhile. */
const storing = new Map<Field, { next?: unknown }>()

/** Stores a field by itself. One request at a time, so that the last value is the one that stays. */
async function store(field: Field, path: string, value: unknown): Promise<void> {
  const under = storing.get(field)
  if (under) {
    under.next = value
    return
  }
  const request: { next?: unknown } = {}
  storing.set(field, request)
  const origin = field.closest<HTMLElement>('[data-origin]')?.dataset.origin
  const reply = await slot('API')?.(path, { origin, name: field.name, value }, 'internal')
  storing.delete(field)
  if ('next' in request) await store(field, path, request.next)
  else if (reply?.ok) toast('Ok')
}
