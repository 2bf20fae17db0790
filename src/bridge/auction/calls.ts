/** One call of an auction. */
export interface BidEntry {
  readonly index: number
  readonly plno: number
  readonly bid: string
  /** A leading "!" alerts. */
  explanation?: string | undefined
}

const SHORT_CALLS: Readonly<Record<string, string>> = { p: 'pass', d: 'double', r: 'redouble' }

/**
 * The calls of one deal as the record `auction` tells them. In "0s1,pass,h2,3" a digit names the seat of the next
 * call; "!1sp2h" adds calls to those that stand.
 */
export class Calls {
  readonly allBids: BidEntry[] = []
  readonly lastBids: (BidEntry | undefined)[] = []
  bidPlr = 0
  /** How often the first caller has called. */
  rounds = 0
  waitBid = false
  lastStr = ''
  private roundStarter: number | undefined

  constructor(readonly columns: number) {}

  /** Whether the text only adds to what was read. */
  isContinuedBy(text: string): boolean {
    return text.startsWith('!') || text.startsWith(this.lastStr)
  }

  /** Reads a text that continues the auction, and gives the new calls. */
  read(text: string): BidEntry[] {
    const known = this.allBids.length
    if (text.startsWith('!')) this.parseCompact(text)
    else {
      const rest = text.slice(this.lastStr.length)
      this.lastStr = text
      for (const entry of rest.split(',')) {
        const [, seat, code] = /^(\d?)(.*)$/s.exec(entry)!
        if (seat) [this.bidPlr, this.waitBid] = [Number(seat), true]
        if (!code) continue
        this.roundStarter ??= this.bidPlr
        this.realBid(code)
      }
      if (rest.endsWith(',')) this.waitBid = true
    }
    return this.allBids.slice(known)
  }

  private parseCompact(text: string): void {
    for (const [call, level, strain] of text.matchAll(/(\d)(.)|[pdr]/g)) {
      this.realBid(level ? strain + level : SHORT_CALLS[call]!)
    }
  }

  private realBid(bid: string): void {
    const entry = { index: this.allBids.length, plno: this.bidPlr, bid }
    this.allBids.push(entry)
    this.lastBids[entry.plno] = entry
    if (entry.plno === this.roundStarter) this.rounds++
    this.waitBid = false
    this.bidPlr = (entry.plno + 1) % this.columns
  }
}

/** The grid's column of a seat, from 1. At bridge the viewer stands last, elsewhere first. */
export const columnOf = (seat: number, pov: number, columns: number, isBridge: boolean): number =>
  ((seat - pov + 2 * columns - (isBridge ? 1 : 0)) % columns) + 1
