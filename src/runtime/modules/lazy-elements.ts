import { env } from '../../base/env'
import { log } from '../../base/log'
import { Retries } from '../../base/retries'
import { hasModule, loadModule, loadQuietly, type ModuleName } from './loader'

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
      void loadLater(module)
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
async function loadLater(module: ModuleName): Promise<void> {
  if (later.has(module)) return
  later.add(module)
  const retries = new Retries()
  let isThere = false
  while (!isThere && env.HALVEXNEEDUPDATE === undefined) {
    await retries.next()
    isThere = await loadQuietly(module).then(
      () => true,
      () => false,
    )
  }
  later.delete(module)
}
