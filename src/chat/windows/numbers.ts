/** A chat opens with so many of its newest messages. */
export const PAGE = 20
/** Gaps further back are not looked for. */
const REACH = 1000

/** Which messages of a chat a window has had, by their numbers, and so which it has missed. */
export class Numbers {
  /** The highest that it has had. */
  last = 0
  private lowest = Number.POSITIVE_INFINITY
  private readonly had = new Set<number>()

  /** False for a number that was here before. */
  admit(no: number): boolean {
    if (this.had.has(no)) return false
    this.had.add(no)
    this.last = Math.max(this.last, no)
    this.lowest = Math.min(this.lowest, no)
    return true
  }

  /** The first gap among the messages had, or before them when they are less than a page. */
  firstMissing(): number | undefined {
    const from = Math.max(1, Math.min(this.lowest, this.last - PAGE), this.last - REACH)
    for (let no = from; no < this.last; no++) if (!this.had.has(no)) return no
    return undefined
  }

  /** Where the history of a chat of so many messages is to be asked from. */
  firstWanted(messages: number): number {
    return this.firstMissing() ?? Math.max(this.last + 1, messages - PAGE)
  }

  /** The service was asked for these, and has no more of them than it gave: the rest were deleted. */
  settle(from: number, to: number): void {
    for (let no = Math.max(from, to - REACH); no <= to; no++) this.had.add(no)
  }
}
