import type { Position } from '../../table/seats/positions'
import type { Rect, Size } from './rects'

export type { Position }
export type Side = 'left' | 'right'
export type ByPosition<T> = Partial<Record<Position, T>>

export const POSITIONS: readonly Position[] = ['bottom', 'left', 'top', 'right']
export const SIDES: readonly Side[] = ['left', 'right']
export const isSide = (position: string | undefined): position is Side => position === 'left' || position === 'right'

export interface HandMeasures {
  box: Rect
  /** What its open cards cover. */
  cards: Rect | undefined
  /** How many cards lie open. */
  faces: number
  closed: number
  /** The height to plan with: a column of backs keeps the room of a full hand, so that it stays where it is. */
  plannedHeight: number
  /** The lift of a side hand at a table of three. */
  shift: number
  /** Where the layout model wants its top, lift aside. */
  modelTop: number | undefined
}

export interface SeatMeasures {
  /** Avatar, name and counters together. */
  plate: Rect | undefined
  /** The plate stands in the hand, and moves with it. */
  isInHand: boolean
  /** The plate keeps its room but shows nothing. */
  isBlank: boolean
  sitinHeight: number
  bid: Rect | undefined
  message: Size | undefined
  /** The stacking of its card in the running trick; undefined before it has played. */
  playedZ: number | undefined
  /** Cards of this seat in the last trick. */
  lastTrickCards: number
}

/** All that a pass knows of the page. Rectangles are measured from the panel's top left corner. */
export interface Measures {
  panel: Size
  card: Size
  deck: string
  players: number
  /** Cards in a full hand. */
  handCount: number
  newLayout: boolean
  isBridge: boolean
  isDomino: boolean
  isStarted: boolean
  hasSidePanel: boolean
  arrowScale: number
  hands: ByPosition<HandMeasures>
  seats: ByPosition<SeatMeasures>
  /** What stands in the two upper corners. */
  corners: readonly { side: Side; rect: Rect }[]
  /** The part of each corner that the card size leaves free. */
  cornerZone: { w: number; h: number } | undefined
  /** The button that opens the right panel. */
  panelButton: Rect | undefined
  lastTrick: { centreCards: number; isBackInHands: boolean }
  /** The top of the highest move control in the panel's lower half. */
  controlsTop: number | undefined
  /** The text above the centred buttons. */
  banner: Rect | undefined
}
