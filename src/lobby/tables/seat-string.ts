import { isUUID } from '../../base/identity'

/** One seat of a table as its `players` record writes it. */
export type SeatEntry =
  /** "*" */
  | { kind: 'free' }
  /** "-": there is no seat with this number. */
  | { kind: 'none' }
  /** "?": somebody who is not shown. */
  | { kind: 'hidden' }
  | ({ kind: 'anonymous' } & AnonymousPlayer)
  /** ":anna b": somebody without an account. */
  | { kind: 'guest'; name: string }
  /** "17:Anna:<picture>::lt", which `User.set` reads; "[17]" when reserved for them, "[17]?" when they are invited. */
  | { kind: 'person'; person: string; reserved: boolean; invited: boolean }

export interface AnonymousPlayer {
  /** The seat's number, as text. */
  place: string
  robot: boolean
  country: string
  /** 0: unknown. */
  rating: number
}

export function readSeat(text: string): SeatEntry {
  if (text === '*') return { kind: 'free' }
  if (text === '-' || !text) return { kind: 'none' }
  if (text === '?') return { kind: 'hidden' }
  if (text.startsWith('?')) return { kind: 'anonymous', ...parseAnon(text) }
  if (text.startsWith(':')) return { kind: 'guest', name: guestName(text.slice(1)) }
  // People may have brackets in their names: only those around the whole person count.
  const [, held, mark] = /^\[(.*)\](\??)/s.exec(text) ?? []
  const person = held ?? text
  return {
    kind: 'person',
    person: isUUID(person) ? person.toLowerCase() : person,
    reserved: held !== undefined,
    invited: mark === '?',
  }
}

/** Reads "?2:<a>:<b>:r:lt:1500": seat, two fields without use, robot mark, country, rating. */
export function parseAnon(text: string): AnonymousPlayer {
  const [, place = '', robot, country = '', rating] = /^\?(\d*):[^:]*:[^:]*:([^:]*):([^:]*):(-?\d*)$/.exec(text) ?? []
  return { place, robot: robot === 'r', country, rating: Number(rating) || 0 }
}

function guestName(text: string): string {
  const [first = ''] = text.trim().split(/\s+/)
  const [initial = ''] = first
  return initial.toUpperCase() + first.slice(initial.length).toLowerCase()
}
