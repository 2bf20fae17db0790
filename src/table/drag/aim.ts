import { clamp } from '../../base/numbers'
import type { Scope } from '../../base/scope'
import { CARD_MS, type CardElement, hasMovedSince, layAt } from '../../runtime/animation/card-move'
import { READING_MS } from '../../runtime/kit/swallow'
import type { Point } from './targets'

/**
 * Hands glide: new cards come, others leave, all are sorted anew. A press counts for the card that lay there when the user
 * aimed. That was when their mouse came to rest there; but whoever has seen a hand at rest for long enough knows it.
 */

/** A hand on a mouse is never quite still. */
const STILL_PX = 4
const CARD = '.solid_card'
const CONTROL = 'button, a, [role="button"], .skipdragmove, dialog, [popover]'

let rest = { x: 0, y: 0, since: 0 }
/** When the user aimed the latest press. */
let aimedWhen = Number.POSITIVE_INFINITY

export function followAim(scope: Scope): void {
  const options = { capture: true, passive: true }
  const follow = ({ clientX: x, clientY: y, timeStamp }: PointerEvent) => {
    if (Math.hypot(x - rest.x, y - rest.y) > STILL_PX) rest = { x, y, since: timeStamp }
  }
  const aim = ({ timeStamp, pointerType }: PointerEvent) => {
    const latest = timeStamp - READING_MS
    aimedWhen = pointerType === 'mouse' ? clamp(rest.since, latest - CARD_MS, latest) : latest
  }
  scope.listen(document, 'pointermove', follow, options)
  scope.listen(document, 'pointerdown', aim, options)
}

/** What the latest press was meant for, when it hits `pressed`. */
export function aimedAt(pressed: Element, point: Point): Element {
  const table = pressed.closest('.playarea')
  if (!table || pressed.closest(CONTROL)) return pressed
  const now = pressed.closest<CardElement>(CARD)
  const [stood] = [...table.querySelectorAll<CardElement>(CARD)]
    .flatMap(card => boxThen(card) ?? [])
    .filter(({ left, top, width, height }) => isWithin(point.x - left, width) && isWithin(point.y - top, height))
    // Each covers those before it in its row, and the rows above.
    .sort((one, other) => other.top - one.top || other.left - one.left)
  if (!stood || stood.card === now) return pressed
  if (![stood.card, now].some(card => card && hasMovedSince(card, aimedWhen))) return pressed
  const { owner } = stood.card
  // Nobody means a card that they have put on the table, but the one that has taken its place.
  return owner && owner !== stood.owner ? pressed : stood.card
}

const isWithin = (at: number, length: number) => at >= 0 && at < length

function boxThen(card: CardElement) {
  const lay = layAt(card, aimedWhen)
  const layer = card.parentElement?.getBoundingClientRect()
  if (!lay || !layer) return undefined
  const { a: scale, e, f } = new DOMMatrix(lay.transform)
  const [width, height] = [card.offsetWidth * scale, card.offsetHeight * scale]
  return { card, owner: lay.owner, left: layer.left + e, top: layer.top + f, width, height }
}
