import { handLeftEdge, innerRect, sideInnerEdge } from './hands'
import { isSide, type Measures, POSITIONS, type Position, type Side } from './measures'
import type { Rect } from './rects'
import { around, middleX, middleY } from './rects'

export interface TrickBox {
  rect: Rect
  /** Away from the panel's middle, to keep clear of a side hand. */
  shift: number
  isTight: boolean
  /** How far each card lies from the box's middle. */
  spread: { x: number; y: number }
  /** In a box too narrow for two cards: the side whose card lies under the other's. */
  covered: Side | undefined
  note: string
}

const MARGIN = 6

export const leastTrickWidth = (cardWidth: number, deck: string): number =>
  cardWidth * (deck === 'backcolor' ? 2 : 1.85) + 3

export function checkTrickBox(measures: Measures): TrickBox {
  const { panel, card, seats } = measures
  const { factor, height } = proportions(measures)
  const left = sideInnerEdge(measures, 'left') ?? 0
  const right = sideInnerEdge(measures, 'right') ?? panel.width
  const free = right - left - 2 * MARGIN
  const wanted = card.width * factor
  const width = Math.max(leastTrickWidth(card.width, measures.deck), Math.min(wanted, free))
  const centred = around(panel.width / 2, panel.height / 2, width, height)
  const away =
    free < width
      ? (left + right - panel.width) / 2
      : Math.max(0, left + MARGIN - centred.left) - Math.max(0, centred.right - right + MARGIN)
  const shift = Math.abs(away) <= 2 ? 0 : Math.round(away)
  const middle = panel.width / 2 + shift
  const roomAround = 2 * (Math.min(middle - left, right - middle) - MARGIN)
  // The cards lie side by side where there is room.
  const across = Math.round((Math.max(width, Math.min(roomAround, card.width * 3.1)) - card.width) / 2)
  const hasCards = POSITIONS.some(position => seats[position]?.playedZ !== undefined)
  const [from, to, room, size] = [left, right, free, width].map(Math.round)
  return {
    rect: around(middle, panel.height / 2, width, height),
    shift,
    isTight: hasCards && (free < wanted || shift !== 0),
    spread: { x: across, y: spreadDown(measures, height, across) },
    covered: width < 2 * card.width + 3 ? playedFirst(measures) : undefined,
    note: `${from}..${to} free ${room} width ${size} shift ${shift}${free < wanted ? ' tight' : ''}`,
  }
}

/** No card may lie on another's index: when the side cards close in, those above and below step out of their row. */
function spreadDown(measures: Measures, boxHeight: number, across: number): number {
  const { panel, card } = measures
  const wanted = across < card.width * 0.9 ? card.height + 2 : card.height * 0.56
  const { top, bottom } = innerRect(measures)
  const room = 2 * (Math.min(panel.height / 2 - top, bottom - panel.height / 2) - MARGIN)
  return Math.round(Math.min(wanted, (Math.max(boxHeight, room) - card.height) / 2))
}

function proportions({ panel, card, isBridge }: Measures): { factor: number; height: number } {
  if (card.width < 30) return { factor: 3, height: 3 * card.height }
  const height = panel.height / 3.5
  return isBridge && 8 * card.width > panel.width ? { factor: 2, height: height * 1.25 } : { factor: 2.6, height }
}

function playedFirst({ seats }: Measures): Side | undefined {
  const left = seats.left?.playedZ
  const right = seats.right?.playedZ
  if (left === undefined || right === undefined) return undefined
  return left < right ? 'left' : 'right'
}

/** From the middle of the table towards each seat. */
export const OUTWARDS: Record<Position, { x: number; y: number }> = {
  bottom: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
  top: { x: 0, y: -1 },
  right: { x: 1, y: 0 },
}

/** Where a seat's card lies in the trick. */
export function trickCell({ rect, spread }: TrickBox, { card }: Measures, position: Position): Rect {
  const { x, y } = OUTWARDS[position]
  return around(middleX(rect) + x * spread.x, middleY(rect) + y * spread.y, card.width, card.height)
}

export interface LastTrickBox {
  isShown: boolean
  /** The side of the square that is free in the bottom left corner. */
  room: number
  /** A row under the bottom hand, when the corner is too small. */
  under: { w: number; h: number; cell: number } | undefined
  /** Only the side seats have played: half the height will do. */
  isPair: boolean
  mode: string
}

const LEAST_ROOM = 28
const CARD_IN_SQUARE = 0.4
const LEAST_STRIP = 22
const LEAST_ROOM_UNDER = 48
/** By this share of a card's height the box may reach up beside the bottom hand. */
export const LAST_TRICK_OVERLAP = 0.2

export function checkLastTrickBox(measures: Measures): LastTrickBox {
  if (measures.hasSidePanel) return { isShown: false, room: 0, under: undefined, isPair: false, mode: 'side panel' }
  const room = Math.round(lastTrickRoom(measures))
  const row = rowUnderHand(measures)
  // Whichever of the two shows the larger cards.
  const under = row && row.h > room * CARD_IN_SQUARE ? row : undefined
  const played = POSITIONS.filter(position => measures.seats[position]?.lastTrickCards)
  const box = { room, under, isPair: !under && played.length > 0 && played.every(isSide) }
  if (!under && room >= LEAST_ROOM) return { ...box, isShown: true, mode: `corner ${room}` }
  if (!under) return { ...box, isShown: false, mode: 'hidden' }
  if (measures.lastTrick.isBackInHands) return { ...box, isShown: false, mode: 'hidden (cards are in hands)' }
  return { ...box, isShown: true, mode: `under ${under.w}x${under.h}` }
}

function lastTrickRoom(measures: Measures): number {
  const { panel, card, hands } = measures
  let room = Math.max(0, handLeftEdge(measures) - 3)
  const left = hands.left?.faces ? (hands.left.cards ?? hands.left.box) : undefined
  if (left?.height && left.left <= room) room = Math.max(0, Math.min(room, panel.height - left.bottom - 4))
  if (!hands.bottom?.faces) return room
  const under = Math.floor(panel.height - hands.bottom.box.bottom) - 2 + Math.round(card.height * LAST_TRICK_OVERLAP)
  return under >= LEAST_ROOM_UNDER ? Math.max(room, under) : room
}

function rowUnderHand({ panel, hands: { bottom }, seats, lastTrick }: Measures): LastTrickBox['under'] {
  if (!bottom?.faces) return undefined
  const h = Math.min(40, Math.floor(panel.height - bottom.box.bottom) - 4)
  const span = Math.floor(panel.width) - 4
  if (h < LEAST_STRIP || span < 3 * h) return undefined
  const cell = Math.ceil(h * 0.8)
  const count = POSITIONS.reduce((sum, position) => sum + (seats[position]?.lastTrickCards ?? 0), lastTrick.centreCards)
  return { w: Math.min(span, h * 4, Math.max(1, count) * cell + 4), h, cell }
}
