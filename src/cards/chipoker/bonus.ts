import { type Combination, Poker } from '../holder/poker-comb'

const OF_FIVE: Partial<Record<Combination, number>> = {
  [Poker.ROYAL]: 25,
  [Poker.FS]: 15,
  [Poker.FOUR]: 10,
  [Poker.FULL]: 6,
  [Poker.FLUSH]: 4,
  [Poker.STRAIGHT]: 2,
}

/** The bonus of a line; `range` is the rank of its pair or set, the ace being 14. */
export function getbonus(line: number, { comb, range }: { comb: Combination; range: number }): number {
  if (line !== 2) return (OF_FIVE[comb] ?? 0) * (line === 1 ? 2 : 1)
  if (comb === Poker.SET) return range + 8
  return comb === Poker.PAIR ? Math.max(0, range - 5) : 0
}
