/** The element that scrolls another one; the page's own when nothing else does. */
export function scrollerOf(inner: Element): HTMLElement {
  for (let element = inner.parentElement; element && element !== document.body; element = element.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(element).overflowY)) return element
  }
  return document.documentElement
}

/** The same for observers and listeners, which know the page as null. */
export const rootOf = (scroller: Element): Element | null => (scroller === document.documentElement ? null : scroller)
