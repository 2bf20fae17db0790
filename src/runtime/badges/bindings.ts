import { asWritten, Markup } from '../../base/markup'
import { serviceContent } from '../../lang/clean'
import { type Content, setContent } from '../../lang/phrases'
import { makeVisible } from '../kit/visibility'
import { findAll } from '../queries'
import { showBalance } from './amounts'

/** What people call themselves shows exactly as they wrote it: it is neither markup nor a phrase. */
const NAMES = new Set(['showname', 'name', 'firstname', 'official', 'fio'])
/** The fields in which the service sends markup of its own. Every other one is text, with its phrases translated. */
const MARKUP_FIELDS = new Set(['rules'])
const BALANCES = new Set(['crell_balance', 'balance'])
const RETRY_MS = 250

/** Shows a value wherever the page names it; features that are just being built get a second chance. */
export function setGlobalData(name: string, value: unknown): void {
  const show = () => {
    const elements = findAll(`[data-name="${CSS.escape(name)}"]`)
    for (const element of elements) updateData(element, name, value)
    return elements.length > 0
  }
  if (!show()) setTimeout(show, RETRY_MS)
}

/**
 * Shows the fields of a record wherever the page is bound to them: updateOrigin('user_17', { showname: 'Anna' }).
 * Fields that the record lacks stay as they are; an empty one clears its elements.
 */
export function updateOrigin(origin: string, record: Readonly<Record<string, unknown>>, root?: ParentNode): void {
  const start = `${origin}.`
  for (const element of findAll(`[data-name^="${CSS.escape(start)}"]`, root)) {
    const field = element.dataset.name?.slice(start.length) ?? ''
    if (Object.hasOwn(record, field)) updateData(element, field, record[field])
  }
  for (const element of findAll(`[data-origin="${CSS.escape(origin)}"][data-field]`, root)) {
    const field = element.dataset.field ?? ''
    if (Object.hasOwn(record, field)) showValue(element, field, record[field])
  }
}

/** An element holds the value in its `data-payload`, is shown for it, or shows it. */
function updateData(element: HTMLElement, field: string, value: unknown): void {
  const { payload, datavisibility } = element.dataset
  if (payload) element.dataset.payload = String(contentOf(field, value) ?? '')
  else if (datavisibility !== undefined) makeVisible(element, contentOf(field, value))
  else showValue(element, field, value)
}

function showValue(element: HTMLElement, field: string, value: unknown): void {
  const content = contentOf(field, value)
  if (!NAMES.has(field) || typeof content !== 'string') setContent(element, content)
  else if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.value = content
  else setContent(element, asWritten(content))
}

function contentOf(field: string, value: unknown): Content {
  if (value instanceof Markup || typeof value === 'number')
    return BALANCES.has(field) ? showBalance(Number(value)) : value
  const text = value === undefined || value === null || value === false ? '' : String(value)
  if (BALANCES.has(field)) return showBalance(text) || text
  return MARKUP_FIELDS.has(field) ? serviceContent(text) : text
}
