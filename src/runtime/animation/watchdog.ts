/*
 * Compares where a card was told to stand with what its style and the browser say, and sets it
 * again through the queue on a mismatch. Animated placements are judged by the written style
 * alone, others by the computed matrix. The placement counter and the report flag are shared by
 * all cards of the page.
 */
import { messageOf } from '../../base/failure'
import { logWarn } from '../../base/log'
import { slot } from '../../base/slots'
import type { CardElement, CardPosition } from './card-move'
import type { AnimationQueue } from './queue'

/** The first placements are all checked, later ones by sample. */
const ALL_OF_FIRST = 20
const SAMPLE = 20
const TOLERANCE = 2

let placements = 0
let isReported = false

/** Looks whether a placed card really stands where it should, and puts it there when not. */
export function checkCardFacade(
  queue: Pick<AnimationQueue, 'set'>,
  card: CardElement,
  position: CardPosition,
  isAnimated: boolean,
): void {
  const { left, top, scale, hide } = position
  // Without finite coordinates there is nothing to compare with or to repair to.
  if (!Number.isFinite(left) || !Number.isFinite(top)) return
  const place = { x: left, y: top, scale }
  const { dan } = card.dataset
  const isWritten = dan !== undefined && sameTransform(card.style.transform, dan)
  const unwritten = `on ${card.str}: want '${dan}' got '${card.style.transform}'`
  // During a flight the computed transform is still on its way, so only the style can be checked
  // against `data-dan`.
  if (isAnimated) {
    if (isWritten) return
    cardFault(`flight didn't write style ${unwritten}`, () =>
      queue.set(card, { ...place, opacity: 1, visibility: 'visible' }),
    )
    return
  }
  placements++
  // Placements 1 to 20 are checked, then 40, 60 and so on; animated ones returned earlier and are
  // not counted.
  if (placements > ALL_OF_FIRST && placements % SAMPLE !== 0) return
  if (card.getAnimations().some(addsToPlace)) return
  const repair = () => queue.set(card, { ...place, opacity: hide ? 0 : 1, visibility: hide ? 'hidden' : 'visible' })
  const computed = getComputedStyle(card).transform
  const matrix = computed === 'none' ? undefined : matrixOf(computed)
  if (!matrix) {
    // With no computed transform there are no coordinates to compare, so this is a fault only if
    // the style lacks the transform too.
    if (computed === 'none' && !isWritten) cardFault(`set didn't write style ${unwritten}`, repair)
    return
  }
  const { m41: x, m42: y } = matrix
  // Strictly less: 1.9 px off passes, 2 px off on either axis is a fault.
  if (Math.abs(x - left) < TOLERANCE && Math.abs(y - top) < TOLERANCE) return
  const [wantX, wantY, gotX, gotY] = [left, top, x, y].map(Math.round)
  const more = `(scale ${scale || 1}, anims ${card.getAnimations().length})`
  cardFault(`set didn't stick on ${card.str}: want ${wantX},${wantY} got ${gotX},${gotY} ${more}`, repair)
}

/** A card that bounces or shakes is beside its place for a moment, and rightly so. */
const addsToPlace = ({ effect }: Animation): boolean => effect instanceof KeyframeEffect && effect.composite === 'add'

/** Whether two transforms put an element at the same place in the same size. */
function sameTransform(a: string | undefined, b: string | undefined): boolean {
  if (a === b) return true
  if (!a || !b) return false
  const [one, other] = [matrixOf(a), matrixOf(b)]
  // A transform that DOMMatrix cannot parse cannot be compared, so it counts as the same and
  // raises no fault.
  if (!one || !other) return true
  const isNear = (key: 'm11' | 'm22' | 'm41' | 'm42', limit: number) => Math.abs(one[key] - other[key]) < limit
  return isNear('m41', 1) && isNear('m42', 1) && isNear('m11', 0.01) && isNear('m22', 0.01)
}

function matrixOf(transform: string): DOMMatrix | undefined {
  try {
    return new DOMMatrix(transform)
  } catch {
    return undefined
  }
}

/**
 * Warns and repairs on every fault but files a bug report only for the first. A failing repair is
 * caught, so it neither reaches the caller nor holds back the report.
 */
function cardFault(text: string, repair: () => void): void {
  logWarn(`animate: cards fault — ${text}`)
  try {
    repair()
  } catch (failure) {
    logWarn(`animate: cards fault repair failed: ${messageOf(failure)}`)
  }
  if (isReported) return
  isReported = true
  slot('bugReport')?.(`animate: cards fault: ${text}`)
}
