import type { Auction } from '../../cards/deal/auction'
import { SEATS, seatLetter } from '../../cards/deal/cards'
import type { Contract } from '../../cards/deal/contract'
import type { Trick } from '../../cards/deal/trick'

/** A table's deal as its export needs it. */
export interface PbnExport {
  event?: string | undefined
  /** By seat: "<id>:<name>", ":<name>" or nothing. */
  players: readonly (string | undefined)[]
  scoring?: string | undefined
  ismatch?: boolean | undefined
  /** The four hands at the start of the deal. */
  startPBN: string
  /** Other layouts of the same deal. */
  variants?: readonly string[]
  /** Who leads, where neither the play nor the contract tells it: in an ending. */
  leader?: number | undefined
  /** The vulnerable seats as digits. */
  vulnerable: string
  auction: Auction
  contract: Contract
  trick: Trick
}

const VULNERABLE = new Map([
  ['02', 'NS'],
  ['13', 'EW'],
  ['0123', 'All'],
])

/** The deal with its auction and play as PBN. A line break stands before every line. */
export function writePBN(deal: PbnExport): string {
  const { auction, contract, trick } = deal
  const scoring = deal.scoring || (deal.ismatch ? 'IMP' : '')
  const tricks = [...trick.alltricks, trick.current].filter(({ cards }) => cards.length > 0)
  const firstSeat = tricks[0]?.cards[0]?.plno ?? deal.leader
  const lines = [
    deal.event && tag('Event', deal.event),
    ...['North', 'East', 'South', 'West'].map((seat, index) => deal.players[index] && tag(seat, deal.players[index])),
    scoring && tag('SCORING', scoring),
    tag('DEAL', `N:${deal.startPBN}`),
    ...(deal.variants ?? []).map(layout => tag('VARIANT', layout)),
    tag('VULNERABLE', VULNERABLE.get(deal.vulnerable) ?? 'None'),
    tag('DEALER', seatLetter(auction.dealer ?? 0)),
    contract.isvalid && tag('DECLARER', seatLetter(contract.declarer)),
    contract.isvalid && tag('CONTRACT', contract.PBNstyle),
    auction.ledTo(contract) && `${tag('AUCTION', seatLetter(auction.dealer ?? 0))}\n${auction.pretty}`,
    (tricks.length > 0 || firstSeat !== undefined) && tag('PLAY', SEATS.charAt(firstSeat ?? 0)),
    ...tricks.map(({ cards }) => cards.map(({ card }) => card.toUpperCase()).join(' ')),
  ]
  return lines.map(line => (line ? `\n${line}` : '')).join('')
}

/** A quote or a line break in a value would end the tag. */
function tag(name: string, value: string): string {
  return `[${name} "${value.replace(/\s+/g, ' ').replaceAll('"', "'")}"]`
}
