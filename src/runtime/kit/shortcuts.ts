import { isTyping } from '../shell/mode'
import { getTopBigWindow } from './closing'
import { isVisible } from './shown'

/**
 * A control that has the focus keeps the keys that it knows; a shortcut gets the rest. Our own controls say so by
 * preventing the key's default, those of the platform are listed here.
 */
const KNOWN: readonly [controls: string, keys: RegExp][] = [
  // Enter opens them, or begins a line.
  ['textarea, select, [contenteditable]:not([contenteditable=false])', /^(?!Escape$)/],
  ['input:is([type^=date], [type=time], [type=month], [type=week], [type=color], [type=file])', /^(?!Escape$)/],
  [
    'button, summary, [role=button], [role=menuitem], input:is([type=button], [type=submit], [type=reset])',
    /^(Enter| )$/,
  ],
  ['a[href]', /^Enter$/],
  ['input:is([type=checkbox], [type=radio]), [role=checkbox]', /^ $/],
  ['input:is([type=radio], [type=range])', /^Arrow/],
]

/** Whether the control answers the key by itself. A line of text leaves Enter to the main button of its form. */
export const knowsKey = (control: Element, key: string): boolean =>
  KNOWN.some(([controls, keys]) => keys.test(key) && control.matches(controls))

/** Whether a key that is pressed anywhere is free for what `place` does by keys: a table, a replay, a board. */
export function isShortcut(event: KeyboardEvent, place: Element): boolean {
  if (event.defaultPrevented || event.isComposing) return false
  const window = getTopBigWindow()
  if ((window && !window.contains(place)) || [...document.querySelectorAll('.dropdown')].some(isVisible)) return false
  const { target, key } = event
  return !(target instanceof Element) || key === 'Escape' || !(isTyping(target) || knowsKey(target, key))
}
