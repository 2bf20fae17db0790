import type { End } from '../../base/scope'
import { keepPage } from '../page-needed'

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
