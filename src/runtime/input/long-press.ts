/*
 * Turns one finger held for 500 ms into a `contextmenu` event at the place where it came down.
 * Each touchstart drops the pending timer first, so at most one hold is counted; lifting the
 * finger, adding a second or moving too far ends it.
 */
import type { Scope } from '../../base/scope'
import { swallowNextClick } from '../kit/swallow'

const HOLD_MS = 500
const SWALLOW_MS = 800
const SLACK_PX = 10

/** Apple's web views send no context-menu event for a long press: this sends it. */
export function startLongPress(scope: Scope): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let start = { x: 0, y: 0 }
  const cancel = () => {
    clearTimeout(timer)
    timer = undefined
  }
  const options = { passive: true }
  scope.listen<TouchEvent>(
    document,
    'touchstart',
    ({ touches, target }) => {
      cancel()
      const [touch] = touches
      if (!touch || touches.length !== 1) return
      start = { x: touch.clientX, y: touch.clientY }
      timer = setTimeout(() => {
        // `swallowNextClick` is called before the event goes out; what it returns runs 800 ms
        // later.
        setTimeout(swallowNextClick(), SWALLOW_MS)
        const place = { clientX: start.x, clientY: start.y, bubbles: true, cancelable: true }
        target?.dispatchEvent(new MouseEvent('contextmenu', place))
      }, HOLD_MS)
    },
    options,
  )
  scope.listen<TouchEvent>(
    document,
    'touchmove',
    ({ touches: [touch] }) => {
      if (touch && Math.hypot(touch.clientX - start.x, touch.clientY - start.y) > SLACK_PX) cancel()
    },
    options,
  )
  scope.listen(document, 'touchend', cancel, options)
  scope.listen(document, 'touchcancel', cancel, options)
  // The event sent above is not trusted; one from the platform is, and ends the hold before a
  // second menu event follows.
  scope.listen(document, 'contextmenu', event => event.isTrusted && cancel(), { capture: true })
}
