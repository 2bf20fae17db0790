import { env } from '../base/env'
import type { Scope } from '../base/scope'
import { withEmoji } from './emoji'

/** Turns shortcuts into emoji as they are typed, and keeps JSON in text areas valid and tidy. */
export function startTypingHelp(scope: Scope): void {
  scope.listen(window, 'input', ({ target }) => {
    env.lastInteractTime = Date.now()
    if (target instanceof HTMLInputElement && isProse(target)) {
      const text = withEmoji(target.value)
      if (text !== target.value) target.value = text
    } else if (isJsonArea(target)) {
      target.setCustomValidity(!target.value || parsed(target.value) ? '' : 'Bad json')
    }
  })
  scope.listen(window, 'focusout', ({ target }) => {
    if (isJsonArea(target)) tidyJson(target)
  })
}

/** Indents the JSON of a text area; a text that is none stays. */
export function tidyJson(area: HTMLTextAreaElement): void {
  const found = parsed(area.value)
  if (found) area.value = JSON.stringify(found.value, null, 5)
}

/** A password, also one that is shown, an address or a code must stay as typed: what browsers fill in is no prose. */
const isProse = ({ type, autocomplete }: HTMLInputElement): boolean =>
  (type === 'text' || type === 'search') && /^(?:on|off)?$/.test(autocomplete)

const isJsonArea = (target: unknown): target is HTMLTextAreaElement =>
  target instanceof HTMLTextAreaElement && target.dataset.type === 'JSON'

function parsed(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return undefined
  }
}
