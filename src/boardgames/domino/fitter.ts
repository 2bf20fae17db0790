import { log } from '../../base/log'
import { middleX, type Rect, rectAt, type Size } from '../../cards/layout/rects'
import { countBones, type TailBones } from './bones'
import { type Flow, type FlowQuery, lay, opposite, type Sides, type Steps } from './flow'
import { BASE_SIZE, CLOCKWISE, isSimilar } from './geometry'

export interface FitQuery {
  /** In the panel. */
  field: Rect
  panel: Size
  cardHeight: number
  tails: TailBones
  hasTargets: boolean
  /** Somebody is to move. Between deals the chain holds still. */
  hasTurn: boolean
  /** In the field, with the room that bones of this size keep from them. */
  obstacles(size: number): readonly Rect[]
}

/** A flow in the field's own terms. */
export interface Fit extends Flow {
  isShrunk: boolean
  /** The centre line has given up its place. */
  isReleased: boolean
  sides: Sides
}

interface Memory {
  fit: Fit
  bones: number
  panel: Size
  isUpright: boolean
  /** The centre line in the panel. */
  line: number
}

const SHRINK = 0.92
const MOST_SHRINKS = 14
/** A fresh layout must give bones so much larger to be worth moving them all. */
const WORTH_REBUILDING = 1.15

/** Finds the largest size at which the chain lies clean, and keeps its size and its turns from move to move. */
export class Fitter {
  private last: Memory | undefined

  isFrozen({ tails, panel, hasTurn }: FitQuery): boolean {
    const bones = countBones(tails)
    return !hasTurn && bones > 1 && bones === this.last?.bones && isSimilar(this.last.panel, panel)
  }

  fit(query: FitQuery): Fit {
    const { field, tails, hasTargets } = query
    const isUpright = field.height > field.width
    const frame = isUpright ? { width: field.height, height: field.width } : field
    const ofDeal = this.last && countBones(tails) >= this.last.bones ? this.last : undefined
    const ofPanel = isSimilar(ofDeal?.panel, query.panel) ? ofDeal : undefined
    const plan = ofDeal?.isUpright === isUpright && ofDeal.bones > 0 ? ofDeal.fit : undefined
    const natural = Math.min(BASE_SIZE, frame.height / 8, query.cardHeight / 2)
    const largest = Math.min(natural, ofPanel?.fit.size ?? natural)
    const smallest = Math.min(largest, Math.max(14, 0.4 * natural))
    const offset = ofPanel && !isUpright && !ofPanel.isUpright ? ofPanel.line - field.top - frame.height / 2 : 0
    const obstacles = query
      .obstacles(largest)
      .map(box => (isUpright ? rectAt(box.top, field.width - box.right, box.height, box.width) : box))
    const sides = decideSides(tails, plan?.sides ?? {}, isUpright ? undefined : plan, frame.width / 2)

    const solve = (asked: FlowQuery): Flow => {
      const held = ofPanel && plan && !query.hasTurn ? lay(asked, ofPanel.fit.size, plan.steps) : undefined
      // The last bone of a deal needs room like any other.
      return held && !held.bad ? held : search(asked, largest, smallest, plan?.steps)
    }
    const asked = { frame, tails, hasTargets, obstacles, offset, sides }
    const kept = solve(asked)
    const released = offset !== 0 && kept.bad ? solve({ ...asked, offset: 0 }) : undefined
    const flow = released && !released.bad ? released : kept
    if (flow.bad) log(`domino chain: no clean layout down to ${flow.size.toFixed(1)}px bone (from ${largest})`)
    const turned = isUpright ? upright(flow, field.width) : flow
    return { ...turned, sides, isShrunk: flow.size < largest - 0.01, isReleased: flow === released }
  }

  /** The fit is on the screen: the next ones start from it. */
  remember({ field, panel, tails }: FitQuery, fit: Fit): void {
    const isUpright = field.height > field.width
    this.last = { fit, panel, isUpright, bones: countBones(tails), line: field.top + fit.centre.y }
  }
}

function search(query: FlowQuery, largest: number, smallest: number, plan: Steps | undefined): Flow {
  const shrink = (steps?: Steps) => {
    let flow = lay(query, largest, steps)
    for (let tries = 0; flow.bad && tries < MOST_SHRINKS && flow.size * SHRINK >= smallest; tries++)
      flow = lay(query, flow.size * SHRINK, steps)
    return flow
  }
  const planned = shrink(plan)
  if (!plan || (!planned.bad && planned.size >= largest - 0.01)) return planned
  const fresh = shrink()
  if (!planned.bad && (fresh.bad || fresh.size <= WORTH_REBUILDING * planned.size)) return planned
  log(`domino chain: rebuilt at ${fresh.size.toFixed(1)}px`)
  return fresh
}

/** A cross tail gets its side with its first bone: the half that the main tails leave free. */
function decideSides(tails: TailBones, decided: Sides, last: Fit | undefined, middle: number): Sides {
  const sides = { ...decided }
  const { size = 0, centre = { y: 0 }, placed = [] } = last ?? {}
  const near = placed.filter(
    ({ tail, index, box }) => tail < 2 && tails[tail]?.[index] && Math.abs(middleX(box) - middle) < 2 * size,
  )
  const isUpperTaken = near.some(({ box }) => box.bottom < centre.y - 0.6 * size)
  const isLowerTaken = near.some(({ box }) => box.top > centre.y + 0.6 * size)
  const lead = (tails[0]?.length ?? 0) - (tails[1]?.length ?? 0)
  for (const tail of [2, 3]) {
    if (!tails[tail]?.length || sides[tail]) continue
    const others = sides[5 - tail]
    const isUp = isUpperTaken === isLowerTaken ? lead > 0 || (lead === 0 && tail === 2) : isLowerTaken
    sides[tail] = others ? opposite(others) : isUp ? 'u' : 'd'
  }
  return sides
}

/** Turns a flow out of its frame into an upright field. */
const upright = (flow: Flow, width: number): Flow => ({
  ...flow,
  centre: { x: width - flow.centre.y, y: flow.centre.x },
  placed: flow.placed.map(({ box, orientation, ...item }) => ({
    ...item,
    box: rectAt(width - box.bottom, box.left, box.height, box.width),
    orientation: CLOCKWISE[orientation],
  })),
})
