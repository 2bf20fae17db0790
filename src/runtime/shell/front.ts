import { type Clock, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { place } from '../../base/place'
import { type End, Scope } from '../../base/scope'
import { person, session } from '../../gate/session'
import { goLocation } from '../history'
import { Hands, hands, LEFT_MS } from '../input/hands'
import { isBegun } from '../kit/begun'
import { closeBigWindows, putBegunAside } from '../kit/closing'
import { isAsked, isWindowComing, openUncalled, openWindows, whoComes } from '../kit/stack'
import { changeByItself } from './by-itself'
import { isTyping } from './mode'
import { asksUser, isCalling, isWaiting, type Page, type TableOnPage } from './page'
import type { Sheets } from './sheets'
import { swiper } from './swiper'

/**
 * What comes by itself. The user waits for an "answer", so that it comes also to whoever has just pressed something. A
 * "table" that wants a move comes to whoever is still; a "window", to those who neither play nor look at another one.
 */
type Kind = 'answer' | 'table' | 'window'

interface Call {
  kind: Kind
  /** The call is forgotten when this ends; without it, when the user goes elsewhere and could see that they are called. */
  within?: Scope | undefined
  /** Whether it still means anything. */
  holds(): boolean
  go(): void
  /** Whether it may come to a user who has this page before them. */
  suits?(current: Page | undefined): boolean | undefined
  isAwaited?: boolean | undefined
}

interface Waiting extends Call {
  /** Since when the user could see it. */
  since: number
  /** Where the user is called from. */
  from: Scope
}

/** What a window that opens by itself belongs to. */
export interface Occasion {
  /** The moment that it is about. */
  within?: Scope | undefined
  /** An element of its page: the window waits until that page is in front. */
  at?: Element | undefined
  /** Where the user has asked for it: as long as they are there, it opens at once. */
  from?: Scope | undefined
  /** They wait for what it tells: it also comes over other windows, unless something was begun there. */
  isAwaited?: boolean | undefined
  /** It has made room for a table, and does not lie over what is asked there. */
  madeRoom?: boolean
}

const LOOK_MS = 250
/** Whoever goes elsewhere so soon was about to, and has not seen that they are called. */
const SEEING_MS = 2000
/** What is typed into the frame of a card's number is not told. */
const FRAMES = '.cardform iframe, .formwindow iframe'
const LEFT_FRAME_MS = 180_000
/** Whoever has just come by a link to a table, a person or a problem is not led to their own table. */
const ARRIVAL_MS = 10_000

/**
 * Decides what comes to the front. Where the user goes, they go at once. Whatever else would take them somewhere, or open
 * over what they do, asks here and takes only who is free: not while the table in front waits for them, while they are
 * asked, type, drag or have just pressed something, or while the tab is hidden. Until then the notifier counts the tables
 * that wait. Whatever the user has begun counts only as long as they touch something.
 */
export class Front {
  private readonly calls = new Map<unknown, Waiting>()
  private looking: End | undefined
  private readonly arrivedAt: number
  /** When a game that the user has waited for came to them. */
  private begunAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly stack: Pick<Sheets, 'current'>,
    private readonly clock: Clock = systemClock,
    address = openedAddress(),
    private readonly hands = new Hands(clock),
  ) {
    this.arrivedAt = /^\/[gp]\/./.test(address) ? clock.now() : Number.NEGATIVE_INFINITY
    document.addEventListener('visibilitychange', () => {
      for (const call of this.calls.values()) call.since = clock.now()
    })
    // A busy page looks too late to find the user there.
    addEventListener('swipechange', ({ detail: { page, prev } }) => {
      if (this.calls.get(page?.gameObject)?.kind === 'answer') this.calls.delete(page?.gameObject)
      const left = this.calls.get(prev?.gameObject)
      if (left && clock.now() >= left.since + LOOK_MS) this.calls.delete(prev?.gameObject)
    })
  }

  /** The page was opened a moment ago by such a link. */
  get isArriving(): boolean {
    return this.clock.now() - this.arrivedAt < ARRIVAL_MS
  }

  /** A game of the user's goes on before them, and no window comes by itself. A table that has just come does not say so yet. */
  get isInGame(): boolean {
    const { current } = this.stack
    return isInGame(current) || (!!current?.gameObject && this.clock.now() < this.begunAt + ARRIVAL_MS)
  }

  /** A table wants the user's move or answer. */
  wantsMove(table: TableOnPage, go: () => void): void {
    this.call(table, {
      kind: 'table',
      go,
      holds: () => isCalling(table) && !table.obsolete,
      // A question takes nobody from a game that goes on, nor "Play again?" from the same question.
      suits: current =>
        isInGame(current) ? table.isPlaying && table.waitAction : table.isPlaying || !(current && isWaiting(current)),
    })
  }

  /** A game that the user has waited for begins. Whoever is there already may leave again. */
  begins(table: TableOnPage, go: () => void): void {
    const holds = () => !table.obsolete && !table.isOver && this.stack.current?.gameObject !== table
    const come = () => {
      this.begunAt = this.clock.now()
      go()
    }
    this.call(table, { kind: 'answer', go: come, holds })
  }

  /** The user is taken there as soon as they are free, unless they go somewhere by themselves before. */
  expect(what: unknown, go: () => void, within = place()): void {
    this.call(what, { kind: 'answer', go, within, holds: () => true })
  }

  /**
   * Opens a window that nobody has pressed for as soon as the user is free for it, one after another:
   * `await front().open(() => window.promiseShow(), { within: tour.scope })`. Gives what `show` gives, or nothing when
   * the occasion had ended before.
   */
  open<T>(
    show: () => Promise<T>,
    { within = new Scope(), at, from, isAwaited, madeRoom }: Occasion = {},
  ): Promise<T | undefined> {
    if (from && !from.ended && !within.ended) return show()
    // Nor is it for whoever sits down at this device next.
    const owner = person()
    const waits = within.child()
    waits.add(whoComes(who => who === 'other' && waits.end()))
    return new Promise(resolve => {
      waits.add(() => resolve(undefined))
      const go = () => {
        resolve(openUncalled(show))
        waits.end()
      }
      const suits = (current?: Page) =>
        (!owner || owner === session.uid) &&
        !this.isInGame &&
        !(madeRoom && current?.gameObject?.isAsked && !isOver(current)) &&
        (at?.closest('.swipe_page') ?? current) === current
      if (!waits.ended) this.call(go, { kind: 'window', go, within: waits, holds: () => true, suits, isAwaited })
    })
  }

  /** Closes the windows over the page that has come. A form that was begun makes room for a table while that plays or asks. */
  clearTable(): void {
    const bringBack = this.stack.current?.gameObject && putBegunAside()
    closeBigWindows()
    if (bringBack) void this.open(async () => bringBack(), { madeRoom: true })
  }

  private call(what: unknown, call: Call): void {
    this.calls.set(what, { ...call, since: this.clock.now(), from: place() })
    this.look()
  }

  private look(): void {
    this.looking?.()
    this.looking = undefined
    for (const [what, call] of this.calls) {
      if (this.clock.now() < call.since + SEEING_MS) call.from = place()
      if ((call.within ?? call.from).ended || !call.holds()) this.calls.delete(what)
      else if (this.isFree(call)) {
        this.take(what, call)
        return
      }
    }
    if (this.calls.size > 0) this.looking = this.clock.after(LOOK_MS, () => this.look())
  }

  private isFree({ kind, suits, since, isAwaited }: Waiting): boolean {
    const { current } = this.stack
    const goesOn = this.hands.goOn(isFrameOpen() ? LEFT_FRAME_MS : LEFT_MS)
    // Over another table, a question would seem to be about that one.
    if (document.hidden || this.hands.areHolding || (goesOn && (isWriting() || isAsked()))) return false
    if (current && !isOver(current)) {
      const mayAnswer = goesOn || this.clock.now() < since + LEFT_MS
      if (isWaiting(current) || (mayAnswer && asksUser(current))) return false
    }
    if (suits && !suits(current)) return false
    if (kind === 'answer') return true
    if (this.isArriving || !this.hands.areStill || current?.gameObject?.isJustOver) return false
    if (kind === 'table') return !(goesOn && openWindows().some(isBegun))
    return !isWindowComing() && !openWindows().some(window => !isAwaited || isBegun(window))
  }

  private take(what: unknown, call: Call): void {
    log('front: the user is free and is taken there')
    const calls = [...this.calls]
    let hasMoved = false
    if (call.kind === 'window') call.go()
    else hasMoved = changeByItself(this.stack, call.go, this.clock)
    if (hasMoved) this.clearTable()
    // They still call, since the user has not gone by themselves; so does a table that has come, which they may leave unseen.
    for (const [each, other] of calls) {
      this.calls.set(each, { ...other, from: place(), since: hasMoved ? this.clock.now() : other.since })
    }
    if (call.kind !== 'table' || !hasMoved) this.calls.delete(what)
    this.look()
  }
}

const isInGame = (page: Page | undefined) => page?.gameObject?.isPlaying === true

/** Whoever is asked to play again can answer at any time. */
const isOver = (page: Page) => page.gameObject?.isOver === true

const isFrameOpen = () => [...document.querySelectorAll(FRAMES)].some(frame => frame.checkVisibility())

/** A text has been begun, or is about to be on a phone. */
function isWriting(): boolean {
  const { activeElement, documentElement } = document
  if (documentElement.classList.contains('keyboardup') || activeElement?.matches(FRAMES)) return true
  if (!activeElement || !isTyping(activeElement)) return false
  return Boolean((activeElement as HTMLInputElement).value ?? activeElement.textContent)
}

/** The address bar may show another place by now. */
const openedAddress = () => new URL(performance.getEntriesByType('navigation')[0]?.name ?? location.href).pathname

let made: Front | undefined

/** The page's one owner of what stands in front. */
export const front = (): Front => (made ??= new Front(swiper(), systemClock, openedAddress(), hands()))

/** Goes where an answer leads that was asked for `from` a place, unless the user has left that since. */
export function goLater(from: Scope, to: string): void {
  front().expect('answer', () => goLocation(to), from)
}
