/** A chat opens with so many of its newest messages. */
export const PAGE = 20
/** So many are asked for at most; those before them wait until the reader scrolls up. */
export const REACH = 1000

/** Which messages of a chat a window has had, by their numbers, and so which it has missed. */
export class Numbers {
  /** The highest that it has had, and the lowest. */
  last = 0
  lowest = Number.POSITIVE_INFINITY
  private readonly had = new Set<number>()

  /** False for a number that was here before. */
  admit(no: number): boolean {
    if (this.had.has(no)) return false
    this.had.add(no)
    this.last = Math.max(this.last, no)
    this.lowest = Math.min(this.lowest, no)
    return true
  }

  /** The end of the unbroken row that follows on this message. */
  rowAfter(no: number): number {
    let end = no
    while (this.had.has(end + 1)) end++
    return end
  }

  /** Where the history is to be asked from: a window shows a page, whatever is unread, and no gaps. */
  firstWanted(newest: number, lastRead = newest): number {
    return this.rowAfter(Math.max(0, Math.min(this.lowest, newest - PAGE, lastRead + 1) - 1)) + 1
  }

  /** The service was asked for these, and has no more of them than it gave: the rest were deleted. */
  settle(from: number, to: number): void {
    for (let no = Math.max(from, to - REACH); no <= to; no++) this.had.add(no)
    this.lowest = Math.min(this.lowest, from)
  }
}
