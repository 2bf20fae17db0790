/*
 * Works out everything that follows from a dealer and a list of calls: whose turn it is, what may
 * be called, when the auction ends, which contract it leaves, and the records that show it.
 * Nothing but that list is stored, so the turn and the contract cannot disagree with it.
 */
import { bbo } from '../../../src/cards/deal/calls'
import { SEATS } from '../../../src/cards/deal/cards'
import type { Records } from '../referee'

export interface Call {
  seat: number
  /** "pass", "double", "redouble", or strain and level: "s1". */
  code: string
  /** With "!" in front when the call is alerted. */
  explanation?: string | undefined
  /** What a robot answers when it is asked. */
  meaning?: string | undefined
}

export interface Auction {
  dealer: number
  calls: readonly Call[]
}

export interface Contract {
  declarer: number
  strain: string
  level: number
  /** "", "*" or "**". */
  doubling: string
}

/** All bids from the lowest to the highest. */
export const BIDS = [...'1234567'].flatMap(level => [...'cdhsn'].map(strain => strain + level))

export const isBid = ({ code }: Call) => BIDS.includes(code)
export const areAllies = (one: number, other: number) => one % 2 === other % 2
export const partnerOf = (seat: number) => (seat + 2) % 4
export const callerOf = ({ dealer, calls }: Auction) => (dealer + calls.length) % 4
/**
 * A bid and three passes make four calls and end it. Three passes at the very start do not, for
 * the fourth seat must still speak.
 */
export const isOver = ({ calls }: Auction) => calls.length > 3 && calls.slice(-3).every(({ code }) => code === 'pass')

export function legalCalls(auction: Auction): string[] {
  if (isOver(auction)) return []
  const last = auction.calls.findLast(({ code }) => code !== 'pass')
  const isTheirs = last && !areAllies(last.seat, callerOf(auction))
  const doubles = !isTheirs ? [] : isBid(last) ? ['double'] : last.code === 'double' ? ['redouble'] : []
  // With no bid yet `indexOf` gives -1, and the slice begins at 0 with all bids. After `h1`, at
  // index 2, it begins at `s1`.
  return ['pass', ...doubles, ...BIDS.slice(BIDS.indexOf(auction.calls.findLast(isBid)?.code ?? '') + 1)]
}

/** Nothing when all have passed. */
export function contractOf({ calls }: Auction): Contract | undefined {
  const bid = calls.findLast(isBid)
  if (!bid) return undefined
  const strain = bid.code.charAt(0)
  // The declarer is whoever of the winning side named the strain first, not the last bidder.
  const first = calls.find(call => isBid(call) && call.code.startsWith(strain) && areAllies(call.seat, bid.seat))!
  // A later bid cancels a double, because the last call other than a pass is then that bid.
  const last = calls.findLast(({ code }) => code !== 'pass')!.code
  const doubling = last === 'double' ? '*' : last === 'redouble' ? '**' : ''
  return { declarer: first.seat, strain, level: Number(bid.code.charAt(1)), doubling }
}

export const contractCode = ({ strain, level, doubling }: Contract) => strain + level + doubling

export function auctionRecords(auction: Auction): Records {
  const { dealer, calls } = auction
  const isRunning = !isOver(auction)
  const lastOf = (seat: number) => (seat === callerOf(auction) ? '' : calls.findLast(call => call.seat === seat)?.code)
  // Flattened pairs: the index of a call, then its words.
  const explained = calls.flatMap(({ explanation }, index) => (explanation ? [index, explanation] : []))
  return {
    auction: `${dealer}${calls.map(({ code }) => code).join()}${isRunning && calls.length > 0 ? ',' : ''}`,
    auction_b: SEATS.charAt(dealer).toLowerCase() + calls.map(({ code }) => bbo(code)).join(''),
    bids: isRunning ? [0, 1, 2, 3].map(lastOf).join() : ',,,',
    bidexplain: explained.length > 0 ? explained : '',
  }
}

export function bidbox(auction: Auction): object {
  const calls = legalCalls(auction)
  const spec = calls.filter(code => !BIDS.includes(code)).join()
  // Bids come in rising order, so the first one stands for all that are legal.
  const first = calls.find(code => BIDS.includes(code))
  // After seven no trumps nothing can be bid: an `only` without bids says so, and an empty one says nothing.
  return { type: 'bridge', plno: callerOf(auction), spec, first: first ?? 'n7', only: first ? [] : 'pass' }
}
