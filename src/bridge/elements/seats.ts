import { type Markup, markup } from '../../base/markup'
import { SEATS, seatLetter } from '../../cards/deal/cards'
import { sideMode } from '../../runtime/settings'

/** A seat as a number, a digit or a word that begins with its letter. */
export type SeatName = string | number | null | undefined

export const SOUTH = 2

/** The seat 0 to 3; -1 when the value names none. */
export function seatIndex(value: SeatName): number {
  if (typeof value === 'number') return value
  if (!value) return -1
  return /^[0-3]$/.test(value) ? Number(value) : SEATS.indexOf(value.charAt(0).toUpperCase())
}

/** The seat at the bottom of a picture: the viewer's, South when there is none. */
export function bottomSeat(pov: SeatName): number {
  const seat = seatIndex(pov)
  return seat < 0 ? SOUTH : seat
}

/** The left-hand opponent, the partner, the right-hand opponent and the viewer. */
export const seatsFromLeft = (viewer: number): number[] => [1, 2, 3, 0].map(step => (viewer + step) % 4)

/** A seat's letter, or an arrow to where the viewer sees it, as the user prefers. */
export const seatSign = (seat: number, viewer: number): string =>
  sideMode() === 'letters' ? seatLetter(seat) : '↓←↑→'.charAt((seat - viewer) & 3)

export const sideLabel = (seat: number, viewer: number): Markup =>
  seat < 0 ? markup`` : markup`<span class="sidelabel" title="${seatLetter(seat)}">${seatSign(seat, viewer)}</span>`

export type Vulnerability = '' | 'ns' | 'ew' | 'all'
export const VULNERABILITIES: readonly Vulnerability[] = ['', 'ns', 'ew', 'all']

const VULNERABLE = new Map<string, Vulnerability>([
  ['NS', 'ns'],
  ['EW', 'ew'],
  ['ALL', 'all'],
  ['BOTH', 'all'],
])

/** Reads the dealer and the vulnerability of "N/None" or "E/Both". */
export function parseInitial(text?: string | null): { dealer?: number; vul?: Vulnerability } {
  if (!text) return {}
  const [first = '', second = ''] = text.toUpperCase().split('/')
  const letter = first.trim().charAt(0)
  const dealer = letter ? SEATS.indexOf(letter) : -1
  return { ...(dealer >= 0 && { dealer }), vul: VULNERABLE.get(second.trim()) ?? '' }
}
