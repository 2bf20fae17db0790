import type { Scope } from '../../base/scope'
import { READING_MS, swallow } from './swallow'

/**
 * What stands under the pointer may change by itself, but a press counts only for what it began on, and only when that
 * could be read. It holds for the controls in elements with the mark `data-decides`, whose value is the question that
 * they answer, if there is one. What says the same as before, follows from a choice of the user's own or appears where
 * nothing could be pressed counts at once. Nobody has to tell of a change: the page is watched.
 */

/** The platform counts the clicks of a mouse, without an end. It does not count all those of a finger. */
const DOUBLE_MS = 500
/** Nobody holds a button down for longer. */
const LONGEST_PRESS_MS = 10_000
const CONTROL = 'button, a, label, input, select, [role="button"], .clickable'
/** A card or a figure is no control, but a press that was meant for one is not meant for what covers it. */
const PRESSABLE = `${CONTROL}, [draggable_old]`
const DECIDES = '[data-decides]'
const CHANGES = {
  subtree: true,
  childList: true,
  characterData: true,
  attributeOldValue: true,
  attributeFilter: ['class', 'hidden', 'disabled', 'open', 'aria-label', 'data-code', 'data-action', 'data-decides'],
}

interface Spot {
  readonly box: DOMRect
  readonly meaning: string
}

/** What could be pressed in a page. Nobody has looked where nothing was to decide. */
interface View {
  spots: readonly Spot[] | undefined
  /** When the user saw it change. */
  until: number
  /** They have changed it themselves, and know what it says since. */
  isTheirs: boolean
}

/** The last view of a page is what stands there now. */
let views = new WeakMap<Element, View[]>()
/** Pages that have changed since the last frame, and whether only by the user. */
const changed = new Map<HTMLElement, boolean>()
/** The user is doing something, and what changes now follows from that. */
let isChoosing = false
/** A click follows its press at once, if at all: a scroll and the Enter of a line become none. */
const CLICK_MS = 300
/** When the press began that has not become a click yet, and when it ended. */
let pressedAt: number | undefined
let releasedAt = 0
/** The last press that counted: its other half presses nothing else. */
let pressed: (Spot & { at: number }) | undefined

const elementAt = (node: Node) => (node instanceof Element ? node : node.parentElement)
const pageOf = (node: Node) => elementAt(node)?.closest<HTMLElement>('dialog, .swipe_page') ?? document.body

/** Follows the presses of the page, and what they are meant for. */
export function watchPresses(scope: Scope): void {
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
  const choose = () => {
    isChoosing = true
    setTimeout(() => (isChoosing = false))
  }
  for (const type of ['pointerdown', 'click', 'keydown', 'input', 'wheel'])
    scope.listen(window, type, choose, { capture: true, passive: true })
  // What has moved with the page has not changed.
  const forget = ({ target }: Event) => (target as ParentNode).querySelector?.(DECIDES) && (views = new WeakMap())
  scope.listen(window, 'scroll', forget, capture)
  scope.listen(window, 'resize', () => (views = new WeakMap()))
  const observer = new MutationObserver(noteChanges)
  observer.observe(document.body, CHANGES)
  scope.add(() => observer.disconnect())
}

/** The page is marked until it could be read, for programs that press faster than people. */
function noteChanges(records: readonly MutationRecord[]): void {
  const pages = new Set(records.filter(isOfControls).map(({ target }) => pageOf(target)))
  if (pages.size > 0 && changed.size === 0) requestAnimationFrame(() => setTimeout(look))
  for (const page of pages) {
    changed.set(page, isChoosing && changed.get(page) !== false)
    if (!isChoosing) page.dataset.unread = ''
  }
}

/** Cards and clocks change all the time, and much is written that stands there already. */
function isOfControls({ target, addedNodes, removedNodes, attributeName, oldValue }: MutationRecord): boolean {
  if (attributeName && (target as Element).getAttribute(attributeName) === oldValue) return false
  const nodes = [...addedNodes, ...removedNodes]
  const holds = (node: Node) => node instanceof Element && (node.matches(CONTROL) || !!node.querySelector(CONTROL))
  return !!elementAt(target)?.closest(CONTROL) || (nodes.length > 0 ? nodes : [target]).some(holds)
}

/** Sees what has changed, once it is drawn. */
function look(): void {
  const now = performance.now()
  const pages = [...changed.keys()]
  for (const [page, isTheirs] of changed) {
    const former = views.get(page) ?? []
    const last = former.at(-1)
    const spots = spotsOf(page)
    if (last && isSame(last.spots, spots)) continue
    if (last) Object.assign(last, { until: now, isTheirs })
    const recent = former.filter(({ until }) => until > now - LONGEST_PRESS_MS)
    views.set(page, [...recent, { spots, until: Number.POSITIVE_INFINITY, isTheirs: false }])
  }
  changed.clear()
  if (pages.length > 0) setTimeout(() => pages.forEach(settle), READING_MS)
}

