import { env } from '../../base/env'
import { log } from '../../base/log'
import type { Click, Outcome, Step } from './step'
import { TARGET_STEPS } from './target-steps'
import { WALK_STEPS } from './walk-steps'

/**
 * Most buttons, links and pictures have no handler of their own: their markup names what a click does, and this reads
 * it. The order of the two lists of steps is a contract with all markup, the service's own included.
 */
export function onClick(event: MouseEvent): void {
  env.lastInteractTime = Date.now()
  const { target } = event
  if (!(target instanceof Element)) return
  log(`event.click ${target.tagName} ${JSON.stringify({ ...(target as HTMLElement).dataset })}`)
  const click: Click = { event, handled: false }
  if (target instanceof HTMLElement && take(TARGET_STEPS, target, click)) return
  // A label stands for the field inside it.
  const first = target instanceof HTMLLabelElement ? (target.firstElementChild ?? target) : target
  for (let element: Element | null = first; element; element = element.parentElement) {
    if (element instanceof HTMLElement && take(WALK_STEPS, element, click)) return
  }
}

function take(steps: readonly Step[], element: HTMLElement, click: Click): Outcome {
  for (const step of steps) {
    const outcome = step(element, click)
    if (outcome) return outcome
  }
  return undefined
}
