import { gameOfCode } from '../games/all'
import type { HostedGame, Records } from '../games/referee'
import { GAMES, type GameCode } from './games'
import { type Person, seatString } from './people'
import type { Room } from './rooms'

/** Who sits on a seat: a person, or somebody without an account, as the seat string writes them. */
export interface Sitter {
  text: string
  person?: Person
  /** Plays in a browser; for all others the service moves. */
  isVisitor?: boolean
  /** Nobody sits here yet: the seat waits for this person. */
  keptFor?: string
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
  /** A host runs the table, and the evening leaves it alone. */
  isHosted = false
  /** Further fields of its `game` record: founder, tour. */
  extra: Records = {}
  /** It stands in this club's list instead of its room's. */
  club: number | undefined

  constructor(
    readonly id: number,
    readonly room: Room,
    readonly code: GameCode,
    readonly title: string,
    readonly look: Look,
    /** A table that stays for the whole evening. */
    readonly isLasting = false,
    /** What a host plays here; without one the table only shows who sits there. */
    readonly game: HostedGame | undefined = gameOfCode(code, id),
  ) {
    this.seats = Array.from({ length: game?.seats ?? GAMES[code].seats }, () => undefined)
  }

  get item(): string {
    return `game_${this.id}`
  }

  /** Its place in the hall: the newest tables come first. */
  get order(): number {
    return 1_000_000 - this.id
  }

  /** `4RB1k#12`: seats, game, colour group, flags, order. */
  get brief(): string {
    return `${this.seats.length}${this.code}${this.look.color}${this.look.flags}#${this.order}`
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

  get isFull(): boolean {
    return this.seats.every(sitter => sitter && !sitter.keptFor)
  }

  /** One can really play here. */
  get isPlayable(): boolean {
    return !!this.game && !this.game.isShow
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
    const { group, type, id } = GAMES[this.code]
    return {
      id,
      type,
      group,
      chainid: `${group}-${type}`,
      title: this.title,
      sides: this.seats.length,
      room: `room_${this.room.id}`,
      hall: this.room.hall,
      back: this.room.location,
      ...(this.club && { room: `team_${this.club}`, back: `C${this.club}` }),
      location: `g/${this.id}`,
      robots: '301,302,303',
      ...(this.isWithRobots && { withrobots: true }),
      ...this.game?.record,
      ...this.extra,
    }
  }
}
