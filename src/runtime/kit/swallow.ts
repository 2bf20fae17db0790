import type { End } from '../../base/scope'

const NEXT_ONLY = { capture: true, once: true }

function swallow(event: Event): void {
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

/** When a click closes the window, the second half of a double click must not press what lay beneath. */
export function swallowSecondClick(dialog: HTMLDialogElement): void {
  const check = (event: MouseEvent) => event.detail > 1 && !dialog.open && swallow(event)
  window.addEventListener('click', check, NEXT_ONLY)
}
