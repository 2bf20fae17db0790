import type { Scope } from '../../base/scope'
import { swallow } from './swallow'

/**
 * What stands under the pointer may change by itself, but a press counts only for what it began on, and only when that
 * could be read. It holds for the controls in elements with the mark `data-decides`, whose value is the question that
 * they answer, if there is one. What says the same as before, or appears where nothing could be pressed, counts at once.
 *
 * Whoever lets such controls appear, change or go by themselves calls `beforeChange`.
 */

/** Nobody reads a control faster. */
const READING_MS = 250
/** The platform counts the clicks of a mouse, but not all count those of a finger. */
const DOUBLE_TAP_MS = 300
/** Nobody holds a button down for longer. */
const LONGEST_PRESS_MS = 10_000
const CONTROL = 'button, a, label, input, select, [role="button"], .clickable'
/** A card or a figure is no control, but a press that was meant for one is not meant for what covers it. */
const PRESSABLE = `${CONTROL}, [draggable_old]`

interface Spot {
  readonly box: DOMRect
  readonly meaning: string
}

/** What could be pressed before a change. */
interface Picture {
  readonly spots: readonly Spot[]
  readonly takenAt: number
  /** When the user saw the change. */
  shownAt: number
}

let pictures: Picture[] = []
/** A click follows its press at once, if at all: a scroll and the Enter of a line become none. */
const CLICK_MS = 300
/** When the press began that has not become a click yet, and when it ended. */
let pressedAt: number | undefined
let releasedAt = 0
/** What was pressed last: the other half of a double click presses nothing else. */
let pressed: (Spot & { at: number }) | undefined

/**
 * Controls in this page are about to change by themselves. Once a frame is enough, so it may be called often. The page is
 * marked until they could be read, for programs that press faster than people.
 */
export function beforeChange(page: HTMLElement): void {
  if (pictures.at(-1)?.shownAt === Number.POSITIVE_INFINITY) return
  const now = performance.now()
  pictures = pictures.filter(({ shownAt }) => shownAt > now - LONGEST_PRESS_MS)
  const spots = [...page.querySelectorAll<HTMLElement>(PRESSABLE)].filter(isPressable).map(spotOf)
  const picture: Picture = { spots, takenAt: now, shownAt: Number.POSITIVE_INFINITY }
  pictures.push(picture)
  page.dataset.unread = ''
  requestAnimationFrame(() => {
    picture.shownAt = performance.now()
    setTimeout(() => picture === pictures.at(-1) && delete page.dataset.unread, READING_MS)
  })
}

/** Follows the presses of the page. */
export function watchPresses(scope: Scope): void {
  const capture = { capture: true }
  const begin = () => {
    pressedAt = performance.now()
    releasedAt = Number.POSITIVE_INFINITY
  }
  const release = () => (releasedAt = performance.now())
  scope.listen(window, 'pointerdown', begin, capture)
  const isPress = ({ key, repeat }: KeyboardEvent) => !repeat && (key === 'Enter' || key === ' ')
  scope.listen<KeyboardEvent>(window, 'keydown', event => isPress(event) && begin(), capture)
  for (const type of ['pointerup', 'pointercancel', 'keyup']) scope.listen(window, type, release, capture)
  scope.listen<PointerEvent>(window, 'click', judge, capture)
}

function judge(event: PointerEvent): void {
  const now = performance.now()
  // A screen reader clicks without a press.
  const beganAt = pressedAt !== undefined && now - releasedAt < CLICK_MS ? pressedAt : now
  pressedAt = undefined
  const control = (event.target as Element).closest?.<HTMLElement>(CONTROL)
  const isFromCode = !event.isTrusted && event.detail === 0
  if (isFromCode || !control?.closest('[data-decides]')) return
  const spot = spotOf(control)
  const { left, top, width, height } = spot.box
  // A key and a screen reader press the control itself.
  const [x, y] = event.detail > 0 ? [event.clientX, event.clientY] : [left + width / 2, top + height / 2]
  const holds = ({ box }: Spot) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom

  const isTwice = (first: Spot & { at: number }) =>
    holds(first) && (event.detail > 1 || (event.pointerType === 'touch' && now - first.at < DOUBLE_TAP_MS))
  const meant = pressed && isTwice(pressed) ? pressed.meaning : spot.meaning
  if (meant !== spot.meaning || !isMeant(meant, holds, beganAt)) swallow(event)
  pressed = { box: spot.box, meaning: meant, at: now }
}

/** Whether the place said the same when the press began, and for long enough before. */
function isMeant(meaning: string, holds: (spot: Spot) => boolean, beganAt: number): boolean {
  for (const { spots, takenAt, shownAt } of pictures) {
    if (shownAt <= beganAt - READING_MS) continue
    const former = spots.filter(holds)
    if (former.length > 0) return former.some(each => each.meaning === meaning)
    if (takenAt > beganAt) return false
  }
  return true
}

const spotOf = (control: HTMLElement): Spot => ({ box: control.getBoundingClientRect(), meaning: meaningOf(control) })

const isPressable = (control: HTMLElement) =>
  !control.matches(':disabled') &&
  control.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
  getComputedStyle(control).pointerEvents !== 'none'

/** A control in a label means what the label does. Suits are drawn, not written. */
function meaningOf(control: HTMLElement): string {
  const whole = control.closest('label') ?? control
  const { code, action, meaning } = whole.dataset
  // What shows a figure does the same whatever that is.
  if (meaning) return meaning
  const question = whole.closest<HTMLElement>('[data-decides]')?.dataset.decides
  return [question, code, action, whole.ariaLabel, whole.textContent.trim()].join('\n')
}
