import { boardVulnerability, RANKS, readHand, SEATS, SUITS } from '../cards/deal/cards'

export interface FingerprintBoard {
  /** Up to four hands clockwise from North or from the named seat: "E:akq.j..2,...". */
  deal: string
  dealer?: string
  /** 0 nobody, 1 North-South, 2 East-West, 3 all; by the board's number when absent. */
  vuln?: number
  boardno?: number | string
}

/** The seat that holds each card, from the ace of spades to the two of clubs; nothing when a card has no one owner. */
export function fill52(deal: string): number[] | undefined {
  const [, first = 'N', text = ''] = /^(?:([NESW]):)?(.*)$/is.exec(deal) ?? []
  const owners: (number | undefined)[] = Array(52).fill(undefined)
  const counts = [0, 0, 0, 0]
  for (const [index, hand] of text.split(',').entries()) {
    const seat = (SEATS.indexOf(first.toUpperCase()) + index) % 4
    const { cards, unread } = readHand(hand)
    if (unread) return undefined
    for (const card of cards) {
      const place = SUITS.indexOf(card.charAt(0)) * 13 + RANKS.indexOf(card.charAt(1))
      if (owners[place] !== undefined) return undefined
      owners[place] = seat
    }
    counts[seat] = (counts[seat] ?? 0) + cards.length
  }
  const missing = owners.filter(owner => owner === undefined).length
  const short = counts.indexOf(13 - missing)
  if (missing > 0 && short < 0) return undefined
  return owners.map(owner => owner ?? short)
}

/** The board in 14 bytes: dealer and vulnerability, then the owners of four cards in each byte. */
export function packBoard(board: FingerprintBoard): Uint8Array | undefined {
  const owners = fill52(board.deal)
  if (!owners) return undefined
  const bytes = new Uint8Array(14)
  const vulnerability = board.vuln ?? boardVulnerability(Number(board.boardno))
  bytes[0] = ((vulnerability & 3) << 2) | Math.max(0, SEATS.indexOf(board.dealer || 'N'))
  owners.forEach((owner, card) => {
    const byte = 1 + (card >> 2)
    bytes[byte] = (bytes[byte] ?? 0) | (owner << (2 * (card % 4)))
  })
  return bytes
}

/** The board as 28 hexadecimal digits: the same board always gives the same text. */
export function getFingerprintHex(board: FingerprintBoard): string | undefined {
  const bytes = packBoard(board)
  return bytes && [...bytes].map(byte => byte.toString(16).padStart(2, '0')).join('')
}
