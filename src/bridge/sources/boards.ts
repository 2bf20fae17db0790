import { boardVulnerability, SEATS, SUITS, VULNERABLE_NAMES } from '../../cards/deal/cards'
import { recordOf, textOf } from '../../gate/read'
import type { PbnBoardRecord } from '../pbn/boards'
import { parser } from '../pbn/parser'
import type { PlainHands } from '../pbn/plain'

const HAND = /^[2-9tjqka.-]*$/i

const withTens = (hand: unknown): string => (textOf(hand) ?? '').replaceAll('10', 'T')

/**
 * The data of "addboard": "diagram='<n> <e> <s> <w>' v=ns d=E". Boards come from files and from other people's
 * libraries: one that holds anything but cards, or no hand at all, gives nothing.
 */
export function mktoserver(board: object): string | undefined {
  const { n, e, s, w, vulnerable, dealer: givenDealer } = recordOf(board)
  const hands = [n, e, s, w].map(withTens)
  const vul = textOf(vulnerable)?.toLowerCase() ?? ''
  const dealer = textOf(givenDealer) ?? ''
  const isSound = hands.every(hand => HAND.test(hand)) && /^(?:[a-z]*|-)$/.test(vul) && /^[nesw0-3]?$/i.test(dealer)
  if (!isSound || !hands.some(Boolean)) return undefined
  const diagram = hands.map(hand => hand || '-').join(' ')
  return `diagram='${diagram}'${vul && vul !== 'none' ? ` v=${vul}` : ''}${dealer && ` d=${dealer}`}`
}

/** "None", "NS", "EW" or "All"; what can't be read follows from the board's number. */
export function normVul(value: unknown, boardno: number): string {
  const text = (textOf(value) ?? '')
    .toLowerCase()
    .replace(/^(?:love|-)$/, 'none')
    .replace(/^both$/, 'all')
  return (
    VULNERABLE_NAMES.find(name => name.toLowerCase() === text) ??
    VULNERABLE_NAMES[boardVulnerability(boardno)] ??
    'None'
  )
}

/** The hands of "E:<hand> <hand> <hand> <hand>" by their seats; without a seat they begin with North. */
export function handsOfDeal(deal: string): PlainHands {
  const [, first = 'N', hands = ''] = /^\s*(?:([nesw]):)?(.*)$/is.exec(deal) ?? []
  const from = SEATS.indexOf(first.toUpperCase())
  return Object.fromEntries(
    (hands.match(/\S+/g) ?? []).slice(0, 4).map((hand, step) => ['nesw'[(from + step) % 4], hand]),
  )
}

/** The boards of a file as the library keeps them. */
export function libraryRows(boards: readonly PbnBoardRecord[]): object[] {
  return boards.map((board, index) => {
    const dealno = board.boardno || index + 1
    const dealer = (board.dealer || SEATS.charAt((dealno - 1) % 4)).toUpperCase()
    return { dealno, deal: board.deal, dealer, vul: normVul(board.vulnerable, dealno), pbn: board.pbn ?? '' }
  })
}

export const setTitleOf = (filename: string | undefined): string | undefined => filename?.replace(/\.(?:pbn|lin)$/i, '')

/** The deals in a text; nothing unless it holds a board, or hands made of ranks. */
export function readDeals(text: string): { boards: PbnBoardRecord[] } | PlainHands | undefined {
  const read = parser(text)
  if (!read) return undefined
  if ('boards' in read) return read.boards.length > 0 ? read : undefined
  const hands = Object.values(read).map(withTens)
  const areHands = hands.every(hand => HAND.test(hand) && hand.split('.').length === SUITS.length)
  return areHands && /\w/.test(hands.join('')) ? read : undefined
}
