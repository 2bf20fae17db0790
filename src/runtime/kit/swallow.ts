import type { Clock } from '../../base/clock'
import { type End, Scope } from '../../base/scope'

/** Nobody reads what has come faster: a press that begins sooner was meant for what stood there before. */
export const READING_MS = 300
const NEXT_ONLY = { capture: true, once: true }

export function swallow(event: Event): void {
  event.stopImmediatePropagation()
  event.preventDefault()
}

/** A whole window or page has come: no press counts before it could be read. A click by code is none. */
export function swallowUnread(clock: Clock, within = new Scope()): Scope {
  const reading = within.child()
  const listener = (event: UIEvent) => {
    if (!event.isTrusted && event.detail === 0) return
    swallow(event)
    if (event.type !== 'pointerdown') return
    // The press may end later, or become no click at all.
    const allowClick = swallowNextClick()
    for (const next of ['pointerdown', 'keydown']) window.addEventListener(next, allowClick, NEXT_ONLY)
  }
  for (const type of ['pointerdown', 'mousedown', 'touchstart', 'click'])
    reading.listen(document, type, listener, { capture: true, passive: false })
  reading.after(clock, READING_MS, () => reading.end())
  return reading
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
