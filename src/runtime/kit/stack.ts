import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { type End, Scope } from '../../base/scope'
import { isGuest, person, session } from '../../gate/session'
import type { Content } from '../../lang/phrases'
import { isTyping } from '../shell/mode'
import { cssInject } from '../styles'
import { dropSpinners } from '../waiting'
import { isBegun } from './begun'
import { nameWindow } from './card'
import { setNearFull } from './nearfull'
import { forgetBefore } from './press'
import { announceHidden, announceShown, isVisible, type ShownHooks, whenHidden } from './shown'
import { READING_MS, swallowSecondClick, swallowUnread } from './swallow'

declare module '../../base/bus' {
  interface BusEvents {
    /** A big window has closed; the value is the page message that carried the event. */
    bigwindowclose: unknown
  }
}

/** What a card window shows; what is missing stays as it is. */
export interface WinBody {
  title?: Content
  /** A picture id, shown before the title. */
  picture?: string
  html?: Content
}

/** A modal window of the client, made by `makeBigWindow`. */
export interface BigWindow extends HTMLDialogElement, ShownHooks {
  /** What the window was made with; owners read their own options from it. */
  options: object
  /** Stands in a parent of its own instead of the body. */
  inner?: boolean
  /** Ends when the window closes. Whoever waits for an answer keeps it: opened anew, the window is about something else. */
  showing?: Scope
  setWinBody(body: WinBody): void
  /** Replaces what the card holds under its title. */
  body(content: Content): void
  /** Shows the window, or brings an open one to the top. */
  show(): Promise<void>
  /**
   * Shows the window and gives the value that it closes with; "cancel" when it is dismissed, or when what it is about
   * has ended. A question keeps the user from tables that call them; what they only look through does not.
   */
  promiseShow(within?: Scope, isQuestion?: boolean): Promise<string>
  /** The window above closed, and this one is on top again. */
  onreturn?(): void
}

const FIRST_LAYER = 100_000
const TEXT_FIELD =
  'textarea:enabled, input:enabled:not([hidden], [type="hidden"], [type="checkbox"], [type="radio"], [type="range"])'

/** Open windows, the top one last. */
const stack: BigWindow[] = []

/** Until when a window that came while the user was typing takes no answer from the keyboard. */
const deafUntil = new WeakMap<BigWindow, number>()
const DEAF_MS = 1000
/** Close events still to come that mean nothing any more. */
const staleEvents = new WeakMap<BigWindow, number>()

export const isBigWindow = (element: Element): element is BigWindow =>
  element instanceof HTMLDialogElement && element.classList.contains('bigwindow')

/** Opens the window above all others, once its style sheet is there. */
export async function showBigWindow(window: BigWindow, argument?: unknown): Promise<void> {
  finishEarly(window)
  const isCalled = coming === undefined
  dropSpinners()
  if (!window.isConnected) document.body.append(window)
  await cssInject('bigwindow')
  finishEarly(window)
  window.returnValue = ''
  if (window.parentElement !== document.body && !window.inner) document.body.append(window)
  openOnTop(window, isCalled)
  announceShown(window, argument)
}

/** Windows that ask about something that lasts: a game, a deal, a person. */
const questions = new Set<BigWindow>()

/** Whether the user is being asked about what they have before them. */
export const isAsked = (): boolean => questions.size > 0

export async function promiseShow(window: BigWindow, within?: Scope, isQuestion = true): Promise<string> {
  if (within?.ended) return 'cancel'
  finishEarly(window)
  const closed = whenHidden(window)
  const shown = showBigWindow(window)
  let isAnswered = false
  // What came by itself is not about that.
  if (within && isQuestion && !coming) questions.add(window)
  const release = within?.add(() => {
    questions.delete(window)
    void shown.then(() => isAnswered || closeDialog(window))
  })
  const answer = String(await closed)
  isAnswered = true
  release?.()
  return answer
}

/** Whether a key is still meant for the field that had the focus before the window came. */
export const isDeaf = (window: BigWindow): boolean =>
  uncalled.has(window) || performance.now() < (deafUntil.get(window) ?? 0)

