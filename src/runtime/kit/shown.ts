/** What an owner may hang on an element to follow its showing and hiding. */
export interface ShownHooks {
  onShow?(argument?: unknown): void
  /** `value` is what the element was closed with: a text for windows, the click for elements hidden by one. */
  onHide?(value?: unknown, element?: Element): void
  /** `hide` first shrinks the element onto this one. */
  _collapseTo?: Element | undefined
}

const waiting = new WeakMap<Element, (value: unknown) => void>()
const inHooks = new WeakSet<Element>()

/** Whether the element is shown, by the rule of its kind: an open popover, an open dialog, or the class `visible`. */
export function isVisible(element: Element): boolean {
  if (isPopover(element)) return element.matches(':popover-open')
  if (element instanceof HTMLDialogElement) return element.open
  return element.classList.contains('visible') && !element.classList.contains('nodisplay')
}

export const isPopover = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement && element.popover !== null

/** Resolves with the value that the element is next hidden with, "cancel" when it has none. */
export function whenHidden(element: Element): Promise<unknown> {
  // Whoever waited for an earlier showing must not wait for ever.
  waiting.get(element)?.('cancel')
  return new Promise(resolve => waiting.set(element, resolve))
}

/** While the hooks of an element run, hiding it again does nothing. */
export const isInHideHooks = (element: Element): boolean => inHooks.has(element)

/** Tells whoever waits for the element, and its owner, that it was hidden. */
export function announceHidden(element: Element, value: unknown): void {
  const resolve = waiting.get(element)
  waiting.delete(element)
  inHooks.add(element)
  try {
    resolve?.(value || 'cancel')
    ;(element as ShownHooks).onHide?.(value, element)
  } finally {
    inHooks.delete(element)
  }
}

export function announceShown(element: Element, argument: unknown): void {
  ;(element as ShownHooks).onShow?.(argument)
}
