/** Lays the chain at one size, in a frame whose long side is level. */
import type { Rect, Size } from '../../cards/layout/rects'
import { isDouble, type TailBones } from './bones'
import { boxAcross, boxAlong, type ChainPlaces, CLOCKWISE, type Cursor, isLevel, type Placed } from './geometry'

/** To the next bone: straight on, by an elbow beside the end, or round the corner under it. */
export type Step = 's' | 'e' | 'c'
/**
 * A tail with bones has one step fewer than bones: entry i leads from bone i to bone i + 1.
 */
export type Steps = readonly (readonly Step[])[]
/** Where the cross tails, 2 and 3, grow. */
export type Sides = Partial<Record<number, 'u' | 'd'>>

export interface FlowQuery {
  frame: Size
  tails: TailBones
  hasTargets: boolean
  obstacles: readonly Rect[]
  /** Of the centre line from the middle of the frame. */
  offset: number
  sides: Sides
}

export interface Flow extends ChainPlaces {
  /** Something overlaps, or leaves the frame. */
  bad: boolean
  steps: Steps
}

export const opposite = (side: 'u' | 'd') => (side === 'u' ? 'd' : 'u')

/**
 * The cross tails are 2 and 3, so `5 - tail` is the other one. A tail without a side of its own
 * takes the half opposite to it.
 */
function sideOf(sides: Sides, tail: number): 'u' | 'd' {
  const others = sides[5 - tail]
  return sides[tail] ?? (others ? opposite(others) : tail === 2 ? 'u' : 'd')
}

/**
 * Boxes hit when they come too close on both axes at once. One pixel is forgiven, so with margin 0
 * an overlap of up to 1px still counts as apart.
 */
const hit = (one: Rect, another: Rect, margin: number) =>
  one.left < another.right + margin - 1 &&
  one.right > another.left - margin + 1 &&
  one.top < another.bottom + margin - 1 &&
  one.bottom > another.top - margin + 1

/**
 * Turns are always clockwise. With size 40 and a level bone from (0, 0) to (80, 40) heading right,
 * the gap is 2: straight on starts at (82, 0), an elbow at (82, 0) heading down, a corner at (40,
 * 42) heading down. Straight steps reuse the cursor's own x or y, not the box's, because a double
 * lying across sticks out by half a size on both sides of the line.
 */
function advance(box: Rect, { x, y, direction }: Cursor, step: Step, size: number): Cursor {
  const gap = size / 20
  const [after, under] = [box.right + gap, box.bottom + gap]
  const [before, over] = [box.left - 2 * size - gap, box.top - 2 * size - gap]
  const to = (left: number, top: number) => ({
    x: left,
    y: top,
    direction: step === 's' ? direction : CLOCKWISE[direction],
  })
  switch (direction) {
    case 'r':
      return step === 's' ? to(after, y) : step === 'e' ? to(after, box.top) : to(box.right - size, under)
    case 'd':
      return step === 's'
        ? to(x, under)
        : step === 'e'
          ? to(box.right - 2 * size, under)
          : to(before, box.bottom - size)
    case 'l':
      return step === 's' ? to(before, y) : step === 'e' ? to(before + size, box.bottom - 2 * size) : to(box.left, over)
    case 'u':
      return step === 's' ? to(x, over) : step === 'e' ? to(box.left, over + size) : to(after, box.top)
  }
}

/** `plan` holds the steps that must stay as they are. */
export const lay = (query: FlowQuery, size: number, plan: Steps = []): Flow => new Laying(query, size).run(plan)

/**
 * Bones pile up here while the tails are laid in order, and each new bone is tested against those
 * already down. An instance therefore serves a single run.
 */
class Laying {
  private readonly centre: { x: number; y: number }
  private readonly placed: Placed[] = []
  /**
   * Real bones only. Targets go into `placed` alone, so they take no room from later tails.
   */
  private readonly bones: Placed[] = []
  private readonly crossSides: readonly string[]
  private bad = false

  constructor(
    private readonly query: FlowQuery,
    private readonly size: number,
  ) {
    const { frame, tails, offset, sides } = query
    // The first bone starts one size left of the centre. A double is only one size wide there, so
    // half a size is added to bring its middle onto the middle of the frame.
    this.centre = { x: frame.width / 2 + (isDouble(tails[0]?.[0]) ? size / 2 : 0), y: frame.height / 2 + offset }
    this.crossSides = [2, 3].filter(tail => tails[tail]?.length).map(tail => sideOf(sides, tail))
  }

  run(plan: Steps): Flow {
    const steps = this.query.tails.map((bones, tail) => this.layTail(tail, bones, plan[tail] ?? []))
    return { size: this.size, placed: this.placed, centre: this.centre, bad: this.bad, steps }
  }

  private startOf(tail: number): Cursor {
    const { size, centre } = this
    const first = { x: centre.x - size, y: centre.y - size / 2, direction: 'r' } as const
    // Tail 1 leaves a gap of size / 20 before the first bone: its box is 2 sizes long and ends
    // 1.05 sizes left of the centre.
    if (tail < 2) return tail === 0 ? first : { x: centre.x - 3.05 * size, y: first.y, direction: 'l' }
    const root = this.bones[0]?.box ?? boxAlong(first, size)
    const direction = sideOf(this.query.sides, tail)
    return { x: root.right - size, y: direction === 'u' ? root.top - 2.05 * size : root.bottom + size / 20, direction }
  }

