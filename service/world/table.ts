import { GAMES, type GameCode } from './games'
import { type Person, seatString } from './people'
import type { Room } from './rooms'

/** Who sits on a seat: a person, or somebody without an account, as the seat string writes them. */
export interface Sitter {
  text: string
  person?: Person
}

export const seated = (person: Person): Sitter => ({ text: seatString(person), person })

/** Somebody without a name here: `?2::::lt:1500`, with place, country and rating. */
export const anonymous = (place: number, country: string, rating: number): Sitter => ({
  text: `?${place}::::${country}:${rating}`,
})

interface Look {
  /** Colour group, 0 to 4. */
  color: number
  /** One letter each: "k" anybody may watch, "P" premium, ">" on television, "v" with video, "?" asks first. */
  flags: string
  bet?: number
  /** Who teaches here: the person's id. */
  teacher?: string
}

/** A game table: what its topics tell of it. Changes are made here and published by the world. */
export class Table {
  readonly seats: (Sitter | undefined)[]
  isPlaying = false
  /** Games won by each side. */
  readonly won = { a: 0, b: 0 }
  watchers = 0
  /** When the next thing happens here. */
  next = 0

  constructor(
    readonly id: number,
    readonly room: Room,
    readonly code: GameCode,
    readonly title: string,
    readonly look: Look,
    /** A table that stays for the whole evening. */
    readonly isLasting = false,
  ) {
    this.seats = Array.from({ length: GAMES[code].seats }, () => undefined)
  }

  get item(): string {
    return `game_${this.id}`
  }

  /** `4RB1k#12`: seats, game, colour group, flags, order. */
  get brief(): string {
    return `${this.seats.length}${this.code}${this.look.color}${this.look.flags}#${this.id}`
  }

  get players(): string {
    return this.seats.map(sitter => sitter?.text ?? '*').join(',')
  }

  get people(): Person[] {
    return this.seats.flatMap(sitter => sitter?.person ?? [])
  }

  get freeSeat(): number {
    return this.seats.indexOf(undefined)
  }

  seatOf(id: string): number {
    return this.seats.findIndex(sitter => sitter?.person?.id === id)
  }

  get isWithRobots(): boolean {
    const others = this.people.filter(person => !person.isRobot)
    return others.length === 1 && this.people.length === this.seats.length
  }

  /** What others see of those who sit here. */
  get where(): Record<string, unknown> {
    const { title, icon } = GAMES[this.code]
    return { text: title, icon, location: `g/${this.id}`, ...(this.isPlaying && { score: this.won }) }
  }

  /** The main record of the table's own topic. */
  get record(): Record<string, unknown> {
    const { group, type, id, seats } = GAMES[this.code]
    return {
      id,
      type,
      group,
      chainid: `${group}-${type}`,
      title: this.title,
      sides: seats,
      room: `room_${this.room.id}`,
      hall: this.room.hall,
      back: this.room.location,
      location: `g/${this.id}`,
      ...(this.isWithRobots && { withrobots: true }),
    }
  }
}
