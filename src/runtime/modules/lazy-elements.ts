import { log } from '../../base/log'
import { hasModule, loadModule, type ModuleName } from './loader'

/** Loads the modules of custom elements when the first element of a kind appears in the page. */
export function startLazyElements(root: Node = document.body): void {
  const known = new Set<string>()
  const check = (element: Element) => {
    const tag = element.localName
    if (!tag.includes('-') || tag.includes('--') || known.has(tag) || customElements.get(tag)) return
    known.add(tag)
    const name = tag.split('-')[1]
    if (!hasModule(`custom/${name}`)) return log(`customCheck: unknown custom element script "${name}"`)
    // The module defines the element, and the platform upgrades those that stand in the page.
    loadModule(`custom/${name}` as ModuleName).catch(() => known.delete(tag))
  }
  const checkAll = (element: Element) => {
    check(element)
    for (const inner of element.querySelectorAll('*')) check(inner)
  }
  new MutationObserver(records => {
    for (const { addedNodes } of records) for (const node of addedNodes) if (node instanceof Element) checkAll(node)
  }).observe(root, { childList: true, subtree: true })
  if (root instanceof Element) checkAll(root)
}