  private layTail(tail: number, bones: readonly string[], planned: readonly Step[]): Step[] {
    const { size } = this
    // A target counts as one more place after the last bone, so even an empty tail gets one at its
    // start.
    const count = bones.length + Number(this.query.hasTargets)
    const steps: Step[] = []
    let cursor = this.startOf(tail)
    for (let index = 0; index < count; index++) {
      // A double lies across only on a level run, not straight after a turn. Where it has no room
      // across, it lies lengthwise.
      const isStraight = isLevel(cursor.direction) && (steps.at(-1) ?? 's') === 's'
      const across = isDouble(bones[index]) && isStraight && boxAcross(cursor, size)
      const isAcross = !!across && (index === 0 || this.isFree(tail, index, across))
      const box = isAcross ? across : boxAlong(cursor, size)
      const item: Placed = { tail, index, box, orientation: isAcross ? 'd' : cursor.direction }
      this.placed.push(item)
      if (index < bones.length) {
        // No step leads to a tail's first bone, yet an earlier tail may have wound over its place.
        this.bad ||= !this.isInside(box) || (index === 0 && this.bones.some(bone => hit(box, bone.box, 0)))
        this.bones.push(item)
      }
      if (index === count - 1) break
      const isBoneNext = index + 1 < bones.length
      const isLimited = tail > 1 && steps.every(step => step === 's')
      const kept = isBoneNext ? planned[index] : undefined
      // A planned step is taken even when it is blocked, which makes the layout bad instead of
      // changing the turn.
      const { step, isBlocked } = kept
        ? { step: kept, isBlocked: !this.canGo(item, cursor, kept) }
        : this.chooseStep(item, cursor, isAcross, isLimited)
      cursor = advance(box, cursor, step, size)
      // The step to a target is not recorded, and a target without room does not make the layout
      // bad.
      if (!isBoneNext) continue
      steps.push(step)
      this.bad ||= isBlocked
    }
    return steps
  }

  /** `isLimited`: a cross tail turns before it gets too far from the centre line. */
  private chooseStep(item: Placed, cursor: Cursor, isAcross: boolean, isLimited: boolean) {
    const { size, centre, query } = this
    // In sizes, past a double lying across, a cross tail's first bone ends 3.05 from the centre
    // line. An elbow after it reaches 4.1, less 0.5 is 3.6 and passes; a second straight bone
    // reaches 5.1 and does not.
    const limit = Math.max(3.7 * size, query.frame.height / 2 - size / 2)
    const isTooFar = (step: Step) => {
      const { top, bottom } = boxAlong(advance(item.box, cursor, step, size), size)
      return isLimited && (cursor.direction === 'u' ? centre.y - top : bottom - centre.y) - size / 2 > limit
    }
    const mustTurn = isTooFar('s')
    const isStraightFree = this.canGo(item, cursor, 's')
    const ahead = advance(item.box, cursor, 's', size)
    const next = { ...item, index: item.index + 1, box: boxAlong(ahead, size) }
    // Looks one bone further: straight on is preferred only if some step would still be open after
    // it. If no turn is free either, a free straight place is used all the same.
    const goesOn = !mustTurn && isStraightFree && (['s', 'e', 'c'] as const).some(step => this.canGo(next, ahead, step))
    const turns: Step[] = goesOn ? [] : isAcross || isTooFar('e') ? ['c'] : ['e', 'c']
    const turn = turns.find(step => this.canGo(item, cursor, step))
    return { step: turn ?? 's', isBlocked: !turn && !isStraightFree && !mustTurn }
  }

  /**
   * Tests the next bone lengthwise, even if it is a double; `layTail` tests the place across by
   * itself.
   */
  private canGo({ tail, index, box }: Placed, cursor: Cursor, step: Step): boolean {
    return this.isFree(tail, index + 1, boxAlong(advance(box, cursor, step, this.size), this.size))
  }

  private isInside({ left, top, right, bottom }: Rect): boolean {
    const { width, height } = this.query.frame
    return left >= 0 && top >= 0 && right <= width && bottom <= height
  }

  /**
   * First bones never come through here, since no step leads to them.
   */
  private isFree(tail: number, index: number, box: Rect): boolean {
    if (!this.isInside(box) || !this.isInRegion(tail, box)) return false
    if (this.query.obstacles.some(obstacle => hit(box, obstacle, 0))) return false
    return !this.bones.some(bone => {
      const isOwn = bone.tail === tail
      if (isOwn && bone.index === index - 1) return false
      // Bones that follow closely, or sit together round the root, may touch. Others keep a
      // distance: at size 40 that is 40px from the same tail or the root, and 56px from another
      // tail.
      const isNeighbour = (isOwn && bone.index >= index - 2) || (bone.index <= 1 && index <= 1)
      const isRoot = bone.tail === 0 && bone.index === 0
      return hit(box, bone.box, isNeighbour ? 0 : this.size * (isOwn || isRoot ? 1 : 1.4))
    })
  }

  /** Each tail keeps to its own part of the frame. */
  private isInRegion(tail: number, { left, top, right, bottom }: Rect): boolean {
    // As turns are clockwise, tail 0 winds below the line and tail 1 above it. The 1.05 sizes
    // leave room for a double across, which reaches one size past the line. Where a cross tail
    // shares that half, the main tail must stay on its own side of the middle.
    const { size, crossSides, query } = this
    const [middle, line] = [query.frame.width / 2, this.centre.y]
    const clear = 0.6 * size
    if (tail === 0)
      return top >= line - 1.05 * size && (!crossSides.includes('d') || top < line + clear || left >= middle + clear)
    if (tail === 1)
      return (
        bottom <= line + 1.05 * size && (!crossSides.includes('u') || bottom > line - clear || right <= middle - clear)
      )
    return sideOf(query.sides, tail) === 'u'
      ? bottom <= line - clear && left >= middle - size
      : top >= line + clear && right <= middle + size
  }
}
