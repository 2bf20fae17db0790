export const isLevelBid = (code: string): boolean => /^.[1-9]/.test(code)

/** Two cards of one colour need a line between them. */
export const issamebidstyle = (previous: string | undefined, code: string): boolean =>
  previous !== undefined && (previous === code || (isLevelBid(previous) && isLevelBid(code)))

/** The angle that points like `target` and is nearest to `current`; a half turn goes against the clock. */
export const shortestTurn = (current: number, target: number): number =>
  current + ((((target - current) % 360) + 540) % 360) - 180
