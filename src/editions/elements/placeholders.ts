import { safeAddress } from '../../runtime/actions/links'
import type { Row } from './rows'

/** An attribute or a text with "{{field}}" in it, as it was before the first filling. */
interface Place {
  node: Attr | Text
  template: string
}

const PLACEHOLDER = /\{\{(\w+)\}\}/g
const ADDRESS = /^(?:href|src|action|formaction|xlink:href|data)$/
/** A row's value would be run or parsed here. */
const CODE = /^(?:on|srcdoc$)/

const known = new WeakMap<Element, Place[]>()

/** The places of an element, found once. */
export function fillReactMap(root: Element): Place[] {
  let places = known.get(root)
  if (places) return places
  const elements = [root, ...root.querySelectorAll('*')].filter(element => !element.matches('script, style'))
  places = elements
    .flatMap(element => [
      ...[...element.attributes].filter(({ name }) => !CODE.test(name)),
      ...[...element.childNodes].filter(node => node instanceof Text),
    ])
    .map(node => ({ node, template: node.nodeValue ?? '' }))
    .filter(({ template }) => template.search(PLACEHOLDER) >= 0)
  known.set(root, places)
  return places
}

/** Fills every place of the element from the row. */
export function render(root: Element, row: Row): void {
  for (const { node, template } of fillReactMap(root)) {
    const text = template.replace(PLACEHOLDER, (_, field: string) => String(row[field] ?? ''))
    node.nodeValue = node instanceof Attr && ADDRESS.test(node.name) && !isWebAddress(text) ? '' : text
    if (node instanceof Text) node.parentElement?.classList.remove('untranslated')
  }
}

const isWebAddress = (text: string) => /^(?:\/(?![/\\])|#|https?:\/\/)/i.test(text) && safeAddress(text) !== undefined
