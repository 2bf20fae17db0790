import type { End } from '../base/scope'
import { isTyping } from './shell/mode'

const reasons = new Set<() => boolean>()

/** As long as this holds, a reload would lose something, and the page does not reload by itself. */
export function keepPage(holds: () => boolean): End {
  reasons.add(holds)
  return () => reasons.delete(holds)
}

/** Whether a reload would lose something: a game, a simulation, a form that was begun. */
export const isPageNeeded = (): boolean => [...reasons].some(holds => holds())

/** Keeps the page while there is something in it that the user has written or chosen and not yet sent. */
export function keepForms(): void {
  const filled = new Set<EventTarget>()
  const isOpen = (field: HTMLElement) => {
    const window = field.closest('dialog')
    const text = (field as HTMLInputElement).value ?? field.textContent
    return field.isConnected && window?.open !== false && text !== '' && (isTyping(field) || window !== null)
  }
  document.addEventListener('input', ({ target }) => target && filled.add(target), { capture: true, passive: true })
  keepPage(() => {
    for (const field of filled) if (!(field instanceof HTMLElement && isOpen(field))) filled.delete(field)
    return filled.size > 0
  })
}
