import { type Clock, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { place } from '../../base/place'
import { type End, Scope } from '../../base/scope'
import { goLocation } from '../history'
import { isAsked } from '../kit/stack'
import { swallow } from '../kit/swallow'
import { isTyping } from './mode'
import { asksUser, isWaiting, type TableOnPage } from './page'
import type { Sheets } from './sheets'
import { swiper } from './swiper'

/** Something that would come forward: a table that wants a move, a game that begins, an answer that came late. */
interface Call {
  /** Whether it still means anything. */
  holds(): boolean
  go(): void
  /** The user waits for it, so that it need not wait until they are still. */
  isExpected: boolean
}

interface Waiting extends Call {
  /** Forgets the call; so does whoever goes elsewhere. */
  drop: End
}

const LOOK_MS = 250
/** A user who has pressed something goes on, and one who moves the mouse is about to press. */
const PRESSED_MS = 2000
const MOVED_MS = 500
/** A press that comes sooner was meant for what stood there before. */
const READING_MS = 350
/** Whoever has just come by a link to a table, a person or a problem is not led to their own table. */
const ARRIVAL_MS = 10_000

/**
 * Decides what comes to the front. Where the user goes, they go at once. Whatever else would take them somewhere asks
 * here, and takes only who is free: not while the table in front waits for them, while they are asked, type, drag or
 * have just pressed something, or while the tab is hidden. Until then the notifier counts the tables that wait.
 */
export class Front {
  private readonly calls = new Map<unknown, Waiting>()
  private looking: End | undefined
  private isPressing = false
  private stillAt = 0
  private readonly arrivedAt: number

  constructor(
    private readonly stack: Pick<Sheets, 'current'>,
    private readonly clock: Clock = systemClock,
    address = openedAddress(),
  ) {
    this.arrivedAt = /^\/[gp]\/./.test(address) ? clock.now() : Number.NEGATIVE_INFINITY
    this.followHands()
  }

  /** The page was opened a moment ago by such a link. */
  get isArriving(): boolean {
    return this.clock.now() - this.arrivedAt < ARRIVAL_MS
  }

  /** A table wants the user's move. */
  wantsMove(table: TableOnPage, go: () => void): void {
    this.call(table, { go, holds: () => table.waitAction === true && !table.obsolete, isExpected: false })
  }

  /** The user is taken there as soon as they are free, unless they go somewhere by themselves before. */
  expect(what: unknown, go: () => void, holds = () => true): void {
    this.call(what, { go, holds, isExpected: true })
  }

  private call(what: unknown, call: Call): void {
    this.calls.get(what)?.drop()
    this.calls.set(what, { ...call, drop: place().add(() => this.calls.delete(what)) })
    this.look()
  }

  private look(): void {
    this.looking?.()
    this.looking = undefined
    for (const call of this.calls.values()) {
      if (!call.holds()) call.drop()
      else if (this.isFree(call)) {
        this.take(call)
        return
      }
    }
    if (this.calls.size > 0) this.looking = this.clock.after(LOOK_MS, () => this.look())
  }

  private isFree({ isExpected }: Call): boolean {
    const { current } = this.stack
    // Over another table, a question would seem to be about that one.
    if (document.hidden || this.isPressing || isWriting() || isAsked()) return false
    if (current && (isWaiting(current) || asksUser(current))) return false
    return isExpected || this.clock.now() >= this.stillAt
  }

  private take(call: Waiting): void {
    log('front: the user is free and is taken there')
    call.drop()
    // The others still call: the user has not gone by themselves.
    const others = [...this.calls]
    const before = this.stack.current
    call.go()
    if (this.stack.current !== before) deafen(this.clock)
    for (const [each, other] of others) this.call(each, other)
  }

  private followHands(): void {
    const busy = (ms: number) => () => (this.stillAt = Math.max(this.stillAt, this.clock.now() + ms))
    const press = (isPressing: boolean) => () => {
      this.isPressing = isPressing
      busy(PRESSED_MS)()
    }
    const options = { capture: true, passive: true }
    addEventListener('pointerdown', press(true), options)
    for (const type of ['pointerup', 'pointercancel', 'dragend']) addEventListener(type, press(false), options)
    for (const type of ['keydown', 'wheel']) addEventListener(type, busy(PRESSED_MS), options)
    addEventListener('pointermove', busy(MOVED_MS), options)
    document.addEventListener('visibilitychange', busy(PRESSED_MS))
  }
}

/** A text has been begun, or is about to be on a phone. */
function isWriting(): boolean {
  const { activeElement, documentElement } = document
  if (documentElement.classList.contains('keyboardup')) return true
  // What is typed into the frame of a card's number is not told.
  if (activeElement?.matches('.cardform iframe')) return true
  if (!activeElement || !isTyping(activeElement)) return false
  return Boolean((activeElement as HTMLInputElement).value ?? activeElement.textContent)
}

/** The page changed by itself: what the user was about to press is gone. */
function deafen(clock: Clock): void {
  const reading = new Scope()
  for (const type of ['pointerdown', 'mousedown', 'touchstart', 'click'])
    reading.listen(window, type, swallow, { capture: true, passive: false })
  reading.after(clock, READING_MS, () => reading.end())
}

/** The address bar may show another place by now. */
const openedAddress = () => new URL(performance.getEntriesByType('navigation')[0]?.name ?? location.href).pathname

let made: Front | undefined

/** The page's one owner of what stands in front. */
export const front = (): Front => (made ??= new Front(swiper()))

/** Goes where an answer leads that was asked for `from` a place, unless the user has left that since. */
export function goLater(from: Scope, to: string): void {
  if (!from.ended) front().expect('answer', () => goLocation(to))
}
