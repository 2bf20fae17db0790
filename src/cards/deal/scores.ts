/** Undoubled, doubled, redoubled. */
export type Scores = readonly [number, number, number]

export interface Bid {
  /** 1 to 7. */
  readonly level: number
  /** s, h, d, c or n. */
  readonly strain: string
}

/** The duplicate score of a contract for the declarer's side. */
export function scoreContract({ level, strain }: Bid, tricks: number, isVulnerable: boolean): Scores {
  // The first six tricks count for nothing: four spades with ten tricks give 0, and with eight
  // give -2, which goes to `penalty`.
  const over = tricks - level - 6
  const score = (factor: 1 | 2 | 4) =>
    over < 0 ? -penalty(-over, factor, isVulnerable) : reward({ level, strain }, over, factor, isVulnerable)
  return [score(1), score(2), score(4)]
}

function reward({ level, strain }: Bid, over: number, factor: 1 | 2 | 4, isVulnerable: boolean): number {
  const value = strain === 'c' || strain === 'd' ? 20 : 30
  // Doubling comes before the choice of the game bonus: two spades are worth 60 and earn 50, but
  // doubled they are worth 120 and earn the game bonus.
  const bid = (level * value + (strain === 'n' ? 10 : 0)) * factor
  const game = bid < 100 ? 50 : isVulnerable ? 500 : 300
  const slam = level < 6 ? 0 : (level === 6 ? 500 : 1000) * (isVulnerable ? 1.5 : 1)
  const overtrick = factor === 1 ? value : 50 * factor * (isVulnerable ? 2 : 1)
  const insult = factor === 1 ? 0 : 25 * factor
  return bid + game + slam + insult + over * overtrick
}

function penalty(down: number, factor: 1 | 2 | 4, isVulnerable: boolean): number {
  if (factor === 1) return down * (isVulnerable ? 100 : 50)
  // This is the doubled amount; the return line keeps it for factor 2 and doubles it for 4. Not
  // vulnerable, three down costs 500 and four down 800.
  const doubled = isVulnerable ? 300 * down - 100 : down <= 3 ? 200 * down - 100 : 300 * down - 400
  return (doubled * factor) / 2
}
