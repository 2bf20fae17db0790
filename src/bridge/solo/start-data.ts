import { env } from '../../base/env'
import { boardVulnerability, readHand, readSeat, SEATS, VULNERABLE_SEATS } from '../../cards/deal/cards'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'

/** A board as it came from a link, a file or the service: nothing in it is trusted. */
export type Fields = Readonly<Record<string, unknown>>

/** What a table was started with: a board or a set of `boards` as the payload, and options beside it. */
export type StartData = Fields & { readonly payload: Fields }

const ALIASES = { l: 'lead', g: 'game', b: 'board', c: 'contract', d: 'dealer', a: 'auction', p: 'protocol' }

/** The first of the named fields that holds a text. */
export const fieldText = (fields: Fields, ...names: string[]): string =>
  names.map(name => textOf(fields[name])).find(Boolean) ?? ''

/** A copy with the long name beside each short one. */
export function withAliases(fields: Fields): Fields {
  const long = Object.entries(ALIASES).filter(([short]) => fields[short] !== undefined)
  return { ...fields, ...Object.fromEntries(long.map(([short, name]) => [name, fields[short]])) }
}

/** The board of a hand-viewer query: "n=sakq…&d=s&v=b&a=1np3nppp". */
export function fromURLformat(text: string): Fields {
  const query = Object.fromEntries(new URLSearchParams(text.replaceAll('&amp;', '&').replace(/^[^?=]*\?/, '')))
  const read = (...names: string[]) => fieldText(query, ...names)
  const board = {
    game: 'bridge',
    boardno: read('b', 'board'),
    vulnerable: read('v', 'vul'),
    dealer: read('d', 'dealer'),
    auction: read('a', 'auction'),
    hands: ['north', 'east', 'south', 'west'].map(seat => read(seat, seat.charAt(0))).join(','),
    ...Object.fromEntries(['nn', 'en', 'sn', 'wn'].map(name => [name, read(name)])),
  }
  return Object.fromEntries(Object.entries(board).filter(([, value]) => value))
}

export function readStartData(given: unknown): StartData {
  let data = typeof given === 'string' ? fromURLformat(given) : recordOf(given)
  if (typeof data.handviewer === 'string') data = { ...data, ...fromURLformat(data.handviewer) }
  return data.payload ? { ...data, payload: withAliases(recordOf(data.payload)) } : { payload: withAliases(data) }
}

export function gameOf(data: Fields, present: 'bridge' | 'pref' = 'bridge'): 'bridge' | 'pref' {
  const given = fieldText(data, 'g', 'game') || present
  return given === 'pref' && !env.OZVENA ? 'pref' : 'bridge'
}

/** An option stands beside the payload; a link has only one level, so there it stands in it. */
export const optionOf = (start: StartData, name: string): unknown => start[name] ?? start.payload[name]

/** An event hands over its whole list with the one board that is to be shown. */
export function boardsOf({ payload }: StartData): readonly Fields[] {
  const boards = payload.myEvent ? [] : listOf(payload.boards)
  return boards.length > 0 ? boards.map(board => withAliases(recordOf(board))) : [payload]
}

/** The seat of a letter or a digit; undefined for anything else. */
export const seatOf = (value: unknown): number | undefined => readSeat(textOf(value))

export const boardNumberOf = (board: Fields): string => fieldText(board, 'boardno', 'no', 'board')

export function dealerOf(board: Fields): number {
  if (board.dealer !== undefined) return seatOf(board.dealer) ?? 0
  return Math.max(0, Math.trunc(numberOf(boardNumberOf(board)) ?? 1) - 1) % 4
}

const VULNERABLE_WORDS = [/^(?:none|love|o|-)$/i, /^ns?$/i, /^ew?$/i, /^(?:all|both|b)$/i]

/** The vulnerable seats as digits; undefined when the board does not tell. */
export function vulnerabilityOf(board: Fields, isbridge: boolean): string | undefined {
  const given = fieldText(board, 'v', 'vulnerable')
  if (given) return VULNERABLE_SEATS[VULNERABLE_WORDS.findIndex(word => word.test(given))] ?? given
  const number = numberOf(boardNumberOf(board)) ?? 0
  return isbridge && number >= 1 ? VULNERABLE_SEATS[boardVulnerability(number)] : undefined
}

const letterOf = (seat: number): string => SEATS.charAt(seat).toLowerCase()

function playerOf({ players }: Fields, seat: number): unknown {
  const byLetter = recordOf(players)
  return listOf(players)[seat] ?? byLetter[seat] ?? byLetter[letterOf(seat)] ?? byLetter[SEATS.charAt(seat)]
}

/** The hands by seat, up to the last seat that has one. */
export function handsOf(board: Fields): string[] {
  if (typeof board.hands === 'string') return board.hands.split(',').slice(0, 4)
  if (typeof board.PBN === 'string') return board.PBN.trim().split(/\s+/).slice(0, 4)
  const hands = [0, 1, 2, 3].map(
    seat =>
      textOf(listOf(board.hands)[seat] ?? board[`h${seat}`] ?? board[letterOf(seat)]) ??
      fieldText(recordOf(playerOf(board, seat)), 'cards'),
  )
  return hands.slice(0, hands.findLastIndex(Boolean) + 1)
}

/** Neither cards nor calls: a table that was only opened. */
export const isBlank = (start: StartData): boolean =>
  boardsOf(start).every(board => handsOf(board).length === 0 && !fieldText(board, 'auction'))

/** The board was to bring hands, and there is no card in them. */
export function isUnreadable(board: Fields): boolean {
  const hands = handsOf(board)
  return hands.length > 0 && hands.every(hand => readHand(hand).cards.length === 0)
}

/** The id before a name, "17:Ann" or ":Ann"; "Team A: Ann" has none. */
const USER_ID = /^(?:[\w-]*\d[\w-]*)?:/

/** "<user id>:<name>", ":<name>" or "". Commas part the seats in the table's record, so a name has none. */
export function seatStringOf(board: Fields, seat: number): string {
  const player = playerOf(board, seat)
  const record = recordOf(player)
  const given = fieldText(board, `n${seat}`, `${letterOf(seat)}n`) || textOf(player) || fieldText(record, 'name')
  const id = fieldText(record, 'id')
  const isPerson = USER_ID.test(given)
  const text = given && (id ? `${id}:${given}` : isPerson ? given : `:${given.replace(/\s*:\s*/g, ' ')}`)
  return text.replace(/\s*,\s*/g, ' ')
}