/** What glides has come to rest by now. */
function settle(page: HTMLElement): void {
  const history = views.get(page)
  const until = history?.at(-2)?.until ?? 0
  if (changed.has(page) || until > performance.now() - READING_MS) return
  if (history) history.at(-1)!.spots = spotsOf(page)
  delete page.dataset.unread
}

const isSame = (some: View['spots'], others: View['spots']) =>
  some?.length === others?.length &&
  (some ?? []).every(({ box: { x, y }, meaning }, index) => {
    const other = others![index]!
    return meaning === other.meaning && Math.abs(x - other.box.x) < 1 && Math.abs(y - other.box.y) < 1
  })

/** When the user did it: a busy page hears of it later, and has drawn something else by then. */
function timeOf({ timeStamp }: Event): number {
  const now = performance.now()
  // Not every platform dates its events by the clock of the page.
  return timeStamp <= now && timeStamp > now - LONGEST_PRESS_MS ? timeStamp : now
}

function judge(event: PointerEvent): void {
  const now = timeOf(event)
  // A screen reader clicks without a press.
  const beganAt = pressedAt !== undefined && now - releasedAt < CLICK_MS ? pressedAt : now
  pressedAt = undefined
  const control = (event.target as Element).closest?.<HTMLElement>(CONTROL)
  const isFromCode = !event.isTrusted && event.detail === 0
  if (isFromCode || !control?.closest(DECIDES)) return
  const spot = spotOf(control)
  const { left, top, width, height } = spot.box
  // A key and a screen reader press the control itself.
  const [x, y] = event.detail > 0 ? [event.clientX, event.clientY] : [left + width / 2, top + height / 2]
  const holds = ({ box }: Spot) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom

  const isTwice = event.detail > 1 || event.pointerType === 'touch'
  const former = isTwice && pressed && now - pressed.at < DOUBLE_MS && holds(pressed) ? pressed : spot
  look()
  const history = views.get(pageOf(control)) ?? []
  if (former.meaning !== spot.meaning || !isMeant(spot.meaning, history, holds, beganAt)) swallow(event)
  else pressed = { ...spot, at: now }
}

/** Whether the place said the same when the press began, and for long enough before. */
function isMeant(meaning: string, history: readonly View[], holds: (spot: Spot) => boolean, beganAt: number): boolean {
  /** What the user takes the place for. */
  let read: string[] | undefined
  let there: string[] = []
  let change: View | undefined
  for (const view of history) {
    if (view.until <= beganAt - READING_MS) continue
    const now = view.spots ? wordsOf(view.spots.filter(holds)) : ['']
    if (read?.length === 0 && now.length > 0 && !change?.isTheirs && change!.until > beganAt) return false
    if (!read?.length || (change?.isTheirs && there.join() === read.join())) read = now
    there = now
    change = view
  }
  return !read?.length || read.includes(meaning)
}

/** What the controls at a place say. A card or a figure says nothing, and only without a control over it. */
function wordsOf(spots: readonly Spot[]): string[] {
  const words = spots.map(({ meaning }) => meaning)
  return words.some(Boolean) ? words.filter(Boolean) : words.slice(0, 1)
}

/** A table in the background changes as often as the one in front. */
function spotsOf(page: HTMLElement): View['spots'] {
  const isDeciding = page.checkVisibility() && (page.matches(DECIDES) || page.querySelector(DECIDES))
  return isDeciding ? [...page.querySelectorAll<HTMLElement>(PRESSABLE)].filter(isPressable).map(spotOf) : undefined
}

const spotOf = (element: HTMLElement): Spot => ({
  box: element.getBoundingClientRect(),
  meaning: element.matches(CONTROL) ? meaningOf(element) : '',
})

const isPressable = (control: HTMLElement) =>
  !control.matches(':disabled') &&
  control.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
  getComputedStyle(control).pointerEvents !== 'none'

/**
 * A control in a label means what the label does. Suits are drawn, not written. What is merely clickable shows something,
 * and does the same whatever that is. A clock says nothing new.
 */
function meaningOf(control: HTMLElement): string {
  const whole = control.closest('label') ?? control
  const { code, action } = whole.dataset
  const question = whole.closest<HTMLElement>('[data-decides]')?.dataset.decides
  const clocks = [...whole.querySelectorAll('ozu-timer')].map(({ textContent }) => textContent)
  const text = clocks.reduce((rest, clock) => rest.replace(clock, ''), whole.textContent)
  const words = whole.matches('.clickable') ? 'shown' : text.trim()
  return [question, code, action, whole.ariaLabel, words].join('\n')
}
