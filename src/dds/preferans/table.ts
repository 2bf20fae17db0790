import { type Rules, suitPattern } from './cards'

/** How many positions are remembered before all are forgotten. */
export const TT_BUDGET = 300_000

const SLOTS = 1 << 19

/**
 * What is known of the positions between two tricks: the least and the most tricks that the declarer can still take.
 * Ranks count only by their order among the cards in play, and suits that are not trumps may change places,
 * so positions of different deals share an entry.
 */
export class PositionTable {
  entries = 0
  /** How many entries there are for each number of tricks left. */
  readonly levels: number[] = Array(11).fill(0)
  /** Grows with every clearing: slots found before it belong to others now. */
  age = 0

  private readonly keysLow = new Int32Array(SLOTS)
  private readonly keysHigh = new Int32Array(SLOTS)
  /** The least tricks in the upper four bits, the most in the lower. */
  private readonly bounds = new Uint8Array(SLOTS)

  clear(): void {
    this.keysHigh.fill(0)
    this.levels.fill(0)
    this.entries = 0
    this.age++
  }

  least(slot: number): number {
    return this.bounds[slot]! >>> 4
  }

  most(slot: number): number {
    return this.bounds[slot]! & 15
  }

  learn(slot: number, least: number, most: number): void {
    this.bounds[slot] = (least << 4) | most
  }

  /** The slot of a position, made when it is new. Hands and the declarer's place count from the leader. */
  slotOf(leader: number, second: number, third: number, declarer: number, rules: Rules, tricks: number): number {
    const inPlay = leader | second | third
    let a = suitPattern(0, inPlay, second, third)
    let b = suitPattern(1, inPlay, second, third)
    let c = suitPattern(2, inPlay, second, third)
    let d = suitPattern(3, inPlay, second, third)
    const hasTrumps = (inPlay & rules.trumps) !== 0
    if (a < b) [a, b] = [b, a]
    if (b < c) [b, c] = [c, b]
    if (a < b) [a, b] = [b, a]
    if (!hasTrumps) {
      if (c < d) [c, d] = [d, c]
      if (b < c) [b, c] = [c, b]
      if (a < b) [a, b] = [b, a]
    }
    const low = (a << 14) | b | (hasTrumps ? 1 << 28 : 0) | (rules.misere ? 1 << 29 : 0)
    // Never 0, which marks a free slot.
    const high = (c << 14) | d | ((declarer + 1) << 28)
    const first = hash(low, high)
    let slot = first
    while (this.keysHigh[slot] !== 0) {
      if (this.keysHigh[slot] === high && this.keysLow[slot] === low) return slot
      slot = (slot + 1) % SLOTS
    }
    if (this.entries === TT_BUDGET) {
      this.clear()
      slot = first
    }
    this.entries++
    this.levels[tricks]!++
    this.keysLow[slot] = low
    this.keysHigh[slot] = high
    this.learn(slot, 0, tricks)
    return slot
  }
}

function hash(low: number, high: number): number {
  const mixed = Math.imul(low ^ Math.imul(high, 0x9e3779b1), 0x85ebca6b)
  return (mixed ^ (mixed >>> 15)) & (SLOTS - 1)
}
