import { User } from '../../core/users/user'
import { session } from '../../gate/session'
import { rankColors, seatColor } from '../../runtime/badges/colors'
import { readSeat, type SeatEntry } from './seat-string'

/** What a host may want of a tile before its records arrive; tiles of a live list have none of it. */
export interface SeatingHost {
  /** Free seats get a button; it calls this with the tile and the button's seat. */
  onsit?: ((choice: { target: unknown; place: string }) => void) | undefined
  /** "sides": free seats show the letter of their side. */
  emptynames?: 'sides' | undefined
  /** Nobody is named but the user. */
  isDiscreet?: boolean | undefined
  /** The seats are not turned towards the user. */
  nordup?: boolean | undefined
  /** The game that the seats belong to: who plays in it may not take another. */
  game?: string | undefined
}

/** What one of the four drawn seats shows. */
export type SeatView =
  | { kind: 'nothing' }
  /** For tables with more seats than are drawn. */
  | { kind: 'count'; text: string; taken: readonly boolean[] }
  | { kind: 'person'; user: User; isMe: boolean }
  | { kind: 'robot'; id: string }
  /** Somebody without a face and a name. */
  | { kind: 'silhouette'; player: string; color: string }
  | { kind: 'guest'; name: string }
  | { kind: 'free'; side: string; place: number; canSit: boolean }

export interface Seating {
  places: number
  /** Seats with somebody on them, or kept for somebody. */
  filled: number
  /** The user's own seat. */
  myplace: number | undefined
  /** The same while it is only kept for the user. */
  cansit: number | undefined
  users: readonly (User | undefined)[]
  reserv: readonly boolean[]
  /** In drawing order. */
  shown: readonly SeatView[]
}

const DRAWN = 4
const SIDES = ['N', 'NS', 'SWE', 'NESW']
const NOTHING: SeatView = { kind: 'nothing' }

/** Reads a `players` record, "17:Anna,*,[5],?3::::lt:1500", into what a tile of the table shows. */
export function readSeating(players: string, host: SeatingHost = {}): Seating {
  const seats = players ? players.split(',').map(readSeat) : []
  return seats.length > DRAWN ? countSeating(seats) : drawSeating(seats, host)
}

function countSeating(seats: readonly SeatEntry[]): Seating {
  const places = seats.length
  const filled = seats.filter(({ kind }) => kind === 'person' || kind === 'anonymous' || kind === 'guest').length
  const taken = seats.filter(({ kind }) => kind !== 'none').map(({ kind }) => kind !== 'free')
  const isAllHidden = seats.every(({ kind }) => kind === 'hidden')
  const count: SeatView = { kind: 'count', text: isAllHidden ? String(filled) : `${filled}/${places}`, taken }
  const shown = [count, NOTHING, NOTHING, NOTHING]
  return { places, filled, myplace: undefined, cansit: undefined, users: [], reserv: [], shown }
}

function drawSeating(seats: readonly SeatEntry[], host: SeatingHost): Seating {
  const places = seats.length
  const users = seats.map(seat => (seat.kind === 'person' && User.set(seat.person, { nopicture: true })) || undefined)
  const reserv = seats.map(seat => seat.kind === 'hidden' || (seat.kind === 'person' && seat.reserved))
  const mine = users.findIndex(user => user?.isMe)
  const myplace = mine < 0 ? undefined : mine
  const cansit = myplace !== undefined && reserv[myplace] ? myplace : undefined
  const colors = rankColors(seats.map(seat => (seat.kind === 'anonymous' && !seat.robot ? seat.rating : 0)))
  const filled = seats.filter(({ kind }, place) => users[place] || kind === 'anonymous' || kind === 'guest').length

  const isPlaying = host.game !== undefined && session.isPlaying(host.game)
  const view = (place: number): SeatView => {
    const seat = seats[place]
    const user = users[place]
    if (!seat || seat.kind === 'none') return NOTHING
    if (seat.kind === 'anonymous') return { kind: 'silhouette', player: 'anon', color: colors[place]! }
    if (seat.kind === 'guest') {
      if (host.isDiscreet) return { kind: 'silhouette', player: 'anon', color: seatColor(seat.name) }
      return { kind: 'guest', name: seat.name }
    }
    if (user?.isrobot) return { kind: 'robot', id: user.id }
    if (user && place !== cansit) {
      if (host.isDiscreet && !user.isMe) return { kind: 'silhouette', player: user.id, color: seatColor(user.id) }
      return { kind: 'person', user, isMe: user.isMe }
    }
    const isOpen = place === cansit || (seat.kind === 'free' && cansit === undefined && !isPlaying)
    const side = host.emptynames === 'sides' ? (SIDES[places - 1]?.[place] ?? '') : ''
    return { kind: 'free', side, place, canSit: !!host.onsit && isOpen }
  }
  // The user sits below; nobody else turns the table.
  const first = myplace !== undefined && !host.nordup ? myplace : places === DRAWN ? 2 : 0
  const shown = Array.from({ length: DRAWN }, (_, at) => (at < places ? view((first + at) % places) : NOTHING))
  return { places, filled, myplace, cansit, users, reserv, shown }
}