/** Whoever goes on typing has not looked at the window yet. */
export const typesOn = (window: BigWindow): unknown => deafUntil.set(window, performance.now() + DEAF_MS)

/** Windows that nobody has pressed for, until the user turns to them. */
const uncalled = new WeakSet<Element>()
/** They end when the window could be read. */
const readings = new WeakMap<Element, Scope>()
/** Opens one that does not stand yet. */
let coming: (() => Promise<unknown>) | undefined
let comingSince = 0
/** What does not stand by then waits for an answer that may never come, and the others need not. */
const COMING_MS = 10_000

export const isWindowComing = (): boolean => coming !== undefined && performance.now() < comingSince + COMING_MS

/** Opens a window that nobody has pressed for. It takes no key, however late, before the user has turned to it. */
export async function openUncalled<T>(open: () => Promise<T>): Promise<T> {
  coming = open
  comingSince = performance.now()
  try {
    return await open()
  } finally {
    if (coming === open) coming = undefined
  }
}

export const turnTo = (window: BigWindow): unknown => uncalled.delete(window)

/**
 * Windows that make room for a while: nobody is told that they have closed, and they keep what was typed. True: until
 * their person is back.
 */
const aside = new Map<BigWindow, boolean>()

function moveAside(window: BigWindow, isLeft: boolean): void {
  expectStaleEvent(window)
  // It fades, and until then would seem to be written in.
  window.querySelector<HTMLElement>(':focus')?.blur()
  window.close()
  Bus.delay('bigwindowclose')
  aside.set(window, isLeft)
}

function bringBack(window: BigWindow): void {
  if (aside.delete(window) && !window.open) appear(window, coming === undefined)
}

/** Puts a window aside. The result brings it back, unless it was closed meanwhile. */
export function putAside(window: BigWindow): End {
  moveAside(window, false)
  return () => bringBack(window)
}

/** The window's person has left: nobody else sees it, and only what they have begun waits for them. */
export function leaveWindow(window: BigWindow): void {
  if (!window.open) return
  if (isBegun(window)) moveAside(window, true)
  else closeDialog(window)
}

/** Closes a dialog with a text as its value, or without one. */
export function closeDialog(dialog: HTMLDialogElement, value?: unknown): void {
  if (isBigWindow(dialog) && aside.delete(dialog)) {
    dialog.returnValue = typeof value === 'string' ? value : ''
    finishClosing(dialog)
  }
  if (!dialog.open) return
  if (typeof value === 'string') dialog.close(value)
  else dialog.close()
}

/** The steps that follow the closing of a window; it listens to its own close event with this. */
export function onWindowClosed(event: Event): void {
  const window = event.currentTarget as BigWindow
  if (event.target !== window) return
  const stale = staleEvents.get(window) ?? 0
  if (stale > 0) staleEvents.set(window, stale - 1)
  else finishClosing(window)
}

/** The open windows from the top down; transparent ones do not count. */
export function openWindows(): HTMLElement[] {
  const counts = (element: Element) => isVisible(element) && !element.classList.contains('transparent')
  const stacked = stack.filter(counts).reverse()
  if (stacked.length > 0) return stacked
  return [...document.querySelectorAll<HTMLElement>('dialog, .bigwindow')].filter(counts).reverse()
}

/** Whether Escape and the back step leave the window open: it waits for an answer, or has just come by itself. */
export function refusesEscape(window: Element): boolean {
  return (
    (uncalled.has(window) && readings.get(window)?.ended === false) ||
    window.matches('[data-noescape]') ||
    window.querySelector('[data-noescape], [data-closeselect="cancel"]:not([data-closebyescape])') !== null
  )
}

/**
 * Runs a task during which an outside script puts its own overlay into the page. Under a modal window that overlay
 * could be neither seen nor used, so the windows stay open as plain ones meanwhile.
 */
export async function whileNotModal<T>(task: () => Promise<T>): Promise<T> {
  reopenAll(window => (window.open = true))
  try {
    return await task()
  } finally {
    reopenAll(window => window.showModal())
  }
}

