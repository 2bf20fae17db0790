/** The chain of the older table: a fixed spiral for each tail. It looks for no overlaps and remembers nothing. */
import type { Rect, Size } from '../../cards/layout/rects'
import { countBones, isDouble, type TailBones } from './bones'
import {
  BASE_SIZE,
  boxAcross,
  boxAlong,
  type ChainPlaces,
  CLOCKWISE,
  type Cursor,
  isLevel,
  type Placed,
} from './geometry'

type Bounds = Pick<Rect, 'left' | 'top' | 'right' | 'bottom'>

/** From an estimate of how many halves must lie along the field's edges. */
function boneSize({ width, height }: Size, tails: TailBones, cardHeight: number): number {
  const halves = 2 * countBones(tails)
  // Seven bones in two tails are 14 halves, so the need is 10 and the edge 10 x 1.2 x 1.5 = 18. A
  // field of 800x400 then allows 1200 / 18 = 66.7, but the short side caps it at 400 / 8 = 50. One
  // tail of ten bones raises the need to 20 at once.
  const need = tails.some(bones => bones.length >= 10) ? 20 : halves > 25 ? 15 : halves > 15 ? 12 : 10
  const edge = need * 1.2 * (tails.length > 2 ? 1.5 : 1) * 1.5
  return Math.min(BASE_SIZE, (width + height) / edge, Math.min(width, height) / 8, cardHeight / 2)
}

/**
 * Returns the top left corner and direction of the next bone. It takes y from the cursor rather
 * than from the box, so a crosswise double does not shift the row.
 */
function advance(box: Rect, { y, direction }: Cursor, bounds: Bounds, size: number, isAcross: boolean): Cursor {
  const gap = size / 20
  const { left, top, right, bottom } = box
  const ahead = { r: bounds.right - right, d: bounds.bottom - bottom, l: left - bounds.left, u: top - bounds.top }
  const room = ahead[direction] - gap
  // With size 40 the gap is 2: a bone ending 84px before the bound leaves 82 and goes on, one
  // ending 80px before it leaves 78 and turns.
  const turns = direction === 'l' ? room < 2 * size : room <= 2 * size
  const next = turns ? CLOCKWISE[direction] : direction
  const corners = {
    r: [right + gap, y],
    d: [right - size, bottom + gap],
    l: [left - 2 * size - gap, turns ? bottom - size : y],
    u: [left, top - 2 * size - gap],
  } as const
  const elbows = {
    d: [right + gap, top],
    l: [left - size, bottom + gap],
    r: [left, top - size - gap],
    u: [left - size - gap, top - size],
  } as const
  // An elbow puts the turned bone beyond the end of the last one, which needs more than one half
  // of room. Otherwise, and after a crosswise double, it goes beside the last half.
  const [nextX, nextY] = (turns && !isAcross && room > size ? elbows : corners)[next]
  return { x: nextX, y: nextY, direction: next }
}

export function layClassic(field: Size, tails: TailBones, cardHeight: number, hasTargets: boolean): ChainPlaces {
  const size = boneSize(field, tails, cardHeight)
  const { width, height } = field
  // A crosswise double is one size wide instead of two, so half a size to the right keeps it in
  // the middle.
  const [x, y] = [width / 2 + (isDouble(tails[0]?.[0]) ? size / 2 : 0), height / 2]
  const [middle, hasCross] = [width / 2, tails.length > 2]
  const [above, below] = [y - 0.6 * size, y + 1.2 * size]
  // Tail 0 turns down and tail 1 up, each kept off the middle row. With more than two tails the
  // sideways limits give each tail a quarter of its own.
  const limits: Partial<Bounds>[] = [
    { top: below, ...(hasCross && { left: middle + 0.6 * size }) },
    { bottom: above, ...(hasCross && { right: middle - 0.6 * size }) },
    { bottom: above, left: middle },
    { top: below, right: middle },
  ]
  const placed: Placed[] = []
  const startOf = (tail: number): Cursor => {
    if (tail < 2) return { x: x - (tail ? 3.05 : 1) * size, y: y - size / 2, direction: tail ? 'l' : 'r' }
    // Tail 0 is laid first, so its first box is there for tails 2 and 3. Without bones in tail 0,
    // that box could be a mere target.
    const root = tails[0]?.length ? placed[0]?.box : undefined
    const left = root ? root.right - size : x - size / 2
    if (tail === 2) return { x: left, y: root ? root.top - 2.05 * size : y - 1.55 * size, direction: 'u' }
    return { x: left, y: root ? root.bottom + size / 20 : y + 0.55 * size, direction: 'd' }
  }
  for (const [tail, bones] of tails.entries()) {
    const bounds = { left: 0, top: 0, right: width, bottom: height, ...limits[tail] }
    let cursor = startOf(tail)
    let before = cursor.direction
    // The extra round places the target, whose index equals the number of bones.
    for (let index = 0; index < bones.length + Number(hasTargets); index++) {
      // A double just after a corner lies along the line, because `before` still holds the old
      // direction.
      const isAcross = isDouble(bones[index]) && isLevel(cursor.direction) && before === cursor.direction
      const box = isAcross ? boxAcross(cursor, size) : boxAlong(cursor, size)
      placed.push({ tail, index, box, orientation: isAcross ? 'd' : cursor.direction })
      before = cursor.direction
      cursor = advance(box, cursor, bounds, size, isAcross)
    }
  }
  return { size, placed, centre: { x, y } }
}
