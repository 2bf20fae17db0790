/** One call of an auction. */
export interface BidEntry {
  readonly index: number
  readonly plno: number
  readonly bid: string
  /** A leading "!" alerts. */
  explanation?: string | undefined
}

type Call = Pick<BidEntry, 'plno' | 'bid'>

const SHORT_CALLS: Readonly<Record<string, string>> = { p: 'pass', d: 'double', r: 'redouble' }

/**
 * The calls of one deal as the record `auction` tells them. "0s1,pass,h2,3" tells them all; a digit names the seat of the
 * next call. "!1sp2h" adds calls to those that stand.
 */
export class Calls {
  readonly allBids: BidEntry[] = []
  readonly lastBids: (BidEntry | undefined)[] = []
  bidPlr = 0
  /** How often the first caller has called. */
  rounds = 0
  waitBid = false
  /** What was read, for a table whose seats are counted later. */
  texts: readonly string[] = []

  constructor(readonly columns: number) {}

  /** Whether the text tells the calls that stand, and perhaps more. */
  isContinuedBy(text: string): boolean {
    if (text.startsWith('!')) return true
    const { calls } = this.readWhole(text)
    return this.allBids.every(({ plno, bid }, index) => calls[index]?.plno === plno && calls[index].bid === bid)
  }

  /** Reads a text that continues the auction, and gives the new calls. */
  read(text: string): BidEntry[] {
    const known = this.allBids.length
    const isMore = text.startsWith('!')
    this.texts = isMore ? [...this.texts, text] : [text]
    if (isMore) {
      for (const [call, level, strain] of text.matchAll(/(\d)(.)|[pdr]/g))
        this.add({ plno: this.bidPlr, bid: level ? strain + level : SHORT_CALLS[call]! })
    } else {
      const { calls, next, isAwaited } = this.readWhole(text)
      for (const call of calls.slice(known)) this.add(call)
      this.bidPlr = next
      this.waitBid = isAwaited
    }
    return this.allBids.slice(known)
  }

  private readWhole(text: string): { calls: Call[]; next: number; isAwaited: boolean } {
    const calls: Call[] = []
    let [next, isAwaited] = [0, false]
    for (const entry of text.split(',')) {
      const [, seat, bid] = /^(\d?)(.*)$/s.exec(entry)!
      if (seat) next = Number(seat)
      if (bid) calls.push({ plno: next, bid })
      if (bid) next = this.after(next)
      isAwaited = !bid
    }
    return { calls, next, isAwaited }
  }

  private add(call: Call): void {
    const entry = { ...call, index: this.allBids.length }
    this.allBids.push(entry)
    this.lastBids[entry.plno] = entry
    if (entry.plno === this.allBids[0]?.plno) this.rounds++
    this.waitBid = false
    this.bidPlr = this.after(entry.plno)
  }

  private after(seat: number): number {
    return (seat + 1) % this.columns
  }
}

/** The grid's column of a seat, from 1. At bridge the viewer stands last, elsewhere first. */
export const columnOf = (seat: number, pov: number, columns: number, isBridge: boolean): number =>
  ((seat - pov + 2 * columns - (isBridge ? 1 : 0)) % columns) + 1