function reopenAll(open: (window: BigWindow) => void): void {
  for (const window of stack.filter(each => each.open)) {
    expectStaleEvent(window)
    window.close()
    open(window)
  }
}

/**
 * The platform tells of a closing after the current work. For a window that is shown again before, or gets other content,
 * it is told now, with the value it closed with: it concerns those who used it before.
 */
export function finishEarly(window: BigWindow): void {
  if (aside.has(window)) closeDialog(window)
  if (window.open || !stack.includes(window)) return
  expectStaleEvent(window)
  finishClosing(window)
}

function finishClosing(window: BigWindow): void {
  const wasTop = stack.at(-1) === window
  leaveStack(window)
  window.showing?.end()
  const below = stack.at(-1)
  if (wasTop && below?.open) below.onreturn?.()
  Bus.delay('bigwindowclose')
  try {
    announceHidden(window, window.returnValue || undefined)
  } finally {
    setNearFull(window, false)
  }
}

function openOnTop(window: BigWindow, isCalled: boolean): void {
  const isTop = stack.at(-1) === window
  leaveStack(window)
  window.style.zIndex = String(Number(stack.at(-1)?.style.zIndex ?? FIRST_LAYER - 1) + 1)
  stack.push(window)
  if (window.open && !isTop) {
    // The platform orders modal dialogs by their opening alone.
    expectStaleEvent(window)
    window.close()
  }
  if (!window.open) {
    if (!isCalled) coming = undefined
    if (!window.showing || window.showing.ended) beginShowing(window)
    nameWindow(window)
    appear(window, isCalled)
  }
  for (const notice of document.querySelectorAll<HTMLElement>('.toast:popover-open')) {
    notice.hidePopover()
    notice.showPopover()
  }
}

function beginShowing(window: BigWindow): void {
  window.showing = new Scope()
  window.showing.add(
    whoComes(who => {
      if (who === 'other') closeDialog(window)
      else if (who === 'guest') leaveWindow(window)
      else if (aside.get(window)) bringBack(window)
    }),
  )
}

/** No press and no key is meant for a window before it could be read. */
function appear(window: BigWindow, isCalled: boolean): void {
  const cameAt = performance.now()
  deafUntil.set(window, cameAt + (isTyping(document.activeElement) ? DEAF_MS : READING_MS))
  if (isCalled) uncalled.delete(window)
  else uncalled.add(window)
  window.style.pointerEvents = 'none'
  const reading = swallowUnread(systemClock, window.showing)
  reading.add(() => {
    window.style.pointerEvents = ''
    if (isCalled && window.open) forgetBefore(cameAt)
  })
  readings.set(window, reading)
  swallowSecondClick()
  window.showModal()
  focusInside(window)
}

/**
 * Tells who is here now. A window shows what is a person's own, and acts in their name; a guest's goes on with the person
 * who signs in. Whoever was only signed out may come back to it.
 */
export function whoComes(hear: (who: 'owner' | 'guest' | 'other') => void): End {
  let owner = person()
  return Bus.on('sessionchanged', () => {
    if (!session.uid) return
    owner ??= person()
    hear(person() === owner ? 'owner' : isGuest() ? 'guest' : 'other')
  })
}

/** The platform would take the first control, which is the one that closes the window. */
function focusInside(window: BigWindow): void {
  if (window.querySelector('[autofocus]') && !uncalled.has(window)) return
  // What is hidden takes no focus.
  const first = (controls: string) =>
    [...window.querySelectorAll<HTMLElement>(controls)].find(control => control.checkVisibility())
  // A field that takes the focus on a phone covers half of the window with the keyboard.
  const field = matchMedia('(pointer: fine)').matches && first(TEXT_FIELD)
  const answer = field || first('button:is(.default, .primary):enabled')
  const target = (!uncalled.has(window) && answer) || window
  target.focus({ preventScroll: true })
}

const expectStaleEvent = (window: BigWindow) => staleEvents.set(window, (staleEvents.get(window) ?? 0) + 1)

function leaveStack(window: BigWindow): void {
  const place = stack.indexOf(window)
  if (place >= 0) stack.splice(place, 1)
}
