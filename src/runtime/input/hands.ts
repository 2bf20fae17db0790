import { type Clock, systemClock } from '../../base/clock'

/** A user who has pressed something goes on, and one who moves the mouse is about to press. */
const PRESSED_MS = 2000
const MOVED_MS = 500
/** What was begun and not touched for so long has been left: a line, a form, an answer, a press. */
export const LEFT_MS = 10_000
const AWAY_MS = 30_000
/** Whoever types on without such a pause has not looked up yet. */
export const LOOKING_UP_MS = 1000

/**
 * When the user last touched something. Whatever is concluded about what they do, that they write, drag or think about an
 * answer, asks here whether they still go on with it: nobody says when they stop.
 */
export class Hands {
  touchedAt = Number.NEGATIVE_INFINITY
  private movedAt = Number.NEGATIVE_INFINITY
  private typedAt = Number.NEGATIVE_INFINITY
  private isPressing = false

  constructor(private readonly clock: Clock = systemClock) {
    const options = { capture: true, passive: true }
    const touch = () => (this.touchedAt = clock.now())
    for (const type of ['pointerdown', 'pointerup', 'pointercancel', 'pointermove', 'dragend']) {
      const follow = ({ buttons }: MouseEvent) => {
        // The release may go to a menu of the browser, and a right press opens one.
        this.isPressing = (buttons & 1) === 1
        if (this.isPressing || type !== 'pointermove') touch()
        else this.movedAt = clock.now()
      }
      addEventListener(type, follow as EventListener, options)
    }
    for (const type of ['keydown', 'input', 'wheel']) addEventListener(type, touch, options)
    addEventListener('input', () => (this.typedAt = clock.now()), options)
    // Also by a press in a frame.
    addEventListener('blur', touch)
    document.addEventListener('visibilitychange', touch)
  }

  /** Nothing is about to be pressed. */
  get areStill(): boolean {
    return !this.goOn(PRESSED_MS) && this.clock.now() >= this.movedAt + MOVED_MS
  }

  /** Whoever has not even moved the mouse for so long does not look for anything under it. */
  get areAway(): boolean {
    return this.clock.now() >= Math.max(this.touchedAt, this.movedAt) + AWAY_MS
  }

  get areTyping(): boolean {
    return this.clock.now() < this.typedAt + LOOKING_UP_MS
  }

  get areHolding(): boolean {
    return this.isPressing && this.goOn()
  }

  /** Whether the user may still be at what they have begun. */
  goOn(patienceMs = LEFT_MS): boolean {
    return this.clock.now() < this.touchedAt + patienceMs
  }
}

let made: Hands | undefined

/** The page's one owner of what the user's hands do. It follows them from the start. */
export const hands = (): Hands => (made ??= new Hands())
