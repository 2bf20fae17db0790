import { type HandMeasures, type Measures, SIDES, type Side } from './measures'
import type { Rect } from './rects'
import { moved, overlapX, rectAt } from './rects'

/** How far a side hand leaves the place that the style sheet gives it. */
export interface SideOffset {
  /** At a table of four: its top; undefined in the middle of the panel. */
  top: number | undefined
  /** At a table of three: its lift, 0 or less. */
  shift: number
}

export interface SideReserve {
  /** The tallest side plate ever seen at this table. */
  boxMax: number
  /** That, and the corner above it. */
  height: number
}

const STILL: SideOffset = { top: undefined, shift: 0 }
const GAP = 4
/** A move this small is not made. */
const THRESHOLD = 2

export function checkSideReserve(measures: Measures, last: SideReserve = { boxMax: 0, height: 0 }): SideReserve {
  const tallest = Math.max(...SIDES.map(side => plateHeight(measures, side)))
  if (measures.panel.height < 200 || tallest === 0) return last
  const boxMax = Math.max(last.boxMax, tallest)
  return { boxMax, height: Math.ceil(boxMax + (measures.cornerZone?.h ?? 0)) }
}

export function shiftSideHands(measures: Measures): Record<Side, SideOffset> {
  const rule = measures.isDomino ? undefined : { 3: pinSideHand, 4: centreSideHand }[measures.players]
  const offset = (side: Side) => {
    const hand = measures.hands[side]
    // Without cards its element has no height of its own, and would grow by every move.
    const hasCards = hand && hand.faces + hand.closed > 0
    return (hasCards && rule?.(measures, hand, plateHeight(measures, side))) || STILL
  }
  return { left: offset('left'), right: offset('right') }
}

/** In the middle of the band between the top and the bottom hand, with room for its plate above. */
function centreSideHand(measures: Measures, hand: HandMeasures, plate: number): SideOffset {
  const { top, bottom } = measures.hands
  if (!top || !bottom) return STILL
  const from = Math.max(top.box.bottom, top.cards?.bottom ?? 0)
  const to = topOf(bottom)
  if (to <= from) return STILL
  const height = hand.plannedHeight
  const corner = cornerBoxBottom(measures, hand.box)
  const lowest = Math.max((from + to - height) / 2, from + plate + height * 0.02 + GAP, corner && corner + plate)
  const wanted = Math.min(lowest, to - GAP - height)
  const natural = (measures.panel.height - hand.box.height) / 2
  return Math.abs(wanted - natural) <= THRESHOLD ? STILL : { top: Math.round(wanted), shift: 0 }
}

/** Lifted clear of the bottom hand, as far as the corner above allows. */
function pinSideHand(measures: Measures, hand: HandMeasures, plate: number): SideOffset {
  const { bottom } = measures.hands
  if (!bottom || !measures.isStarted || !hand.box.height) return STILL
  const natural = hand.modelTop ?? hand.box.top - hand.shift
  const corner = cornerBoxBottom(measures, hand.box)
  const needed = Math.min(0, topOf(bottom) - GAP - natural - hand.box.height)
  const lift = Math.max(needed, Math.min(0, corner + plate - natural))
  return lift < -THRESHOLD ? { top: undefined, shift: Math.round(lift) } : STILL
}

/** The measures as they will be once the side hands have moved. */
export function withSideOffsets(measures: Measures, offsets: Record<Side, SideOffset>): Measures {
  const hands = { ...measures.hands }
  const seats = { ...measures.seats }
  for (const side of SIDES) {
    const hand = hands[side]
    const seat = seats[side]
    if (!hand) continue
    const { top, shift } = offsets[side]
    const down = top === undefined ? shift - hand.shift : top - hand.box.top
    const move = (rect: Rect | undefined) => rect && moved(rect, 0, down)
    hands[side] = { ...hand, box: moved(hand.box, 0, down), cards: move(hand.cards), shift }
    if (seat?.isInHand) seats[side] = { ...seat, plate: move(seat.plate), bid: move(seat.bid) }
  }
  return { ...measures, hands, seats }
}

/** The edge of a side hand that faces the middle. */
export function sideInnerEdge({ hands }: Pick<Measures, 'hands'>, side: Side): number | undefined {
  const { box, cards = box } = hands[side] ?? {}
  if (!box?.width || !cards) return undefined
  return side === 'left' ? Math.max(box.right, cards.right) : Math.min(box.left, cards.left)
}

export function innerRect(measures: Measures): Rect {
  const { panel, hands } = measures
  const left = sideInnerEdge(measures, 'left') ?? 0
  const top = hands.top?.box.bottom ?? 0
  const right = sideInnerEdge(measures, 'right') ?? panel.width
  return rectAt(left, top, right - left, (hands.bottom?.box.top ?? panel.height) - top)
}

/** Where the cards of the bottom hand begin. */
export function handLeftEdge({ hands: { bottom }, panel }: Measures): number {
  if (bottom?.faces) return Math.max(0, (bottom.cards ?? bottom.box).left)
  return bottom?.closed && bottom.box.height ? bottom.box.left : panel.width
}

const topOf = ({ box, cards }: HandMeasures): number => Math.min(box.top, cards?.top ?? box.top)

function plateHeight({ seats }: Measures, side: Side): number {
  const seat = seats[side]
  return seat?.isInHand ? (seat.plate?.height ?? 0) : 0
}

function cornerBoxBottom({ corners }: Measures, below: Rect): number {
  return Math.max(0, ...corners.filter(({ rect }) => overlapX(rect, below) > 0).map(({ rect }) => rect.bottom + GAP))
}
