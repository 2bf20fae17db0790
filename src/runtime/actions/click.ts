import { env } from '../../base/env'
import { log } from '../../base/log'
import type { Click, Outcome, Step } from './step'
import { EDIT_STEPS, TARGET_STEPS } from './target-steps'
import { WALK_STEPS } from './walk-steps'

/**
 * Most buttons, links and pictures have no handler of their own: their markup names what a click does, and this reads
 * it. The order of the two lists of steps is a contract with all markup, the service's own included.
 */
export function onClick(event: MouseEvent): void {
  env.lastInteractTime = Date.now()
  const target = pageElement(event.target)
  if (!target) return
  log(`event.click ${target.tagName} ${JSON.stringify({ ...target.dataset })}`)
  const click: Click = { event, handled: false }
  if (take(TARGET_STEPS, target, click)) return
  // A label stands for the field inside it.
  const first = (target instanceof HTMLLabelElement && pageElement(target.firstElementChild)) || target
  if (take(EDIT_STEPS, first, click)) return
  // The parts of a drawing have data attributes too, which is all that the walk reads.
  const start = event.target instanceof SVGElement ? (event.target as Element as HTMLElement) : first
  for (let element: HTMLElement | null = start; element; element = element.parentElement) {
    if (take(WALK_STEPS, element, click)) return
  }
}

/** A part of a drawing means the element that the drawing stands in. */
function pageElement(target: EventTarget | null): HTMLElement | undefined {
  let element = target instanceof Element ? target : null
  while (element && !(element instanceof HTMLElement)) element = element.parentElement
  return element ?? undefined
}

function take(steps: readonly Step[], element: HTMLElement, click: Click): Outcome {
  for (const step of steps) {
    const outcome = step(element, click)
    if (outcome) return outcome
  }
  return undefined
}
