import { log } from '../../base/log'
import { readAuction, readCall } from './calls'
import { makeplno } from './cards'
import type { DealHost } from './host'

type AuctionHost = Pick<DealHost, 'isbridge' | 'ispuzzle' | 'maxplayers' | 'next' | 'nextMover' | 'send'>

export interface Bid {
  /** pass, double, redouble, or strain and level: n1. */
  bid: string
  /** Unknown while the auction has no dealer. */
  plno: number | undefined
  /** The short token as read: p, x, 1n. */
  bbo: string
  explain?: string
  /** Alerted without an explanation. */
  alert?: true
}

export interface AuctionAnalysis {
  trump?: string
  level?: number
  declarer?: number
  /** At bridge, who leads to the first trick. */
  leader?: number
  doubled: '' | 'x' | 'xx'
  /** The declarer's seat, strain, level and doubling: 2s4x. */
  contract?: string
  /** The contract, once three passes follow it. */
  finalContract?: string
}

const STRAINS = 'cdhsn'
const STRAIN_CALL = /^[cdhsn]\d+$/

/** The calls of a deal, with the contract that they make and who calls next. */
export class Auction {
  readonly solo: AuctionHost | undefined
  dealer: number | undefined
  bids: Bid[] = []
  private readonly bridgeGame: boolean
  private frozen = 0

  constructor(options: { solo?: AuctionHost; game?: string }) {
    this.solo = options.solo
    this.bridgeGame = options.game === 'bridge'
  }

  private get isbridge(): boolean {
    return this.bridgeGame || this.solo?.isbridge === true
  }

  private get seats(): number {
    return this.isbridge ? 4 : (this.solo?.maxplayers ?? 2)
  }

  get length(): number {
    return this.bids.length
  }

  get isEmpty(): boolean {
    return this.length === 0
  }

  /** Starts a new auction; the dealer is a seat's letter or digit. */
  setDealer(seat: string | number | undefined): void {
    this.dealer = makeplno(seat)
    this.clear()
  }

  clear(): void {
    this.bids = []
    this.frozen = 0
  }

  /** Adds a call such as "1c", "n1", "p" or "double"; "ap" passes for everybody left to call. */
  add(token: string): Bid | undefined {
    if (token.trim().toLowerCase() === 'ap') return this.passOut()
    const call = readCall(token, this.isbridge)
    if (!call) return undefined
    const bid: Bid = { ...call, plno: this.getNext }
    this.bids.push(bid)
    return bid
  }

  private passOut(): Bid | undefined {
    for (let passes = this.isbridge ? 4 : 3; passes > 0 && !this.isdone; passes--) this.add('p')
    return this.bids.at(-1)
  }

  undo(): void {
    if (this.canUndo) this.bids.pop()
  }

  get canUndo(): boolean {
    return this.length > this.frozen
  }

  /** The calls made so far can no longer be taken back. */
  fixit(): void {
    this.frozen = this.length
  }

  getlastOf(seat: number): Bid | undefined {
    return this.bids.findLast(({ plno }) => plno === seat)
  }

  /** Reads an auction in any of its text forms. Gives false when the text changes nothing. */
  parse(text = ''): boolean {
    if (text === this.bbo_str || (!text && this.dealer === undefined)) return false
    this.clear()
    if (!text) return true
    const { dealer, calls } = readAuction(text)
    if (dealer !== undefined) this.dealer = makeplno(dealer)
    for (const { token, ...note } of calls) {
      if (this.isdone) break
      const bid = this.add(token)
      if (bid) Object.assign(bid, note)
    }
    if (this.solo?.ispuzzle) this.fixit()
    return true
  }

  get analyze(): AuctionAnalysis {
    const result: AuctionAnalysis = { doubled: '' }
    const named = new Map<string, number>()
    let passes = 0
    for (const { bid, plno } of this.bids) {
      passes = bid === 'pass' ? passes + 1 : 0
      if (bid === 'double') result.doubled = 'x'
      else if (bid === 'redouble') result.doubled = 'xx'
      else if (STRAIN_CALL.test(bid)) {
        result.trump = bid.charAt(0)
        result.level = Number(bid.slice(1))
        result.doubled = ''
        if (plno !== undefined) result.declarer = this.declarerOf(plno, result.trump, named)
      }
    }
    if (result.declarer === undefined) return result
    if (this.isbridge) result.leader = (result.declarer + 1) % 4
    result.contract = `${result.declarer}${result.trump}${result.level}${result.doubled}`
    if (passes === 3) result.finalContract = result.contract
    return result
  }

