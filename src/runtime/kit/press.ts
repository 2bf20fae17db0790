import type { Scope } from '../../base/scope'
import { wsGate } from '../../gate/ws-gate'
import { READING_MS, swallow } from './swallow'

/**
 * What stands under the pointer may change by itself, but a press counts only for what it began on, and only when that
 * could be read. It holds for the controls in elements with the mark `data-decides`, whose value is the question that
 * they answer, if there is one. What says the same as before, follows from a choice of the user's own or appears where
 * nothing could be pressed counts at once.
 *
 * What changes by itself follows from what was heard: the lines of the gate and the answers of the API tell of it here.
 */

/** The platform counts the clicks of a mouse, without an end. It does not count all those of a finger. */
export const DOUBLE_MS = 500
/** Nobody holds a button down for longer. */
const LONGEST_PRESS_MS = 10_000
/** A platform takes a finger to the nearest control, and may round the place to just outside it, px. */
const ROUNDED = 1
const CONTROL = 'button, a, label, input, select, [role="button"], .clickable'
/** A card or a figure is no control, but a press that was meant for one is not meant for what covers it. */
const PRESSABLE = `${CONTROL}, [draggable_old]`

interface Spot {
  readonly box: DOMRect
  readonly meaning: string
}

/** What could be pressed before something changed. */
interface Picture {
  /** The user was about to change it: what they choose changes what other controls say, and they know that. */
  readonly isTheirs: boolean
  readonly spots: readonly Spot[]
  readonly takenAt: number
  /** When the user saw the change. */
  shownAt: number
}

let pictures: Picture[] = []
/** Nobody sees what stood there for such a moment: in a full hall a picture for each frame would cost frames. */
const ONE_CHANGE_MS = 50
/** By then a window that was opened has its first answers, and nobody has read anything in it. */
const FILLED_MS = 100
/** A click follows its press at once, if at all: a scroll and the Enter of a line become none. */
const CLICK_MS = 300
/** When the press began that has not become a click yet, and when it ended. */
let pressedAt: number | undefined
let releasedAt = 0
/** The last press that counted: its other half presses nothing else. */
let pressed: (Spot & { at: number }) | undefined

/**
 * Something was heard that may change what stands there; it may be called often. The page is marked until that could be
 * read, for programs that press faster than people.
 */
export function beforeChange(): void {
  if (pictures.some(({ shownAt }) => shownAt === Number.POSITIVE_INFINITY)) return
  const now = performance.now()
  pictures = pictures.filter(({ shownAt }) => shownAt > now - LONGEST_PRESS_MS)
  const last = pictures.at(-1)
  const isOneChange = last && !last.isTheirs && last.takenAt > now - ONE_CHANGE_MS
  const picture = isOneChange ? last : takePicture(false, now)
  picture.shownAt = Number.POSITIVE_INFINITY
  const { dataset } = document.body
  dataset.unread = ''
  requestAnimationFrame(() => {
    const shownAt = performance.now()
    picture.shownAt = shownAt
    const isFollowed = () => pictures.some(each => !each.isTheirs && each.shownAt > shownAt)
    setTimeout(() => isFollowed() || delete dataset.unread, READING_MS)
  })
}

/** The user has opened a window and could read it: what lay there until it was filled is not what they press now. */
export function forgetBefore(time: number): void {
  pictures = pictures.filter(({ takenAt }) => takenAt >= time + FILLED_MS)
}

/** The user does something, which may change what they have not read yet. */
function beforeChoice(event: Event): void {
  const at = timeOf(event)
  const last = pictures.at(-1)
  if (last && !last.isTheirs && last.shownAt > at - READING_MS) takePicture(true, at).shownAt = at
}

function takePicture(isTheirs: boolean, takenAt: number): Picture {
  // Nobody can press what lies under a window.
  const places = document.querySelector(':modal') ? document.querySelectorAll(':modal') : [document]
  const controls = [...places].flatMap(each => [...each.querySelectorAll<HTMLElement>(PRESSABLE)])
  const spots = controls.filter(isPressable).map(spotOf)
  const picture = { isTheirs, spots, takenAt, shownAt: Number.POSITIVE_INFINITY }
  pictures.push(picture)
  return picture
}

/** When the user did it: a busy page hears of it later, and has drawn something else by then. */
function timeOf({ timeStamp }: Event): number {
  const now = performance.now()
  // Not every platform dates its events by the clock of the page.
  return timeStamp <= now && timeStamp > now - LONGEST_PRESS_MS ? timeStamp : now
}

