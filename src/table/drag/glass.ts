/*
 * Finds presses that land on invisible elements lying over a movable one, and reports them. The
 * finder reads the stack of elements at a point and yields a victim with its covers only if each
 * cover is see-through and has no detectable action. The reporter then waits briefly, since the
 * click after the press may still prove meaningful. The module holds one pending report at a time.
 */
import { systemClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { type Draggable, MOVABLE, PIECES } from './marks'

/** A movable element under covers that nobody can see. */
interface Steal {
  victim: Draggable
  covers: Element[]
}

const ACTIONS = '[data-execute], [data-closeonclick], [data-closeselect], [data-closebyescape]'
const REPORT_AFTER_MS = 400

function isGlass(element: Element): boolean {
  const { backgroundImage, backgroundColor, borderStyle, boxShadow } = getComputedStyle(element)
  const hasText = [...element.childNodes].some(node => node instanceof Text && node.data.trim())
  const isClear = backgroundColor === 'rgba(0, 0, 0, 0)' || backgroundColor === 'transparent'
  return isClear && !hasText && [backgroundImage, borderStyle, boxShadow].every(value => value === 'none')
}

/**
 * Climbs through the ancestors, since a click on a child bubbles up to their handlers; the body
 * itself is not examined.
 */
function hasAction(element: Element | null): boolean {
  if (!element || element === document.body) return false
  return !!(element as HTMLElement).onclick || element.matches(ACTIONS) || hasAction(element.parentElement)
}

export function findGlassSteal(x: number, y: number): Steal | undefined {
  const stack = document.elementsFromPoint(x, y)
  const victim = stack.find(element => element.hasAttribute(MOVABLE)) as Draggable | undefined
  if (!victim) return undefined
  // The stack runs from the topmost element down, so the slice holds what lies above the victim.
  // Its own ancestors and descendants are no covers.
  const covers = stack
    .slice(0, stack.indexOf(victim))
    .filter(cover => !cover.contains(victim) && !victim.contains(cover))
  return covers.length > 0 && covers.every(cover => isGlass(cover) && !hasAction(cover))
    ? { victim, covers }
    : undefined
}

let pending: Scope | undefined

/** Reports the lost press, unless the click that follows it turns out to mean something. */
export function reportStealLater({ victim, covers }: Steal): void {
  // A newer steal cancels the report still waiting for an earlier one.
  pending?.end()
  const scope = (pending = new Scope())
  const onClick = ({ target }: Event) => {
    // Ending the scope here also drops the timer, so nothing is reported.
    if (target instanceof Element && (target.closest(PIECES) || hasAction(target))) scope.end()
  }
  scope.listen(document, 'click', onClick, { capture: true })
  scope.after(systemClock, REPORT_AFTER_MS, () => {
    scope.end()
    const name = (element: Element) => `${element.tagName}.${element.getAttribute('class') ?? ''}`
    const id = victim.dataset.owner ?? victim.dataset.figcode ?? victim.str ?? ''
    slot('bugReport')?.(
      `animate: missed drag click — eaten by [${covers.map(name).join(' | ')}] victim=${name(victim)} (${id})`,
    )
  })
}
