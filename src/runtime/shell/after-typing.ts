import { type Clock, systemClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { hands } from '../input/hands'
import { isTyping } from './mode'

const LOOK_MS = 300

/** Somebody types in `area`, or the on-screen keyboard is up. A cursor that was left in a field types nothing. */
function isTypingIn(area: Element): boolean {
  const { activeElement, documentElement } = document
  if (documentElement.classList.contains('keyboardup')) return true
  return isTyping(activeElement) && area.contains(activeElement) && hands().goOn()
}

interface Typed {
  area?: Element
  clock?: Clock
  scope?: Scope
}

/**
 * The on-screen keyboard changes the screen's shape, not the user: what follows the shape asks here first. While the user
 * types it is told to wait, and `run` is called once afterwards, however often it has asked.
 */
export function afterTyping(
  run: () => void,
  { area = document.documentElement, clock = systemClock, scope = new Scope() }: Typed = {},
): () => boolean {
  let isWaiting = false
  const wait = () => {
    isWaiting = true
    scope.after(clock, LOOK_MS, () => {
      if (isTypingIn(area)) return wait()
      isWaiting = false
      run()
    })
  }
  return () => {
    const mustWait = isTypingIn(area)
    if (mustWait && !isWaiting) wait()
    return mustWait
  }
}
