/*
 * Swaps an element's text with a vertical roll. The new text is written as plain text first, and
 * two spans replace it only when a roll can be seen. When the roll ends, the inline style and
 * plain text return. The map holds each element's ending, so a later roll can finish an earlier
 * one first.
 */
import { systemClock } from '../../base/clock'
import { construct } from '../kit/construct'
import { prefersStillness } from '../kit/visibility'

const TIMING = { duration: 320, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' }

/** How the roll that is under way in an element is ended. */
const rolls = new WeakMap<Element, () => void>()

/** Sets the element's text; the old one rolls up and out while the new one rolls in. */
export function rollNumber(
  element: HTMLElement | null | undefined,
  value: string | number | undefined,
  old?: string,
): void {
  if (!element) return
  // Must come before the text and the style are read: mid-roll, textContent joins both spans and
  // cssText holds the roll's own layout.
  rolls.get(element)?.()
  const before = old ?? element.textContent
  const text = String(value ?? '')
  element.textContent = text
  const height = !before || before === text || document.hidden || prefersStillness() ? 0 : element.offsetHeight
  if (!height) return
  const { cssText } = element.style
  element.style.cssText += `;position:relative;display:inline-block;overflow:hidden;vertical-align:bottom;
    height:${height}px;line-height:${height}px`
  const [incoming, outgoing] = [construct('span'), construct('span[aria-hidden=true]')]
  Object.assign(incoming, { textContent: text }).style.display = 'block'
  Object.assign(outgoing, { textContent: before }).style.cssText = 'position:absolute;inset:0;text-align:center'
  element.replaceChildren(incoming, outgoing)
  const finish = () => {
    // The animation, the timer and a following roll can each call this; the first call removes the
    // entry and the others do nothing.
    if (rolls.get(element) !== finish) return
    rolls.delete(element)
    element.style.cssText = cssText
    // Content that something else put in during the roll stays.
    if (incoming.parentElement === element) element.textContent = text
  }
  rolls.set(element, finish)
  incoming.animate({ translate: ['0 90%', '0 0'], opacity: [0, 1] }, TIMING)
  outgoing.animate({ translate: ['0 0', '0 -90%'], opacity: [1, 0] }, TIMING).finished.then(finish, finish)
  // Later than the 320 ms animation, so the roll also ends if `finished` has not settled by then.
  systemClock.after(520, finish)
}
