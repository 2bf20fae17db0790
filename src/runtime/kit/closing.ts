import type { End } from '../../base/scope'
import { isBegun } from './begun'
import { isBigWindow, leaveWindow, openWindows, putAside, refusesEscape } from './stack'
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

/** The top window; false when the caller asks for one that Escape closes, and it refuses. */
export function getTopBigWindow(): HTMLElement | undefined
export function getTopBigWindow(escaping: boolean): HTMLElement | undefined | false
export function getTopBigWindow(escaping = false): HTMLElement | undefined | false {
  const top = openWindows()[0]
  return escaping && top && refusesEscape(top) ? false : top
}

/** Closes every open window; unless `all` is true, the advertisement stays, and a form that was begun. */
export function closeBigWindows(all = false): void {
  for (const window of document.querySelectorAll('dialog[open]')) {
    if (all || (window.id !== 'ad' && !isBegun(window))) hide(window)
  }
}

const begunWindows = () => openWindows().filter(isBigWindow).filter(isBegun)

/** The forms that were begun make room; the result brings them back. Undefined where there is none. */
export function putBegunAside(): End | undefined {
  const returns = begunWindows().map(putAside).reverse()
  return returns.length > 0 ? () => returns.forEach(bringBack => bringBack()) : undefined
}

/** The user signs out: nobody else sees what was open, and what they have begun comes back with them. */
export function leaveWindows(): void {
  begunWindows().forEach(leaveWindow)
  closeBigWindows()
}

/** Closes the windows that belong to a game item or another origin. */
export function hideWindowsByOrigin(origin: string): void {
  for (const window of document.querySelectorAll(`.bigwindow[data-byorigin="${CSS.escape(origin)}"]`)) hide(window)
}
