import { log, reportFailure } from '../../base/log'
import { announceHidden, announceShown, isInHideHooks, isPopover, isVisible, type ShownHooks } from './shown'
import { closeDialog, isBigWindow, showBigWindow } from './stack'

/** Shows the element by the rule of its kind. Resolves true when a plain element was hidden before. */
export async function show(element: Element, argument?: unknown): Promise<boolean> {
  if (isPopover(element)) {
    openPopover(element)
    return false
  }
  if (isVisible(element)) return false
  hideGroupMember(element)
  if (isBigWindow(element)) {
    await showBigWindow(element, argument)
    return false
  }
  element.classList.add('visible')
  announceShown(element, argument)
  return true
}

/** Hides the element by the rule of its kind. Resolves true when a plain element was visible before. */
export async function hide(element: Element, value?: unknown): Promise<boolean> {
  if (element instanceof HTMLDialogElement) {
    closeDialog(element, value)
    return false
  }
  if (isPopover(element)) {
    if (isVisible(element)) element.hidePopover()
    return false
  }
  if (isInHideHooks(element)) return false
  const wasVisible = isVisible(element)
  const { _collapseTo: target } = element as ShownHooks
  if (target && wasVisible) await hideTo(element, target)
  element.classList.remove('visible')
  collapses.get(element)?.cancel()
  collapses.delete(element)
  if (wasVisible) announceHidden(element, value)
  return wasVisible
}

export const makeVisible = (element: Element, on: unknown): Promise<boolean> => (on ? show(element) : hide(element))

export const toggleVisible = (element: Element): Promise<boolean> =>
  element.classList.contains('visible') ? hide(element) : show(element)

/** Hides every other visible child of the parent, and shows this one. */
export function setOnlyChildVisible(parent: Element, child?: Element | null): void {
  for (const other of parent.querySelectorAll(':scope > .visible')) if (other !== child) hide(other)
  if (child) show(child)
}

const COLLAPSE = 'collapse'
/** Kept here, for asking an element for its animations recomputes the styles of the page. */
const collapses = new WeakMap<Element, Animation>()
const COLLAPSE_MS = 1000

/** Shrinks the element onto the target, where it vanishes. Resolves false when that cannot be shown. */
export async function hideTo(element: Element, target: Element): Promise<unknown> {
  const from = rectWithoutTransform(element)
  const to = target.getBoundingClientRect()
  if (from.height === 0 || prefersStillness()) return false
  const scale = Math.min(to.width / from.width, to.height / from.height)
  const move = `translate(${to.left - from.left}px, ${to.top - from.top}px) scale(${scale})`
  const animation = element.animate(
    [
      { zIndex: 1_000_000, transformOrigin: '0 0' },
      { offset: 0.99, transform: move, transformOrigin: '0 0', visibility: 'visible' },
      { transform: move, transformOrigin: '0 0', visibility: 'hidden', zIndex: 'auto' },
    ],
    { id: COLLAPSE, duration: COLLAPSE_MS, fill: 'forwards' },
  )
  collapses.get(element)?.finish()
  collapses.get(element)?.cancel()
  collapses.set(element, animation)
  return animation.finished
}

/** The element's box as it would be without the translation of its transform. */
export function rectWithoutTransform(element: Element): DOMRect {
  const { left, top, width, height } = element.getBoundingClientRect()
  const { m41, m42 } = new DOMMatrix(getComputedStyle(element).transform)
  return new DOMRect(left - m41, top - m42, width, height)
}

export const prefersStillness = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches

/** What is applied to an element when its running transition ends. */
export const afterTransition = new WeakMap<Element, { style?: Partial<CSSStyleDeclaration>; hide?: boolean }>()

/** Follows the ends of transitions on the page. */
export function startAfterTransition(): void {
  document.addEventListener('transitionend', ({ target }) => {
    const after = target instanceof HTMLElement && afterTransition.get(target)
    if (!after) return
    afterTransition.delete(target)
    Object.assign(target.style, after.style)
    if (after.hide) hide(target)
  })
}

function openPopover(element: HTMLElement): void {
  if (isVisible(element)) return
  try {
    element.showPopover()
  } catch (failure) {
    const { name, message } = failure as Error
    if (!element.isConnected || /fully active|aren't hidden/i.test(message)) {
      log(`show: popover skipped (${name}): ${message}`)
    } else reportFailure(failure, `popover show: ${name}: ${message} (${element.className})`)
  }
}

function hideGroupMember(element: Element): void {
  const group = element.getAttribute('data-onlyonevisible')
  if (!group) return
  const member = element.parentElement?.querySelector(`.visible[data-onlyonevisible="${CSS.escape(group)}"]`)
  if (member) hide(member)
}