  /** At bridge the first of a side to name the strain plays it. */
  private declarerOf(caller: number, strain: string, named: Map<string, number>): number {
    if (!this.isbridge) return caller
    const key = `${strain}${caller % 2}`
    const declarer = named.get(key) ?? caller
    named.set(key, declarer)
    return declarer
  }

  get trump(): string | undefined {
    return this.analyze.trump
  }

  get isdone(): boolean {
    return this.isbridge && this.length >= 4 && this.bids.slice(-3).every(({ bid }) => bid === 'pass')
  }

  /** The seat to call next; once the auction is done, the one that leads to the first trick. */
  get getNext(): number | undefined {
    const last = this.bids.at(-1)
    if (!last) return this.dealer
    if (this.isdone) return this.analyze.leader
    if (last.plno === undefined) return undefined
    if (this.isbridge || !this.solo) return (last.plno + 1) % this.seats
    return this.solo.nextMover(last.plno)
  }

  /** Short tokens, four on a line. */
  get pretty(): string {
    const rows: string[] = []
    for (let row = 0; row < this.length; row += 4) {
      rows.push(
        this.bids
          .slice(row, row + 4)
          .map(bid => bid.bbo)
          .join(' '),
      )
    }
    return rows.join('\n')
  }

  /** Short tokens one after another: "1cp1hp". A redouble is "r" here, since "xx" would read as two doubles. */
  get bbo_str(): string {
    return this.bids.map(bid => (bid.bbo === 'xx' ? 'r' : bid.bbo)).join('')
  }

  /** The same with what was explained: "1c(4+ clubs)p1h()p". */
  get noted_str(): string {
    const noteOf = ({ explain, alert }: Bid) =>
      explain || alert ? `(${(explain ?? '').replace(/[\\)]/g, String.raw`\$&`)})` : ''
    return this.bids.map(bid => (bid.bbo === 'xx' ? 'r' : bid.bbo) + noteOf(bid)).join('')
  }

  /** Whether the calls are those that led to the contract: another may have been chosen since. */
  ledTo(contract: { readonly isvalid: boolean; readonly str: string }): boolean {
    return !this.isEmpty && (!contract.isvalid || this.analyze.finalContract === contract.str)
  }

  /** The dealer's seat and the calls, ending with the seat to call: "0c1,pass,2". */
  get web_str(): string {
    if (this.dealer === undefined) return ''
    const calls = this.dealer + this.bids.map(({ bid }) => bid).join(',')
    return this.isdone ? calls : `${calls},${this.getNext}`
  }

  /** What the bidding box offers to the seat to call, as the value of its record. */
  makeBidBox(): string | undefined {
    if (!this.isbridge) return undefined
    const back = this.bids.map(({ bid }) => bid).reverse()
    const distance = back.findIndex(bid => bid !== 'pass') + 1
    const last = back[distance - 1]
    const byOpponents = distance % 2 === 1
    const more = !byOpponents || last === 'redouble' ? '' : last === 'double' ? ',redouble' : ',double'
    const first = nextStrainCall(back.find(bid => STRAIN_CALL.test(bid)))
    const next = this.solo?.next ?? this.getNext
    return `{ type: 'bridge', playfor: ${next}, skipexplain: true, first: '${first}', spec: 'pass${more}' }`
  }

  /** Keeps the explanation of a call and tells the table. */
  addExplain(record: { bidno: number; explain: string }): void {
    const bid = this.bids[record.bidno]
    if (!bid) {
      log('Not found bid')
      return
    }
    bid.explain = record.explain
    this.solo?.send(`.onebidexplain ${JSON.stringify(record)}`)
  }
}

/** The lowest call above this one: c2 above n1. Above n7 it is c8, a level that no bidding box offers. */
function nextStrainCall(call: string | undefined): string {
  if (!call) return 'c1'
  const strain = STRAINS.indexOf(call.charAt(0)) + 1
  const level = Number(call.charAt(1))
  return strain < STRAINS.length ? `${STRAINS.charAt(strain)}${level}` : `c${level + 1}`
}
