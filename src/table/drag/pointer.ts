import { systemClock } from '../../base/clock'
import { type End, Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { swallowNextClick } from '../../runtime/kit/swallow'
import { aimedAt, followAim } from './aim'
import type { Draginfo } from './draginfo'
import { findGlassSteal, reportStealLater } from './glass'
import { dragState, Grip } from './grip'
import { commonTarget, type Draggable, elementOf, MOVABLE, PIECES, type TargetElement } from './marks'
import type { Point } from './targets'

declare module '../../runtime/settings' {
  interface DeviceSettings {
    /** A card is played by a second press on it. */
    confirmcardmove?: boolean
  }
}

type Press = MouseEvent | TouchEvent

/** So soon after a press that has played something, one at the same place, or where the piece went, is its other half. */
const DOUBLE_MS = 300
const DOUBLE_PX = 24
/** It also is while nobody can have read the next move, but not for longer than this. */
const LONGEST_DOUBLE_MS = 1000
/** After a touch the platform repeats it as presses of a mouse. */
const ECHO_MS = 800
/** What lies over the table is not the table, whatever is picked beneath. */
const NOT_TABLE = '.skipdragmove, dialog, [popover]'
const CAPTURE = { capture: true, passive: false }

let listeners: Scope | undefined
let users = 0
let lastTouchTime = -Infinity
/** From a press of ours to its release. */
let press: Scope | undefined
/** The former press, if it has played something. */
let played: (Point & { at: number; to: TargetElement | undefined }) | undefined
/** The finger that pressed last: another that brushes the screen meanwhile lets nothing go. */
let finger: number | undefined

/** The page listens once for all move inputs, and only while there is one. The result gives this one's share up. */
export function listenToPointer(): End {
  if (users++ === 0) {
    listeners = new Scope()
    followAim(listeners)
    listeners.listen(document, 'touchstart', viaTouch(touchstart), CAPTURE)
    listeners.listen(document, 'touchend', viaTouch(touchend), CAPTURE)
    listeners.listen(document, 'touchcancel', viaTouch(touchcancel), CAPTURE)
    listeners.listen(document, 'mousedown', notTouchEcho(touchstart), CAPTURE)
    listeners.listen(document, 'mouseup', notTouchEcho(touchend), CAPTURE)
    listeners.add(() => press?.end())
    listeners.add(() => (played = undefined))
  }
  return () => {
    if (--users === 0) listeners?.end()
  }
}

const viaTouch = (handle: (event: Press) => void) => (event: Press) => {
  lastTouchTime = event.timeStamp
  handle(event)
}

const notTouchEcho = (handle: (event: Press) => void) => (event: Press) => {
  if (event.timeStamp - lastTouchTime > ECHO_MS) handle(event)
}

function pointOf(event: Press): Point | undefined {
  const source = 'touches' in event ? (event.touches[0] ?? event.changedTouches[0]) : event
  return source && { x: source.clientX, y: source.clientY }
}

/** Two fingers zoom; beside the first button of a mouse there are those of the menu, of scrolling and of the way back. */
const isForPage = (event: Press) => ('touches' in event ? event.touches.length > 1 : event.button !== 0)

function touchstart(event: Press): void {
  const point = pointOf(event)
  if (isForPage(event) || !point || !(event.target instanceof Element)) return
  press?.end()
  finger = 'touches' in event ? event.touches[0]?.identifier : undefined
  const target = event.target as Draggable
  if (target.mytouch || 'mytouch' in target.dataset) return
  const pressed = aimedAt(target, point) as Draggable
  const movable = pressed.closest<Draggable>(`[${MOVABLE}]`)
  const element = !pressed.mydraggable && movable?.mydraggable ? movable : pressed
  const input = inputOf(element)
  const { grip } = dragState
  if (!isOtherHalf(event, point, element, input)) played = undefined
  // Whoever presses all things twice has not turned to the piece that they have just moved.
  if (input?.active || (!played && event.detail < 2)) input?.touch(element)
  if (played && !element.closest(NOT_TABLE) && !input?.picks(element)) consume(event)
  else if (grip) {
    const cover = element.closest(NOT_TABLE)
    if (cover && !cover.contains(grip.element)) return
    grip.measure()
    if (grip.fin(point)) finish(event)
    // A press elsewhere in the page lets the element go and still does what it was meant to.
    else if (input?.active) pressOn(element, input, event, false)
  } else if (!input) missed(element, point)
  else if (input.active && input.pressGoal(element)) finish(event)
  else if (input.active && !element.closest('.skipdragmove')) pressOn(element, input, event, true)
}

function pressOn(element: Draggable, input: Draginfo, event: Press, mayShake: boolean): void {
  const scope = consume(event)
  const entry = input.fastEntry(element)
  if (entry) {
    if (!input.raises(element) && input.trymove(element, entry)) {
      notePlayed(event, elementOf(entry))
      input.clear()
    }
  } else if (input.checkSelect(element)) return
  else if (input.drags.has(element)) {
    new Grip(element, input, pointOf(event))
    scope.listen(document, 'touches' in event ? 'touchmove' : 'mousemove', touchmove, CAPTURE)
  } else {
    if (mayShake) slot('shake')?.(element.figure ?? element)
    input.checkBounce()
  }
}

function finish(event: Press): void {
  consume(event)
  notePlayed(event)
}

/** The press, or its click, has played something. */
export function notePlayed(event: Press, to?: TargetElement): void {
  played = { ...pointOf(event)!, at: event.timeStamp, to }
}

/** When the answer comes at once, the next move is offered between the halves of a double press. */
function isOtherHalf({ timeStamp }: Press, { x, y }: Point, element: Draggable, input?: Draginfo): boolean {
  const isUnread = input?.active && timeStamp < input.readAt
  if (!played || timeStamp - played.at >= (isUnread ? LONGEST_DOUBLE_MS : DOUBLE_MS)) return false
  const isThere = played.to && (element === played.to || element.myParent === played.to)
  return isThere || Math.hypot(x - played.x, y - played.y) < DOUBLE_PX
}

/** A press that belongs to no move input. */
function missed(element: Element, { x, y }: Point): void {
  const steal = dragState.activeInputs.size > 0 && findGlassSteal(x, y)
  if (steal) reportStealLater(steal)
  const piece = element.closest<HTMLElement>(PIECES)
  if (!piece) return
  slot('shake')?.(piece)
  for (const input of dragState.activeInputs) input.checkBounce()
}

/** The press is ours, and so is the click that ends it. A touch that is cancelled has none. */
function consume(event: Press): Scope {
  if (event.cancelable) event.preventDefault()
  event.stopPropagation()
  press = new Scope()
  if (!('touches' in event)) press.add(swallowNextClick())
  return press
}

function touchmove(event: Press): void {
  const point = pointOf(event)
  if (!point || !dragState.grip?.follow(point)) return
  if (event.cancelable) event.preventDefault()
  event.stopPropagation()
}

function touchend(event: Press): void {
  if (isForPage(event) || ('touches' in event && [...event.touches].some(({ identifier }) => identifier === finger)))
    return
  // The click comes right after the release, or not at all.
  press?.after(systemClock, 0, press.end.bind(press))
  const { grip } = dragState
  if (grip?.dragging) {
    event.stopPropagation()
    // The touches that are left are other fingers.
    grip.release('touches' in event ? undefined : pointOf(event))
  } else {
    const clicked = clickedInput(event.target as Draggable)
    if (clicked?.onClick) {
      grip?.end()
      clicked.onClick(event, clicked)
      return
    }
    grip?.pick()
  }
  if (press && !press.ended) playTapped(event)
}

/** What was tapped, and not dragged, goes by itself where there is nothing to choose. */
function playTapped(event: Press): void {
  const { grip } = dragState
  const target = grip?.clickMode && grip.input.params.fastmove && commonTarget(grip.element)
  if (!target || grip.input.raises(grip.element) || !grip.input.trymove(grip.element, target)) return
  notePlayed(event, target)
  grip.input.clear()
}

/** The platform has taken the touch for itself: a call, a gesture of the system. */
function touchcancel(): void {
  press?.end()
  dragState.grip?.cancel()
  dragState.grip?.end()
}

function inputOf(element: Draggable | null): Draginfo | undefined {
  return element ? (element.mydraggable ?? inputOf(element.parentElement)) : undefined
}

function clickedInput(released: Draggable): Draginfo | undefined {
  if (released.mydraggable?.onClick) return released.mydraggable
  return [...dragState.activeInputs].find(input => input.allDropHolders?.some(holder => holder.contains(released)))
}
