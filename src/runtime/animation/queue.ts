import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { clamp } from '../../base/numbers'
import { Chains } from './chains'
import { type FlightPage, Flights } from './flights'
import {
  distance,
  isBroken,
  type Movable,
  nameOf,
  type Placement,
  type Position,
  placedAt,
  placementOf,
  transformOf,
} from './placement'

/** How a move belongs to others. */
export interface Turn {
  /** Moves of one chain follow each other; usually the table is the key. */
  chain?: unknown
  /** Neighbours in the chain with the same group move together. */
  group?: unknown
}

export interface Move extends Position, Turn {
  /** ms */
  duration?: number | undefined
  /** false: the element keeps its layer while it moves. */
  liftz?: boolean | undefined
  /** Long ways take longer, up to `max` ms. */
  far?: boolean | { max: number } | undefined
  after?: (() => void) | undefined
}

export interface HideOptions extends Turn {
  duration?: number | undefined
  /** Where the element shrinks to while it vanishes. */
  transform?: string | undefined
  x?: number | string | undefined
  y?: number | string | undefined
  scale?: number | undefined
  rotate?: number | undefined
}

export interface Appearance extends Position {
  duration?: number | undefined
  delay?: number | undefined
  from?: 'fade' | 'scale' | undefined
}

export interface AnimationPage extends FlightPage {
  /** Nobody sees the page: everything stands at its place at once. */
  isHidden(): boolean
}

export type Several<E> = E | readonly E[]

const MOVE_MS = 150
const APPEAR_MS = 100
const FAR_PX = 200
const FAR_MS = 400
const FAR_PACE = 0.62
const FAR_EASING = 'cubic-bezier(0.4, 0, 0.2, 1)'

/**
 * Moves, shows and hides elements of the page. An element's style always holds the place where it belongs; the
 * animation only shows the way there, so that whatever stops it leaves the element right.
 */
export class AnimationQueue {
  private readonly chains = new Chains()
  private readonly flights: Flights
  /** Which hiding an element is in; a new place ends it. */
  private readonly hidings = new WeakMap<Movable, object>()
  /** What the style answers for the transform that was written. */
  private readonly written = new WeakMap<Movable, string>()

  constructor(private readonly page: AnimationPage) {
    this.flights = new Flights(page)
  }

  /** Places at once; a waiting move of the element is dropped. */
  set(elements: Several<Movable>, position: Position): void {
    for (const element of listed(elements)) {
      this.release(element)
      this.commit(element, placementOf(position))
    }
  }

  /** Moves there. Resolves when every element has arrived. */
  async to(elements: Several<Movable>, move: Move): Promise<void> {
    const target = placementOf(move)
    const { duration = MOVE_MS } = move
    await Promise.all(
      listed(elements).map(element => {
        const run = (ms: number) => this.travel(element, target, ms, move)
        return this.takeTurn(element, move, duration, run, () => void run(0))
      }),
    )
  }

  /** Fades away. Resolves when every element is hidden, or was placed anew meanwhile. */
  async hide(elements: Several<Movable>, options: HideOptions = {}): Promise<void> {
    const { duration = MOVE_MS, transform, x } = options
    const end = transform ?? (x === undefined ? undefined : transformOf(options))
    await Promise.all(
      listed(elements).map(element => {
        const run = (ms: number) => this.vanish(element, end, ms)
        return this.takeTurn(element, options, duration, run, () => this.conceal(element))
      }),
    )
  }

  /** Hides at once. */
  off(elements: Several<Movable>): void {
    for (const element of listed(elements)) {
      this.chains.takeOut(element)
      this.conceal(element)
    }
  }

  /** Shows elements that come up where they stand. */
  async appear(elements: Several<Movable>, appearance: Appearance): Promise<void> {
    const { duration = APPEAR_MS, delay = 0, from } = appearance
    const target: Placement = { transform: transformOf(appearance), visibility: 'visible', opacity: 1 }
    const { transform } = target
    const start = from === 'fade' ? { transform, opacity: 0 } : { transform: `${transform} scale( 0 )`, opacity: 1 }
    await Promise.all(
      listed(elements).map(element => {
        this.release(element)
        const isPlaced = this.commit(element, target)
        if (!isPlaced || duration === 0 || this.page.isHidden() || this.page.prefersStillness()) return undefined
        return this.flights.fly(element, { from: start, to: target, duration, delay })
      }),
    )
  }

