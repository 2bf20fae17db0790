import { knowsKey } from './shortcuts'

/** What can be pressed without being a button calls itself one: for whoever listens, and for the keyboard. */
export function markButton(element: HTMLElement, on: boolean): void {
  element.role = on ? 'button' : null
  if (on) element.tabIndex = 0
  else element.removeAttribute('tabindex')
}

/** The platform presses only its own buttons and boxes by keys. Whether this one was pressed. */
export function pressMade(event: KeyboardEvent): boolean {
  const { target, key, defaultPrevented } = event
  const isMade =
    target instanceof HTMLElement && target.matches(':not(button, input, a):is([role=button], [role=checkbox])')
  if (!isMade || defaultPrevented || !knowsKey(target, key)) return false
  event.preventDefault()
  target.click()
  return true
}
