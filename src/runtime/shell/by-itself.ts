import type { Clock } from '../../base/clock'
import { type End, Scope } from '../../base/scope'
import { hands, LOOKING_UP_MS } from '../input/hands'
import { READING_MS, swallow, swallowUnread } from '../kit/swallow'
import { isTyping } from './mode'
import type { Sheets } from './sheets'

/**
 * Whatever brings another page to the front that the user did not go to, does it here. What they type on goes to whoever it
 * was for, or to nobody, and no press counts before the page could be read. True when another page has come.
 */
export function changeByItself(stack: Pick<Sheets, 'current'>, change: () => void, clock: Clock): boolean {
  const before = stack.current
  swallowTypedOn(clock)
  change()
  if (stack.current === before) return false
  letPageRead(clock)
  return true
}

let reading = new Scope()

/** The page is marked until it could be read, for programs that press faster than people. */
function letPageRead(clock: Clock): void {
  reading.end()
  const { dataset } = document.body
  dataset.unreadPage = ''
  reading = swallowUnread(clock)
  reading.add(() => delete dataset.unreadPage)
}

/** What the user types on goes where they were writing. The end of such a line presses nothing here. */
function swallowTypedOn(clock: Clock): void {
  const typing = new Scope()
  const field = document.activeElement as HTMLElement | null
  const to = field?.dataset.addressee
  const isMeant = () => isTyping(field) && document.activeElement === field && field?.dataset.addressee === to
  let hasBegun = false
  let look: End | undefined
  const looksUpAfter = (ms: number) => {
    look?.()
    look = typing.after(clock, ms, () => typing.end())
  }
  const hear = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event
    if (ctrlKey || metaKey || altKey) return
    // A letter; other keys have names.
    hasBegun ||= /^\S$/u.test(key)
    if (!hasBegun || (key !== 'Enter' && key?.length !== 1)) return
    if (!isMeant()) swallow(event)
    looksUpAfter(LOOKING_UP_MS)
  }
  typing.listen<KeyboardEvent>(window, 'keydown', hear, { capture: true })
  // Whoever presses something has looked up.
  typing.listen(window, 'pointerdown', () => typing.end())
  looksUpAfter(hands().areTyping ? LOOKING_UP_MS : READING_MS)
}
