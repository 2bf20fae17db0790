import { clamp } from '../../base/numbers'
import type { Point } from '../../table/drag/targets'
import { type ByPosition, type Measures, POSITIONS, type Position } from './measures'
import type { Rect, Size } from './rects'
import { middleX, middleY, overlap, rectAt } from './rects'

/** The room that the panel keeps for the plates above the top hand and below the bottom one. */
export interface Reserves {
  /** Between a hand and its plate, on large tables only. */
  air: number
  bottom: number
  top: number
}

const RESERVE_STEP = 4
const RESERVE_SLACK = 5

export function planReserves(measures: Measures, last: Reserves | undefined): Reserves {
  const air = boxAir(measures)
  return {
    air,
    bottom: setReserve(last?.bottom ?? 0, checkBottomReserve(measures, air)),
    top: setReserve(last?.top ?? 0, checkTopReserve(measures, air)),
  }
}

export function boxAir({ panel, card }: Pick<Measures, 'panel' | 'card'>): number {
  const isRoomy = card.height >= 40 && panel.width >= 700 && panel.height >= 7 * card.height
  return isRoomy ? clamp(Math.round(card.height * 0.08), 2, 8) : 0
}

/** Reserves move in steps and shrink reluctantly: a ticking clock must not make the hand tremble. */
export function setReserve(current: number, wanted: number): number {
  if (wanted <= 0) return 0
  const fits = wanted <= current && wanted > current - RESERVE_SLACK
  return fits ? current : Math.ceil(wanted / RESERVE_STEP) * RESERVE_STEP
}

function checkBottomReserve(measures: Measures, air: number): number {
  const hand = measures.hands.bottom
  const seat = measures.seats.bottom
  if (!hand || !seat) return 0
  if (measures.newLayout && seat.isInHand && seat.isBlank) return roomForPanelButton(measures, hand.box)
  const { plate } = seat
  if (!plate) return 0
  if (!seat.isInHand) return measures.panel.height - plate.top + 4 + air
  return Math.min(plate.bottom - hand.box.bottom, plate.height + 8 + air) + air
}

/** Without a plate the hand lies on the panel's edge, unless the right panel's button would cover its last card. */
function roomForPanelButton({ panelButton: button, panel, card, handCount }: Measures, hand: Rect): number {
  if (!button || overlap(button, rectAt(0, 0, panel.width, panel.height)) <= 0) return 0
  const freeSide = (hand.width - card.width * handCount) / 2
  const reach = Math.min(button.right, panel.width - button.left)
  return reach >= freeSide - 4 ? Math.min(button.height, panel.height - button.top) : 0
}

function checkTopReserve({ seats: { top: seat } }: Measures, air: number): number {
  if (!seat) return 0
  const inPanel = !seat.isInHand && !seat.isBlank && seat.plate ? seat.plate.bottom : 0
  const needed = inPanel > 0 ? inPanel : seat.sitinHeight
  return needed > 0 ? needed + 4 + air : 0
}

/** A seat's message lies on its plate, and inside the panel. */
export function placeMessages({ seats, panel, newLayout }: Measures): ByPosition<Point> {
  const places: ByPosition<Point> = {}
  for (const position of newLayout ? POSITIONS : []) {
    const { plate, message } = seats[position] ?? {}
    if (plate && message) places[position] = placeMessage(position, plate, message, panel)
  }
  return places
}

export function placeMessage(position: Position, plate: Rect, message: Size, panel: Size): Point {
  const starts: ByPosition<number> = { left: plate.left, right: plate.right - message.width }
  const inside = (wanted: number, most: number) => Math.round(clamp(wanted, 2, most - 2))
  return {
    x: inside(starts[position] ?? middleX(plate) - message.width / 2, panel.width - message.width),
    y: inside(middleY(plate) - message.height / 2, panel.height - message.height),
  }
}
