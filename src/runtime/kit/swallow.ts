import type { End } from '../../base/scope'

const NEXT_ONLY = { capture: true, once: true }

export function swallow(event: Event): void {
  event.stopImmediatePropagation()
  event.preventDefault()
}

/**
 * The next click of the page means nothing: a drag, a long press or a press beside a menu ends in it. The result takes
 * that back, for when no click has come.
 */
export function swallowNextClick(): End {
  const listener = (event: Event) => swallow(event)
  window.addEventListener('click', listener, NEXT_ONLY)
  return () => window.removeEventListener('click', listener, NEXT_ONLY)
}

/**
 * When a click opens or closes a window, the second half of a double click must not press what has come or lay beneath.
 * `isMeant` tells whether it is meant after all.
 */
export function swallowSecondClick(isMeant = () => false): void {
  const check = (event: MouseEvent) => event.detail > 1 && !isMeant() && swallow(event)
  window.addEventListener('click', check, NEXT_ONLY)
}
