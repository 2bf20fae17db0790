import { openWindows, refusesEscape } from './stack'
import { hide } from './visibility'

/** Closes the big window around the element, else the top one unless it waits for an answer; gives what it closed. */
export function closeTopBigwindow(element?: Element | null, value?: unknown): HTMLElement | undefined {
  const window = element?.closest<HTMLElement>('.bigwindow') ?? getTopBigWindow(true)
  if (!window) return undefined
  hide(window, value)
  return window
}

/** The step back of Escape and of the browser: up one sheet of the top window, else the window closes. */
export function stepBack(): HTMLElement | undefined {
  const top = getTopBigWindow(true) || undefined
  return top && upOneSheet(top) ? top : closeTopBigwindow()
}

/** Presses the arrow of a sheet that has one. */
export function upOneSheet(window: Element): boolean {
  const arrow = window.querySelector<HTMLElement>(
    '.sheet.visible > .sheethead > .sheetback, .sheethead > .back.visible',
  )
  arrow?.click()
  return arrow !== null
}

/** A line such as a search is soon typed again; a text and a form of many fields are not. */
const TEXT = 'textarea, .formwindow input:not([type=hidden], [type=checkbox], [type=radio], [type=file])'

/** Whether a window holds what somebody has typed and not sent; what stands in a frame, as a card's number, is not told. */
export const holdsTyped = (window: Element): boolean =>
  window.querySelector('.formwindow iframe') !== null ||
  [...window.querySelectorAll<HTMLInputElement>(TEXT)].some(field => field.value && field.value !== field.defaultValue)

/** The top window; false when the caller asks for one that Escape closes, and it refuses. */
export function getTopBigWindow(): HTMLElement | undefined
export function getTopBigWindow(escaping: boolean): HTMLElement | undefined | false
export function getTopBigWindow(escaping = false): HTMLElement | undefined | false {
  const top = openWindows()[0]
  return escaping && top && refusesEscape(top) ? false : top
}

/** Closes every open window; unless `all` is true, the advertisement stays, and a form in which something was typed. */
export function closeBigWindows(all = false): void {
  for (const window of document.querySelectorAll('dialog[open]')) {
    if (all || (window.id !== 'ad' && !holdsTyped(window))) hide(window)
  }
}

/** Closes the windows that belong to a game item or another origin. */
export function hideWindowsByOrigin(origin: string): void {
  for (const window of document.querySelectorAll(`.bigwindow[data-byorigin="${CSS.escape(origin)}"]`)) hide(window)
}
