import { type Arrow, placeArrows } from './arrows'
import { type Point, placeMessages, planReserves, type Reserves } from './boxes'
import { type CentredButtons, checkCornerFan, cornerRoom, type Fan, placeCenteredButtons } from './corners'
import {
  checkSideReserve,
  innerRect,
  type SideOffset,
  type SideReserve,
  shiftSideHands,
  withSideOffsets,
} from './hands'
import type { ByPosition, Measures, Side } from './measures'
import type { Rect } from './rects'
import { checkLastTrickBox, checkTrickBox, type LastTrickBox, type TrickBox } from './trick'

export interface Plan {
  reserves: Reserves
  sideReserve: SideReserve
  sides: Record<Side, SideOffset>
  /** The middle that the hands leave free. */
  inner: Rect
  cornerRoom: number
  fan: Fan
  lastTrick: LastTrickBox
  trick: TrickBox
  arrows: ByPosition<Arrow>
  messages: ByPosition<Point>
  buttons: CentredButtons | undefined
}

/** Where everything on a card table belongs. `last` keeps what is close to a threshold from flipping. */
export function planLayout(before: Measures, last: Plan | undefined): Plan {
  const sides = shiftSideHands(before)
  const measures = withSideOffsets(before, sides)
  const trick = checkTrickBox(measures)
  return {
    reserves: planReserves(measures, last?.reserves),
    sideReserve: checkSideReserve(measures, last?.sideReserve),
    sides,
    inner: innerRect(measures),
    cornerRoom: cornerRoom(measures),
    fan: checkCornerFan(measures, last?.fan),
    lastTrick: checkLastTrickBox(measures),
    trick,
    arrows: placeArrows(measures, trick, last?.arrows),
    messages: placeMessages(measures),
    buttons: placeCenteredButtons(measures),
  }
}
