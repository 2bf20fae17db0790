import type { Point } from '../../table/drag/targets'
import { type Arrow, placeArrows } from './arrows'
import { placeMessages, planReserves, type Reserves } from './boxes'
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
  const fan = checkCornerFan(measures, last?.fan)
  // Room that the top hand has given up for the compass is not free: growing into it, the two would push for ever.
  const hasYielded = last?.fan.top && last.fan.width === fan.width && measures.hands.top?.box.height
  return {
    reserves: planReserves(measures, last?.reserves),
    sideReserve: checkSideReserve(measures, last?.sideReserve),
    sides,
    inner: innerRect(measures),
    cornerRoom: Math.min(cornerRoom(measures), (hasYielded && last.cornerRoom) || Infinity),
    fan,
    lastTrick: checkLastTrickBox(measures),
    trick,
    arrows: placeArrows(measures, trick, last?.arrows),
    messages: placeMessages(measures),
    buttons: placeCenteredButtons(measures),
  }
}
