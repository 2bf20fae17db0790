import type { Clock } from '../../base/clock'
import { messageOf } from '../../base/failure'
import { log, logWarn } from '../../base/log'
import type { End } from '../../base/scope'
import { type Movable, nameOf, type Placement, type PlatformAnimation } from './placement'

export interface Flight {
  from: Partial<Placement>
  to: Partial<Placement>
  middle?: Keyframe[]
  duration: number
  delay?: number
  easing?: string
  /** Above the other elements while it moves. */
  lift?: boolean
}

/** What flying needs of the page. */
export interface FlightPage {
  clock: Clock
  /** The user wants no motion. */
  prefersStillness(): boolean
  /** Counts the frames that are painted until the result is called. */
  countFrames(): () => number
  /** Tells of something that should never happen. */
  emergency(kind: string, text: string): void
}

interface Running {
  /** Ends the flight: the element shows where its style places it. */
  land(): void
}

const EASING = 'cubic-bezier(0.25, 0.46, 0.45, 0.94)'
const LIFTED = '999'
/** An animation may never tell of its end; so long after it was due, nobody waits any more. */
const MARGIN = 200

/** The queue's own animations carry this id; others on the same element are left alone. */
export const FLIGHT_ID = 'decor'

/** Shows the ways of elements that stand at their destination already. */
export class Flights {
  private readonly running = new Map<Movable, Set<Running>>()
  private readonly keptLayers = new WeakMap<Movable, string>()
  private flown = 0
  private frames = 0
  private lost = 0

  constructor(private readonly page: FlightPage) {}

  /** Resolves when the element has arrived, or was stopped on its way. */
  fly(element: Movable, flight: Flight): Promise<void> {
    const { clock } = this.page
    const { duration, delay = 0, lift } = flight
    const animation = this.page.prefersStillness() ? 'pause' : this.start(element, flight)
    if (!animation) return Promise.resolve()
    return new Promise(resolve => {
      if (lift) this.lift(element)
      const stopCounting = this.page.countFrames()
      const land = (isLost: boolean) => {
        if (!this.forget(element, running)) return
        stopWaiting()
        const frames = stopCounting()
        if (animation !== 'pause') {
          this.note(element, duration, frames)
          if (isLost) this.noteLost(element, duration, animation)
          animation.cancel()
        }
        if (lift && element.dataset.dan === flight.to.transform) this.dropLayer(element)
        resolve()
      }
      const running: Running = { land: () => land(false) }
      this.remember(element, running)
      // Whoever wants no motion still sees one thing after the other.
      const stopWaiting: End = clock.after(delay + duration + (animation === 'pause' ? 0 : MARGIN), () =>
        land(animation !== 'pause' && animation.playState !== 'finished'),
      )
      if (animation !== 'pause') animation.finished.then(running.land, running.land)
    })
  }

  stop(element: Movable): void {
    const running = [...(this.running.get(element) ?? [])]
    for (const flight of running) flight.land()
    if (running.length > 1) logWarn(`animate: killed ${running.length} stacked decors on ${nameOf(element)}`)
  }

  /** Gives a lifted element its own layer back. */
  dropLayer(element: Movable): void {
    const layer = this.keptLayers.get(element)
    if (layer === undefined) return
    element.style.zIndex = layer
    this.keptLayers.delete(element)
  }

  private start(element: Movable, flight: Flight): PlatformAnimation | undefined {
    const { from, to, middle = [], duration, delay, easing = EASING } = flight
    const keyframes = [frame({ visibility: 'visible', ...defined(from) }), ...middle, frame(to)]
    const timing = { id: FLIGHT_ID, duration, easing }
    try {
      return element.animate?.(keyframes, delay ? { ...timing, delay, fill: 'backwards' } : timing)
    } catch (failure) {
      const message = messageOf(failure)
      const way = `[${JSON.stringify(from)} -> ${JSON.stringify(to)}]`
      this.page.emergency('animatethrow', `element.animate threw '${message}' on ${nameOf(element)} ${way}`)
      return undefined
    }
  }

  private remember(element: Movable, flight: Running): void {
    const held = this.running.get(element)
    if (held) held.add(flight)
    else this.running.set(element, new Set([flight]))
  }

  /** False when the flight has landed before. */
  private forget(element: Movable, flight: Running): boolean {
    const held = this.running.get(element)
    if (!held?.delete(flight)) return false
    if (held.size === 0) this.running.delete(element)
    return true
  }

  private lift(element: Movable): void {
    if (!this.keptLayers.has(element)) this.keptLayers.set(element, element.style.zIndex)
    element.style.zIndex = LIFTED
  }

  private note(element: Movable, duration: number, frames: number): void {
    this.flown++
    this.frames += frames
    if (this.flown > 5 && this.flown % 25 !== 0) return
    const average = (this.frames / this.flown).toFixed(1)
    log(`animate: flight#${this.flown} ${duration}ms frames=${frames} (avg ${average}) on ${nameOf(element)}`)
  }

  private noteLost(element: Movable, duration: number, { playState, currentTime }: PlatformAnimation): void {
    this.lost++
    if (this.lost > 5 && this.lost % 50 !== 0) return
    const time = typeof currentTime === 'number' ? Math.round(currentTime) : -1
    logWarn(`animate: wall-clock finalize #${this.lost} (${playState} ${time}of${duration}) on ${nameOf(element)}`)
  }
}

const defined = (placement: Partial<Placement>) =>
  Object.fromEntries(Object.entries(placement).filter(([, value]) => value !== undefined))

const frame = (placement: Partial<Placement>): Keyframe => defined(placement)
