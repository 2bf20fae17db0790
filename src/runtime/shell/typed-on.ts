import type { Clock } from '../../base/clock'
import { type End, Scope } from '../../base/scope'
import { swallow } from '../kit/swallow'
import { isTyping } from './mode'

/** Whoever types on without such a pause has not looked up yet. */
const LOOKING_UP_MS = 1000

/**
 * To be called before the page changes by itself: what the user types on goes where they were writing, to whoever that
 * was for, and to nobody else. The end of such a line presses nothing here.
 */
export function swallowTypedOn(clock: Clock): void {
  const typing = new Scope()
  const field = document.activeElement as HTMLElement | null
  const to = field?.dataset.addressee
  const isMeant = () => isTyping(field) && document.activeElement === field && field?.dataset.addressee === to
  let hasBegun = false
  let look: End | undefined
  const typesOn = () => {
    look?.()
    look = typing.after(clock, LOOKING_UP_MS, () => typing.end())
  }
  const hear = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event
    if (ctrlKey || metaKey || altKey) return
    // A letter; other keys have names.
    hasBegun ||= /^\S$/u.test(key)
    if (!hasBegun || (key !== 'Enter' && key?.length !== 1)) return
    if (!isMeant()) swallow(event)
    typesOn()
  }
  typing.listen<KeyboardEvent>(window, 'keydown', hear, { capture: true })
  // Whoever presses something has looked up.
  typing.listen(window, 'pointerdown', () => typing.end())
  typesOn()
}
