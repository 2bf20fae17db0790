import { type Measures, SIDES, type Side } from './measures'
import type { Rect } from './rects'
import { hasSize, overlap, overlapY, rectAt } from './rects'

/** How wide the bottom and the top hand may fan out; 0 for the whole panel. */
export interface Fan {
  width: number
  top: number
}

const CORNER_INSET = 8
export const LEAST_CORNER = 40

export function checkCornerFan({ panel, hands, seats, corners, cornerZone }: Measures, last: Fan | undefined): Fan {
  const band = hands.top?.box.height ? hands.top.box : undefined
  const plates = SIDES.flatMap(side => {
    const rect = band && seats[side]?.isInHand && seats[side].plate
    return rect ? [{ side, rect }] : []
  })
  const reachOf = ({ side, rect }: { side: Side; rect: Rect }) =>
    side === 'left' ? rect.right : panel.width - rect.left
  const beside = [...corners, ...plates].filter(({ rect }) => !band || overlapY(rect, band) > 0)
  const reach = Math.max(cornerZone?.w ?? 0, ...beside.map(reachOf))
  const width = cornerZone ? Math.max(0, Math.floor(panel.width - 2 * cornerZone.w)) : 0
  const top = reach ? Math.max(0, Math.floor(panel.width - 2 * (reach + 4))) : 0
  const steady = (wanted: number, current = 0) => (wanted && Math.abs(wanted - current) <= 1 ? current : wanted)
  return { width: steady(width, last?.width), top: steady(!width || top < width ? top : 0, last?.top) }
}

/** The side of the square that the hands leave free in the top right corner; 0 when it is too small for the compass. */
export function cornerRoom({ panel, card, hands }: Measures): number {
  const edge = panel.width - CORNER_INSET
  let room = card.height || 48
  for (const hand of [hands.top, hands.right]) {
    const rect = hand?.cards ?? hand?.box
    if (!rect || !hasSize(rect) || overlap(rect, rectAt(edge - room, CORNER_INSET, room, room)) <= 0) continue
    room = Math.max(edge - rect.right, rect.top - CORNER_INSET) - 4
  }
  return room < LEAST_CORNER ? 0 : Math.floor(room)
}

export interface CentredButtons {
  /** Their lower edge, from the panel's top. */
  bottom: number
  hidesBanner: boolean
}

/** Above the bottom hand and its bid, and above the move controls when the text over them then covers no cards. */
export function placeCenteredButtons(measures: Measures): CentredButtons | undefined {
  const { hands, seats, banner, controlsTop = Number.POSITIVE_INFINITY } = measures
  const hand = hands.bottom?.cards ?? hands.bottom?.box
  if (!measures.newLayout || !banner || !hand?.height) return undefined
  const bid = seats.bottom?.bid
  const line = bid && bid.bottom <= hand.top + 4 ? bid.top : hand.top
  const place = (above: number, hidesBanner: boolean) => ({ bottom: Math.round(above - 6), hidesBanner })
  if (controlsTop >= line) return place(line, false)
  const lifted = rectAt(banner.left, controlsTop - 6 - banner.height, banner.width, banner.height)
  const covers = [hands.left, hands.right, hands.top].some(other => other?.cards && overlap(other.cards, lifted) > 0)
  return covers ? place(line, true) : place(controlsTop, false)
}
