import { clamp } from '../../base/numbers'
import type { Scope } from '../../base/scope'
import { CARD_MS, type CardElement, hasMovedSince, layAt } from '../../runtime/animation/card-move'
import { READING_MS } from '../../runtime/kit/swallow'
import type { Point } from './targets'

/**
 * Hands glide: new cards come, others leave, all are sorted anew. Nobody knows when exactly the user aimed a press: it was
 * before they could react to what they see now, perhaps while the cards were gliding, and not after their mouse had come to
 * rest. A press counts for the card that lay there all that time. If there was none it plays nothing: a lost press is made
 * again, a card is not taken back. But whoever has just played a card knows that the others close up, and has followed them
 * when they have come to rest.
 */

/** A hand on a mouse is never quite still. */
const STILL_PX = 4
const CARD = '.solid_card'
const CONTROL = 'button, a, [role="button"], .skipdragmove, dialog, [popover]'

let rest = { x: 0, y: 0, since: 0 }
/** Between these the user aimed the latest press; `released` is when they had let go of a card before it. */
let aimed = { from: Number.POSITIVE_INFINITY, to: Number.POSITIVE_INFINITY, released: 0 }
let isOnCard = false
let released = 0

export function followAim(scope: Scope): void {
  const options = { capture: true, passive: true }
  const follow = ({ clientX: x, clientY: y, timeStamp }: PointerEvent) => {
    if (Math.hypot(x - rest.x, y - rest.y) > STILL_PX) rest = { x, y, since: timeStamp }
  }
  const aim = ({ timeStamp, pointerType, target }: PointerEvent) => {
    const latest = timeStamp - READING_MS
    const from = latest - CARD_MS
    aimed = { from, to: pointerType === 'mouse' ? clamp(rest.since, from, latest) : latest, released }
    isOnCard = target instanceof Element && !!target.closest(CARD)
  }
  const release = ({ timeStamp }: PointerEvent) => {
    if (isOnCard) released = timeStamp
  }
  scope.listen(document, 'pointermove', follow, options)
  scope.listen(document, 'pointerdown', aim, options)
  scope.listen(document, 'pointerup', release, options)
}

/** What the latest press was meant for, when it hits `pressed`: the table, if that is not known. */
export function aimedAt(pressed: Element, point: Point): Element {
  const table = pressed.closest('.playarea')
  if (!table || pressed.closest(CONTROL)) return pressed
  const now = pressed.closest<CardElement>(CARD)
  const atRest = aimed.from + READING_MS
  const times = now && hasClosedUp(table, now.owner) ? [atRest, atRest] : [aimed.from, aimed.to]
  const [first, last] = times.map(time => {
    const stood = cardAt(table, point, time)
    // Nobody means a card that they have put on the table, but the one that has taken its place.
    const hasLeft = stood?.card.owner && stood.card.owner !== stood.owner
    return stood && !hasLeft ? stood.card : now
  })
  if (![first, last, now].some(card => card && hasMovedSince(card, aimed.from))) return pressed
  if (first !== last) return table
  return first && first !== now ? first : pressed
}

/** Of late the hand has moved only when the user let go of a card, and none has come in. */
function hasClosedUp(table: Element, hand: CardElement['owner']): boolean {
  const moves = [...table.querySelectorAll<CardElement>(CARD)]
    .flatMap(({ owner, former = [] }) => (owner === hand ? former : []))
    .filter(({ until }) => until > aimed.from)
  return moves.length > 0 && moves.every(({ lay, until }) => lay?.owner === hand && until < aimed.released + CARD_MS)
}

/** The card that could be seen at the point then. */
function cardAt(table: Element, { x, y }: Point, time: number) {
  const isWithin = (at: number, length: number) => at >= 0 && at < length
  return (
    [...table.querySelectorAll<CardElement>(CARD)]
      .flatMap(card => boxAt(card, time) ?? [])
      .filter(({ left, top, width, height }) => isWithin(x - left, width) && isWithin(y - top, height))
      // Each covers those before it in its row, and the rows above.
      .sort((one, other) => other.top - one.top || other.left - one.left)[0]
  )
}

function boxAt(card: CardElement, time: number) {
  const lay = layAt(card, time)
  const layer = card.parentElement?.getBoundingClientRect()
  if (!lay || !layer) return undefined
  const { a: scale, e, f } = new DOMMatrix(lay.transform)
  const [width, height] = [card.offsetWidth * scale, card.offsetHeight * scale]
  return { card, owner: lay.owner, left: layer.left + e, top: layer.top + f, width, height }
}