  /** Resolves when the chain has nothing left to do. */
  idle(chain: unknown): Promise<void> {
    return this.chains.idle(chain)
  }

  busy(chain: unknown): boolean {
    return this.chains.busy(chain)
  }

  /** Whether the element is moving in a chain, or waits for its turn in one. */
  pending(element: Movable): boolean {
    return this.chains.isWaiting(element) || this.chains.isPlaying(element)
  }

  /** Brings a chain to its end at once; without a key, every chain. */
  flush(chain?: unknown): void {
    for (const element of this.chains.flush(chain)) this.flights.stop(element)
  }

  /** Whether the element stands, shown, exactly where this transform puts it, and is not to go elsewhere. */
  standsAt(element: Movable, transform: string, opacity = 1): boolean {
    const placed = placedAt(element)
    return (
      placed?.transform === transform &&
      placed.visibility === 'visible' &&
      placed.opacity === opacity &&
      this.written.get(element) === element.style.transform &&
      !this.hidings.has(element) &&
      !this.chains.isWaiting(element)
    )
  }

  private takeTurn(
    element: Movable,
    { chain, group }: Turn,
    duration: number,
    run: (ms: number) => Promise<void>,
    instant: () => void,
  ): Promise<void> {
    if (chain !== undefined) return this.chains.add(chain, { element, group, duration, run, instant })
    this.chains.takeOut(element)
    return run(duration)
  }

  private async travel(element: Movable, target: Placement, ms: number, move: Move): Promise<void> {
    this.flights.stop(element)
    const { transform } = element.style
    const start = { ...(placedAt(element) ?? (transform ? { transform } : target)) }
    if (start.opacity === 0 && target.opacity === 1) start.opacity = 1
    if (this.commit(element, target) && ms > 0 && !this.page.isHidden()) {
      const way = move.far ? distance(start.transform, target.transform) : 0
      const max = typeof move.far === 'object' ? move.far.max : FAR_MS
      const flight = { from: start, to: target, lift: move.liftz !== false }
      await this.flights.fly(
        element,
        way > FAR_PX
          ? { ...flight, duration: clamp(Math.round(way * FAR_PACE), ms, max), easing: FAR_EASING }
          : { ...flight, duration: ms },
      )
    }
    try {
      move.after?.()
    } catch (failure) {
      const message = messageOf(failure)
      this.page.emergency('afterthrow', `after() threw '${message}' on ${nameOf(element)}`)
    }
  }

  private async vanish(element: Movable, end: string | undefined, ms: number): Promise<void> {
    this.flights.stop(element)
    const hiding = {}
    this.hidings.set(element, hiding)
    if (ms > 0 && !this.page.isHidden()) {
      const start = placedAt(element)?.transform ?? element.style.transform
      const shrunk = end === undefined ? {} : { transform: `${end} scale( 0.6 )` }
      await this.flights.fly(element, {
        from: { ...(end !== undefined && start && { transform: start }), opacity: 1 },
        ...(end !== undefined && { middle: [{ offset: 0.75, opacity: 1 }] }),
        to: { ...shrunk, opacity: 0 },
        duration: ms,
      })
    }
    if (this.hidings.get(element) === hiding) {
      this.hidings.delete(element)
      this.conceal(element)
    } else if (!this.hidings.has(element)) {
      log(`animate: hide of ${nameOf(element)} superseded by a new position, kept visible`)
    }
  }

  private release(element: Movable): void {
    this.chains.takeOut(element)
    this.flights.stop(element)
  }

  private conceal(element: Movable): void {
    this.flights.stop(element)
    element.style.visibility = 'hidden'
    element.lastTransform = null
  }

  /** Writes the place into the element's style; false when it is none. */
  private commit(element: Movable, target: Placement): boolean {
    const { transform, visibility = 'visible', opacity } = target
    if (isBroken(transform)) {
      this.page.emergency('badtransform', `bad transform '${transform}' for ${nameOf(element)}`)
      return false
    }
    const { style, dataset } = element
    this.flights.dropLayer(element)
    dataset.dan = transform
    style.transform = transform
    this.written.set(element, style.transform)
    this.hidings.delete(element)
    style.visibility = visibility
    if (opacity !== undefined) style.opacity = String(opacity)
    element.lastTransform = { ...target, visibility }
    return true
  }
}

const listed = <E>(elements: Several<E>): readonly E[] =>
  Array.isArray(elements) ? (elements as readonly E[]) : [elements as E]
