import { slot } from '../../base/slots'
import { afterTransition, show } from '../kit/visibility'
import { isBroken, type Movable, type Placement, placedAt, transformOf } from './placement'
import type { AnimationQueue } from './queue'

/** Where a card belongs, as its holder says it. */
export interface CardPosition {
  left: number
  top: number
  scale?: number | undefined
  rotate?: number | undefined
  hide?: boolean | undefined
  /** Keeps its place without being seen. */
  ghost?: boolean | undefined
  notransition?: boolean | undefined
  /** The card comes up in place. `delay` in seconds; `wave`: one card after the other. */
  appear?: { wave?: boolean | undefined; delay?: number | undefined; scale?: number | undefined } | undefined
  /** "virtual": the card starts its next way from here, nothing is drawn. */
  mode?: 'virtual' | undefined
}

/** A card on the page, with what its table notes on it. */
export interface CardElement extends HTMLElement, Pick<Movable, 'lastTransform' | 'str'> {
  /** The card takes part in a queued move; above 1 the number of its group. */
  moving?: boolean | number | undefined
  /** Its holder; the holder's table is the key of the chain. */
  owner?: { game?: unknown } | null | undefined
  lastOwner?: unknown
  /** Where it lay a moment ago, the earliest first. */
  former?: readonly Former[]
  /** The card model shows it. */
  visible?: boolean | undefined
  onScreen?: string | undefined
}

/** What moving a card needs of the queue. */
export interface CardMover extends Pick<AnimationQueue, 'set' | 'to' | 'hide' | 'appear' | 'standsAt'> {
  onCard: ((card: CardElement, position: CardPosition, isAnimated: boolean) => void) | undefined
}

/** What could be seen of a card. */
interface Lay {
  readonly transform: string
  readonly owner: unknown
}
interface Former {
  /** Missing while nobody saw the card. */
  readonly lay: Lay | undefined
  readonly until: number
}

export const CARD_MS = 200
/** Nobody still aims at what lay there before that. */
const FORMER_MS = 1000

export function moveCard(queue: CardMover, card: CardElement, position: CardPosition): 'error' | undefined {
  const { left, top, scale, rotate, hide, ghost, mode } = position
  const target = transformOf({ x: left, y: top, scale })
  if (isBroken(target) || !Number.isFinite(left) || !Number.isFinite(top)) {
    const described = `${JSON.stringify(position)}; ${card.className}, ${JSON.stringify(card.dataset)}`
    slot('bugReport')?.(`BadAnimate ${target}: ${described}`)
    return 'error'
  }
  if (mode === 'virtual') {
    if (!card.visible) card.lastTransform = { transform: target }
    return undefined
  }
  const place = { x: left, y: top, scale, rotate }
  if (!hide && queue.standsAt(card, transformOf(place), ghost ? 0 : 1)) return undefined

  const now = performance.now()
  card.former = [...(card.former ?? []), { lay: layOf(card), until: now }].filter(
    ({ until }) => until > now - FORMER_MS,
  )
  const previous = card.lastTransform
  void show(card)
  card.lastTransform = null
  afterTransition.delete(card)
  card.style.transition = 'none'
  draw(queue, card, position, place, previous)
  card.lastOwner = card.owner
  card.onScreen = target
  return undefined
}

function layOf(card: CardElement): Lay | undefined {
  const { transform, visibility, opacity } = placedAt(card) ?? {}
  return transform && visibility === 'visible' && opacity !== 0 ? { transform, owner: card.lastOwner } : undefined
}

export const hasMovedSince = ({ former = [] }: CardElement, time: number): boolean =>
  former.some(({ until }) => until > time)

/** Where the card lay at that time, by the clock of the page's events. One on its way lies at its goal. */
export function layAt(card: CardElement, time: number): Lay | undefined {
  const former = card.former?.find(({ until }) => until > time)
  return former ? former.lay : layOf(card)
}

function draw(
  queue: CardMover,
  card: CardElement,
  position: CardPosition,
  place: { x: number; y: number },
  previous: Placement | 'wait' | null | undefined,
): void {
  const { hide, ghost, appear, notransition } = position
  // Asking for the computed style would lay the table out once for every card.
  const visibility = card.style.visibility || getComputedStyle(card).visibility
  const isAnimated = !notransition && !document.hidden && visibility !== 'hidden'
  const { moving } = card
  const turn = moving ? { chain: card.owner?.game ?? 'cards', ...(Number(moving) > 1 && { group: moving }) } : {}
  card.moving = undefined
  const delay = (appear?.delay ?? 0) * 1000

  if (isAnimated && hide) {
    void queue.hide(card, { ...place, ...turn, duration: CARD_MS })
  } else if (isAnimated && appear?.wave && !previous && !moving) {
    void queue.appear(card, { ...place, from: 'scale', delay, duration: CARD_MS })
    queue.onCard?.(card, position, true)
  } else if (isAnimated) {
    if (previous) card.lastTransform = previous
    const shown = { visibility: 'visible', opacity: 1 } as const
    void queue.to(card, { ...place, ...turn, ...shown, duration: CARD_MS, liftz: false, far: true })
    if (!moving) queue.onCard?.(card, position, true)
  } else if (appear && !hide) {
    void queue.appear(card, { ...place, from: appear.scale === 0 ? 'scale' : 'fade', delay })
    queue.onCard?.(card, position, true)
  } else {
    queue.set(card, { ...place, opacity: hide || ghost ? 0 : 1, visibility: hide ? 'hidden' : 'visible' })
    queue.onCard?.(card, position, false)
  }
}
