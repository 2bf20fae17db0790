/*
 * Makes the data for the chain tests: random deals played to the last bone, and a layout query
 * with a fixed card height and one obstacle in a corner.
 */
import type { Random } from '../../base/clock'
import { rectAt } from '../../cards/layout/rects'
import { openEnd, orient, type TailBones } from './bones'
import type { FitQuery } from './fitter'

/** The chain after each move of a deal in which all 28 bones are played. */
export function fullDeal(random: Random, tailCount = 2): TailBones[] {
  const pips = [...'0123456']
  const left = new Set(pips.flatMap(low => pips.filter(high => high >= low).map(high => low + high)))
  const chains: TailBones[] = []
  let tails: TailBones = Array.from({ length: tailCount }, () => [])
  while (left.size > 0) {
    // The first bone must go to tail 0, because the other tails take their open end from the root.
    const open = chains.length === 0 ? [0] : [...tails.keys()]
    const moves = open.flatMap(tail =>
      [...left].filter(bone => bone.includes(openEnd(tails, tail) ?? '')).map(bone => ({ tail, bone })),
    )
    const move = moves[Math.floor(random() * moves.length)]
    // The deal is blocked; a new one starts with the random sequence where it stands, so it can
    // turn out differently.
    if (!move) return fullDeal(random, tailCount)
    left.delete(move.bone)
    // Copies the tails, so the chains stored earlier stay as they were.
    tails = tails.with(move.tail, [...tails[move.tail]!, orient(tails, move.tail, move.bone)])
    chains.push(tails)
  }
  return chains
}

export const queryOf = (width: number, height: number, tails: TailBones): FitQuery => ({
  field: rectAt(0, 0, width, height),
  panel: { width, height },
  cardHeight: 120,
  tails,
  hasTargets: true,
  hasTurn: true,
  obstacles: () => [rectAt(width - 50, 0, 50, 70)],
})
