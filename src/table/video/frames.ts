import { clamp } from '../../base/numbers'
import { tabStored } from '../../base/storage'
import { listOf, recordOf } from '../../gate/read'

declare module '../../base/storage' {
  interface TabKeys {
    /** Where the user put video tiles: {width, height, frames: [{place: "2", translate: "10px 20px", width: "96px"}]}. */
    mediaPositions: string
  }
}

/** A square in the window. */
export interface Frame {
  x: number
  y: number
  size: number
}

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom' | 'width' | 'height'>
type Screen = Pick<Box, 'width' | 'height'>

/** Which edges a resize has taken hold of: -1 left or top, 1 right or bottom. */
export interface Grip {
  x: number
  y: number
}

const LEAST_SIZE = 48
const LEAST_BESIDE_SEAT = 100
const NARROW_TABLE = 600

export const restrictScreen = (): Screen => ({ width: innerWidth, height: innerHeight })
export const defaultFrame = ({ height }: Screen): Frame => ({ x: 5, y: height - 101, size: 96 })

/** A corner of the table, for that of a wide window holds the chat's input. On a phone it keeps below the hand. */
export const teacherCorner = ({ left, right, bottom, width }: Box): Frame =>
  width < NARROW_TABLE ? { x: left + 5, y: bottom - 77, size: 72 } : { x: right - 133, y: bottom - 133, size: 128 }

/** Where the teacher goes when the buttons of a narrow table reach into the corner. */
export const aboveBar = ({ left, top }: Box): Frame => ({ x: left + 5, y: top - LEAST_SIZE + 8, size: LEAST_SIZE })

export const onFace = ({ left, top, width }: Box): Frame => ({ x: left, y: top, size: width })

/** Above the user's own cards where it would lie on them: the teacher at the table's left edge, a player at the right. */
export function clearOfHand(frame: Frame, hand: Box | undefined, zone: Box, isTeacher: boolean): Frame {
  if (!hand?.width || !meets(frame, hand)) return frame
  const size = Math.min(frame.size, 80)
  return { x: isTeacher ? zone.left + 5 : zone.right - size - 5, y: hand.top - size - 5, size }
}

export function inSlot(slot: Box, isBig: boolean): Frame {
  const side = Math.floor(Math.min(slot.width, slot.height)) - 4
  if (isBig) return { x: slot.left + (slot.width - side) / 2, y: slot.top + (slot.height - side) / 2, size: side }
  const size = Math.max(36, Math.round(0.4 * side))
  return { x: slot.right - size - 3, y: slot.bottom - size - 3, size }
}

/** Outside a board game's seat box, or between it and a backgammon board; undefined where there is no room. */
export function besideSeat(
  box: Box,
  isTop: boolean,
  zone: Box,
  board: Box | undefined,
  screen: Screen,
): Frame | undefined {
  const gap = board && (isTop ? board.top - box.bottom : box.top - board.bottom)
  const size = Math.min(
    box.width,
    gap === undefined ? (isTop ? box.top - zone.top : zone.bottom - box.bottom) : gap - 50,
  )
  if (size < LEAST_BESIDE_SEAT || box.width < screen.width / 2) return undefined
  const x = box.left + (box.width - size) / 2
  if (!board || gap === undefined) return { x, y: isTop ? box.top - size : box.bottom, size }
  return { x, y: (isTop ? box.bottom : board.bottom) + (gap - size) / 2, size }
}

/** To the left of a name, or above it at the window's left edge. */
export function besidePlate({ left, top }: Box): Frame {
  const size = LEAST_SIZE
  return left > size ? { x: left - size - 4, y: top, size } : { x: left, y: top - size - 4, size }
}

export function keepInside({ x, y, size: wanted }: Frame, { width, height }: Screen): Frame {
  const size = Math.min(wanted, width, height)
  return { x: clamp(x, 0, width - size), y: clamp(y, 0, height - size), size }
}

/** The edges that are not held stay where they are. */
export function resized(from: Frame, grip: Grip, dx: number, dy: number): Frame {
  const growth = (grip.x * dx + grip.y * dy) / (Math.abs(grip.x) + Math.abs(grip.y))
  const size = Math.max(LEAST_SIZE, from.size + growth)
  const shift = from.size - size
  return { x: from.x + (grip.x < 0 ? shift : 0), y: from.y + (grip.y < 0 ? shift : 0), size }
}

/** Touching counts. */
export const meets = ({ x, y, size }: Frame, box: Box): boolean =>
  box.width > 0 && x <= box.right && x + size >= box.left && y <= box.bottom && y + size >= box.top

/** The user's frames by place; they hold only for a window of the size in which they were made. */
export function loadPositions(): Map<string, Frame> {
  const { width, height, frames } = recordOf(tabStored.json('mediaPositions'))
  const found = new Map<string, Frame>()
  if (width !== innerWidth || height !== innerHeight) return found
  for (const frame of listOf(frames).map(recordOf)) {
    const [x = Number.NaN, y = 0] = String(frame.translate).split(' ').map(Number.parseFloat)
    const size = Number.parseFloat(String(frame.width))
    if (Number.isFinite(x + y + size)) found.set(String(frame.place), { x, y, size })
  }
  return found
}

export function savePositions(byPlace: ReadonlyMap<string, Frame>): void {
  const frames = [...byPlace].map(([place, { x, y, size }]) => ({
    place,
    translate: `${x}px ${y}px`,
    width: `${size}px`,
  }))
  tabStored.setJson('mediaPositions', { ...restrictScreen(), frames })
}
