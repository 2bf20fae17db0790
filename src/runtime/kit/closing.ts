import { Bus } from '../../base/bus'
import type { End } from '../../base/scope'
import { session } from '../../gate/session'
import { keepPage } from '../page-needed'
import { isBigWindow, openWindows, putAside, refusesEscape } from './stack'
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

const forms = new WeakMap<Element, () => boolean>()

/**
 * A form stands in the window as nobody has touched it yet. Until the result ends it, whatever is changed there, typed or
 * chosen, keeps the window and the page. `isBegun`: what it opens with was entered elsewhere, and not sent.
 */
export function keepForm(window: Element, values: () => unknown, isBegun = false): End {
  const opened = JSON.stringify(values())
  const isChanged = () => isBegun || JSON.stringify(values()) !== opened
  forms.set(window, isChanged)
  const leave = keepPage(isChanged)
  return () => {
    leave()
    if (forms.get(window) === isChanged) forms.delete(window)
  }
}

/** Whether a window holds what somebody has entered and not sent; what stands in a frame, as a card's number, is not told. */
export const isBegun = (window: Element): boolean =>
  forms.get(window)?.() ??
  (window.querySelector('.formwindow iframe') !== null ||
    [...window.querySelectorAll<HTMLInputElement>(TEXT)].some(
      field => field.value && field.value !== field.defaultValue,
    ))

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

/** The forms that were begun make room; the result brings them back. Undefined where there is none. */
export function putBegunAside(): End | undefined {
  const returns = openWindows().filter(isBigWindow).filter(isBegun).map(putAside).reverse()
  return returns.length > 0 ? () => returns.forEach(bringBack => bringBack()) : undefined
}

/**
 * The user signs out: nobody else sees what was open. What they have begun waits for them until anybody else comes, a
 * guest too.
 */
export function leaveWindows(): void {
  const bringBack = putBegunAside()
  closeBigWindows()
  if (!bringBack) return
  const stop = Bus.on('sessionchanged', () => {
    if (!session.uid) return
    stop()
    bringBack()
  })
}

/** Closes the windows that belong to a game item or another origin. */
export function hideWindowsByOrigin(origin: string): void {
  for (const window of document.querySelectorAll(`.bigwindow[data-byorigin="${CSS.escape(origin)}"]`)) hide(window)
}
