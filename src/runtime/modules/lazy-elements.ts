import { env } from '../../base/env'
import { log } from '../../base/log'
import { hasModule, loadModule, loadQuietly, type ModuleName } from './loader'

/** So long the page does without an element whose module was lost; each further time twice as long. */
const RETRY_AFTER = 5000
const LONGEST_RETRY = 60_000

/** Loads the modules of custom elements when the first element of a kind appears in the page. */
export function startLazyElements(root: Node = document.body): void {
  const known = new Set<string>()
  const check = (element: Element) => {
    const tag = element.localName
    if (!tag.includes('-') || tag.includes('--') || known.has(tag) || customElements.get(tag)) return
    known.add(tag)
    const name = tag.split('-')[1]
    const module = `custom/${name}` as ModuleName
    if (!hasModule(module)) return log(`customCheck: unknown custom element script "${name}"`)
    // The module defines the element, and the platform upgrades those that stand in the page.
    loadModule(module).catch(() => {
      known.delete(tag)
      loadLater(module, RETRY_AFTER)
    })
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

const later = new Set<ModuleName>()

/** One that went with its build does not come back. */
function loadLater(module: ModuleName, pause: number): void {
  if (env.HALVEXNEEDUPDATE !== undefined || later.has(module)) return
  later.add(module)
  setTimeout(() => {
    later.delete(module)
    loadQuietly(module).catch(() => loadLater(module, Math.min(pause * 2, LONGEST_RETRY)))
  }, pause)
}
