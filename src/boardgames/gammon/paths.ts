/** Ways through the tree of a turn: what a click on a cell means. */
import { type Course, distance } from './geometry'
import type { MoveNode } from './tree'

export const childrenOf = (node: MoveNode): readonly MoveNode[] => node.moves ?? []
export const sourceOf = (node: MoveNode): number => node.prevmove?.source ?? -1
export const destOf = (node: MoveNode): number => node.prevmove?.dest ?? -1

/** The nodes below `top` down to `node`; from the root without one. */
export const pathTo = (node: MoveNode, top?: MoveNode): MoveNode[] =>
  node === top || !node.parent ? [] : [...pathTo(node.parent, top), node]

/** "12-18-18-23" */
export const getNodeId = (node: MoveNode): string =>
  pathTo(node)
    .map(step => `${sourceOf(step)}-${destOf(step)}`)
    .join('-')

/** Where the checker that this step moved can run on to; a hit stops it. */
function runsOn(node: MoveNode): MoveNode[] {
  if (node.prevmove?.kill) return []
  return childrenOf(node).flatMap(next => (sourceOf(next) === destOf(node) ? [next, ...runsOn(next)] : []))
}

/** All moves of the checker on a cell: those of one die first, then those of several. */
export function movesFrom(node: MoveNode, cell: number): MoveNode[] {
  const singles = childrenOf(node).filter(child => sourceOf(child) === cell)
  return [...singles, ...singles.flatMap(runsOn)]
}

/** The step from a cell with this die, or else the one at `fallback` among those that start there. */
export function stepFrom(node: MoveNode, cell: number, die: number | undefined, fallback: 0 | -1) {
  const steps = childrenOf(node).filter(child => sourceOf(child) === cell)
  return steps.find(step => step.prevmove?.dist === die) ?? steps.at(fallback)
}

function findMoveTo(cell: number, node: MoveNode, from?: number): MoveNode | undefined {
  const steps = childrenOf(node).filter(child => from === undefined || sourceOf(child) === from)
  let found = steps.find(step => destOf(step) === cell)
  for (const step of steps) found ??= findMoveTo(cell, step, destOf(step))
  return found
}

/** Brings checkers onto a cell, one after the other, up to `most`. */
export function bringTo(cell: number, node: MoveNode, most: number): MoveNode | undefined {
  const found = most > 0 ? findMoveTo(cell, node) : undefined
  return found && (bringTo(cell, found, most - 1) ?? found)
}

/** The cells from which the checkers of a path set out. */
export function startsOf(path: readonly MoveNode[]): number[] {
  const landed: number[] = []
  return path.flatMap(step => {
    const again = landed.indexOf(sourceOf(step))
    if (again >= 0) landed.splice(again, 1)
    landed.push(destOf(step))
    return again >= 0 ? [] : [sourceOf(step)]
  })
}

export interface Plan {
  node: MoveNode
  starts: number[]
}

interface Candidate extends Plan {
  depth: number
  pips: number
  /** How far from home the checkers were, the farthest first. */
  far: number[]
}

const byFar = (one: Candidate, another: Candidate) =>
  one.far.map((pips, index) => (another.far[index] ?? pips) - pips).find(Boolean) ?? 0
const byEffort = (one: Candidate, another: Candidate) => one.depth - another.depth || one.pips - another.pips

/** The best way onto a cell: for "max" with as many checkers as can come; for "click" with a pair, or the rearmost. */
export function plan(top: MoveNode, cell: number, mode: 'max' | 'click', course: Course, isShort: boolean) {
  const all = findCandidates(top, cell, mode === 'max' ? 4 : isShort ? 2 : 1, course)
  const pair = mode === 'click' && all.filter(({ starts }) => starts.length === 2).sort(byEffort)[0]
  const [best] = all.sort((a, b) => b.starts.length - a.starts.length || byFar(a, b) || byEffort(a, b))
  return (pair || best) as Plan | undefined
}

function findCandidates(top: MoveNode, cell: number, limit: number, course: Course): Candidate[] {
  const toOff = (from: number) => (from === course.off ? 0 : distance(course, from, course.off))
  const found: Candidate[] = []
  const search = (node: MoveNode, group: readonly { start: number; at: number }[], depth: number, covered: number) => {
    for (const child of childrenOf(node)) {
      const { source, dest, dist } = child.prevmove!
      const index = group.findIndex(({ at }) => at === source)
      if (source === cell || (index < 0 && group.length >= limit)) continue
      const moved = { start: group[index]?.start ?? source, at: dest }
      const next = index < 0 ? [...group, moved] : group.with(index, moved)
      const remaining = [...(child.dices ?? '')].reduce((sum, die) => sum + Number(die), 0)
      const ways = next.filter(({ at }) => at !== cell).map(({ at }) => toOff(at) - toOff(cell))
      if (ways.some(way => way <= 0 || way > remaining)) continue
      const starts = next.map(({ start }) => start)
      const pips = covered + dist
      if (ways.length === 0)
        found.push({ node: child, starts, depth, pips, far: starts.map(toOff).sort((a, b) => b - a) })
      if (remaining > 0) search(child, next, depth + 1, pips)
    }
  }
  search(top, [], 1, 0)
  return found
}