/** Follows the presses of the page, and what the gate hears. */
export function watchPresses(scope: Scope): void {
  for (const heard of ['receive', 'change'] as const) scope.add(wsGate.on(heard, beforeChange))
  const capture = { capture: true }
  const begin = (event: Event) => {
    pressedAt = timeOf(event)
    releasedAt = Number.POSITIVE_INFINITY
  }
  const release = (event: Event) => (releasedAt = timeOf(event))
  scope.listen(window, 'pointerdown', begin, capture)
  const isPress = ({ key, repeat }: KeyboardEvent) => !repeat && (key === 'Enter' || key === ' ')
  scope.listen<KeyboardEvent>(window, 'keydown', event => isPress(event) && begin(event), capture)
  for (const type of ['pointerup', 'pointercancel', 'keyup']) scope.listen(window, type, release, capture)
  scope.listen<PointerEvent>(window, 'click', judge, capture)
  for (const type of ['pointerdown', 'click', 'keydown', 'input', 'wheel'])
    scope.listen(window, type, beforeChoice, { capture: true, passive: true })
}

function judge(event: PointerEvent): void {
  const now = timeOf(event)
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
  const holds = ({ box }: Spot) =>
    x > box.left - ROUNDED && x < box.right + ROUNDED && y > box.top - ROUNDED && y < box.bottom + ROUNDED

  const isTwice = event.detail > 1 || event.pointerType === 'touch'
  const former = isTwice && pressed && now - pressed.at < DOUBLE_MS && holds(pressed) ? pressed : spot
  if (former.meaning !== spot.meaning || !isMeant(spot.meaning, holds, beganAt)) swallow(event)
  else pressed = { ...spot, at: now }
}

/** Whether the place said the same when the press began, and for long enough before. */
function isMeant(meaning: string, holds: (spot: Spot) => boolean, beganAt: number): boolean {
  const seen = pictures.filter(({ isTheirs, takenAt }) => !(isTheirs && takenAt >= beganAt))
  const first = seen.findIndex(({ shownAt }) => shownAt > beganAt - READING_MS)
  if (first < 0) return true
  /** What the user takes the place for. */
  let read: string[] = []
  /** What it said when they were about to change something themselves: they know what it says then. */
  let chosen: string | undefined
  for (const { spots, isTheirs, takenAt } of seen.slice(first)) {
    const there = wordsOf(spots.filter(holds))
    if (read.length === 0 || (there.length > 0 && chosen === read.join())) read = there
    if (read.length === 0 && takenAt > beganAt) return false
    chosen = isTheirs ? there.join() : undefined
  }
  return read.length === 0 || chosen === read.join() || read.includes(meaning)
}

/** What the controls at a place say. A card or a figure says nothing, and only without a control over it. */
function wordsOf(spots: readonly Spot[]): string[] {
  const words = spots.map(({ meaning }) => meaning)
  return words.some(Boolean) ? words.filter(Boolean) : words.slice(0, 1)
}

const spotOf = (element: HTMLElement): Spot => ({
  box: element.getBoundingClientRect(),
  meaning: element.matches(CONTROL) ? meaningOf(element) : '',
})

function isPressable(control: HTMLElement): boolean {
  const { left, top, right, bottom } = control.getBoundingClientRect()
  // Pinched larger, some browsers tell the part in view as the inner size; without its address bar, others keep the root's.
  const { clientWidth, clientHeight } = document.documentElement
  const isInSight =
    right > 0 && bottom > 0 && left < Math.max(innerWidth, clientWidth) && top < Math.max(innerHeight, clientHeight)
  if (!isInSight || control.matches(':disabled')) return false
  // A window that has just come fades in, and takes presses once it could be read.
  const isComing = control.closest('dialog')?.style.pointerEvents === 'none'
  if (isComing) return control.checkVisibility()
  const isShown = control.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  return isShown && getComputedStyle(control).pointerEvents !== 'none'
}

/**
 * A control in a label means what the label does. Suits are drawn, not written. What is merely clickable shows something,
 * and does the same whatever that is.
 */
function meaningOf(control: HTMLElement): string {
  const whole = control.closest('label') ?? control
  const { code, action } = whole.dataset
  const question = whole.closest<HTMLElement>('[data-decides]')?.dataset.decides
  const words = whole.matches('.clickable') ? 'shown' : whole.textContent.trim()
  return [question, code, action, whole.ariaLabel, words].join('\n')
}
