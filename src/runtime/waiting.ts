import { autoSpinEnd } from './actions/auto-spinner'
import { cssInject } from './styles'

let bigSpinner: HTMLElement | undefined

type Disabling = Element & { disabled?: boolean }

const setDisabled = (element: Disabling, on: boolean) => {
  if ('disabled' in element) element.disabled = on
}

/** Switches an element off or on, for the eye too. */
export function toggleDisabled(element: Element, on: boolean): void {
  element.classList.toggle('disabled', on)
  element.toggleAttribute('disabled', on)
}

/** Marks an element as waiting for an answer: it cannot be pressed again meanwhile. */
export function waitForAction(element: Element): void {
  element.classList.add('waiting_background')
  setDisabled(element, true)
}

/** Shows that the element is busy; a text also makes it wait, and names who ends the wait. */
export function setSpinner(element: HTMLElement, on: boolean | string): void {
  element.classList.toggle('spinner', Boolean(on))
  if (on) {
    void cssInject('spinner')
    if (typeof on === 'string') waitForAction(element)
    return
  }
  autoSpinEnd(element)
  for (const inner of element.querySelectorAll('.spinner')) inner.classList.remove('spinner')
  setDisabled(element, false)
}

/** The spinner over the middle of the screen; it lets the pointer through. */
export function _bigSpinner(): void {
  void cssInject('spinner')
  bigSpinner ??= document.body.appendChild(document.createElement('div'))
  bigSpinner.className = 'big-spinner spinner'
  bigSpinner.hidden = false
}

export function dropSpinners(): void {
  for (const element of document.querySelectorAll('.spinner')) element.classList.remove('spinner')
}

/** Ends the waits; with a tag only those that carry it in `data-spinner`. */
export function dropWaitingSpinners(tag?: string): void {
  if (bigSpinner) bigSpinner.hidden = true
  for (const element of document.querySelectorAll<HTMLElement>('.waiting_background')) {
    if (tag !== undefined && element.dataset.spinner !== tag) continue
    element.classList.remove('waiting_background', 'spinner')
    setDisabled(element, false)
  }
}

const pressed = new Set<Element | string>()

/**
 * Does what a press of the control asks for. Pressed again before that has ended, it does nothing. Where the same is
 * offered in several places, it goes by a name.
 */
export async function pressOnce<T>(control: Element | string, work: () => Promise<T>): Promise<T | undefined> {
  if (pressed.has(control)) return undefined
  pressed.add(control)
  try {
    return await work()
  } finally {
    pressed.delete(control)
  }
}

/** Shows that the element is busy until the work has ended, well or not. */
export async function withSpinner<T>(element: HTMLElement, work: () => Promise<T>): Promise<T> {
  setSpinner(element, true)
  try {
    return await work()
  } finally {
    setSpinner(element, false)
  }
}
