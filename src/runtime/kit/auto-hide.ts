/*
 * Hides containers by a class while nothing inside them shows. A mutation observer asks for a
 * check in the next frame, which walks the nodes inside and sets the class to match. Only those
 * nodes are looked at, so a container that is itself `display: none` can still be found to have
 * content.
 */
import { log } from '../../base/log'

const SHOWN_BY_ITSELF = 'img, svg, canvas, video, input, button, select, textarea, iframe, picture'
const HIDDEN = 'autohidden'

const watched = new WeakSet<Element>()

/** Whether anything inside the element can be seen. */
export function hasVisibleContent(element: Element): boolean {
  // Blank text and comments do not count, while an element with a hyphen in its name counts even
  // when empty. A hidden element rules out everything inside it.
  return [...element.childNodes].some(node => {
    if (!(node instanceof Element)) return node.nodeType === Node.TEXT_NODE && node.textContent?.trim() !== ''
    const { display, visibility, backgroundImage } = getComputedStyle(node)
    if (display === 'none' || visibility === 'hidden') return false
    const isPicture = node.matches(SHOWN_BY_ITSELF) || node.localName.includes('-') || backgroundImage !== 'none'
    return isPicture || hasVisibleContent(node)
  })
}

/** Hides the container for as long as nothing inside it can be seen. */
export function autoHideEmpty(container: Element | null | undefined): void {
  if (!container || watched.has(container)) return
  watched.add(container)
  let isAsked = false
  const check = () => {
    isAsked = false
    if (container.isConnected) setHidden(container, !hasVisibleContent(container))
  }
  new MutationObserver(() => {
    // Many changes before the next frame lead to one check.
    if (isAsked) return
    isAsked = true
    requestAnimationFrame(check)
  }).observe(container, {
    childList: true,
    subtree: true,
    characterData: true,
    attributes: true,
    attributeFilter: ['class', 'style', 'hidden'],
  })
  check()
}

function setHidden(container: Element, isHidden: boolean): void {
  // Setting the class is itself an observed change; the check that it causes ends here.
  if (container.classList.contains(HIDDEN) === isHidden) return
  const name = [...container.classList].filter(each => each !== HIDDEN).slice(0, 2)
  log(`autohide: ${name.join('.')} ${isHidden ? 'hidden (nothing visible inside)' : 'shown'}`)
  container.classList.toggle(HIDDEN, isHidden)
}
