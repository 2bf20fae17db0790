import type { Clock, Random } from '../../src/base/clock'
import type { End } from '../../src/base/scope'
import { CARD_SHOWS } from '../games/exhibitions/cards'
import type { HostedGame } from '../games/referee'
import { GAMES } from './games'
import type { Person } from './people'
import { between, pick } from './random'
import { ROOMS, type Room } from './rooms'
import { anonymous, type Sitter, seated, Table } from './table'
import { tableTitle } from './titles'
import type { World } from './world'

/** How often the evening looks which tables have something due. */
const STEP = 1000
const COUNT_EVERY = 5000
const TEACHERS = ['6', '20', '40']
const FIRST_SAMPLE = 8091

/** The life of the house: tables open, people and robots sit down, play, stand up and leave. */
export class Evening {
  private readonly clock: Clock
  private readonly random: Random
  /** A table for each of the rarer card games, at which robots keep the first seat free. */
  private readonly samples: readonly Table[]

  constructor(private readonly world: World) {
    this.clock = world.clock
    this.random = world.random
    // Each room gets a table before one gets its next: so the people are enough for all rooms.
    for (let count = 0; count < Math.max(...ROOMS.map(({ tables }) => tables)); count++) {
      for (const room of ROOMS.filter(({ tables }) => tables > count)) {
        // The second table of each larger room stays, so that a visitor can rely on finding it, and so does a lesson
        // among the tables of the bridge room.
        const isLesson = room.location === 'bridge' && count === 2
        const table = this.openTable(room, { isLasting: isLesson || (room.tables > 3 && count === 1), isLesson })
        const people = this.random() < 0.6 ? table.seats.length : between(this.random, 1, table.seats.length - 1)
        for (let seat = 0; seat < people; seat++) this.sitDown(table)
        if (table.freeSeat < 0) this.start(table)
      }
    }
    this.samples = CARD_SHOWS.map((game, at) => this.openSample(game, FIRST_SAMPLE + at))
    world.publishCounts()
  }

  begin(): End {
    const ends = [
      this.clock.every(STEP, () => {
        const now = this.clock.now()
        for (const table of [...this.world.tables.values()]) if (table.next <= now && !table.isHosted) this.turn(table)
      }),
      this.clock.every(COUNT_EVERY, () => this.world.publishCounts()),
    ]
    return () => ends.forEach(end => end())
  }

  /** The next thing that happens at a table. */
  private turn(table: Table): void {
    if (this.samples.includes(table)) return void this.freeFirstSeat(table)
    this.wait(table, 15, 60)
    if (table.isPlaying) this.finish(table)
    else if (table.freeSeat < 0) this.start(table)
    else if (this.random() < 0.2) this.standUp(table)
    else this.sitDown(table)
    // The last free seat stays long enough for a visitor to notice it and take it.
    if (table.seats.filter(sitter => !sitter).length === 1) this.wait(table, 20, 50)
  }

  private openSample(game: HostedGame, id: number): Table {
    const room = ROOMS.find(({ back, games }) => back && games.includes(game.code))!
    const title = String(game.standing?.title)
    const table = this.world.open(() => new Table(id, room, game.code, title, { color: 0, flags: '' }, true, game), id)
    const robots = [...this.world.people.values()].filter(({ isRobot }) => isRobot)
    for (let seat = 1; seat < table.seats.length; seat++)
      this.world.sit(table, seat, seated(robots[seat % robots.length]!))
    return table
  }

  private freeFirstSeat(table: Table): void {
    if (!table.isFull) return
    table.isPlaying = false
    this.world.stand(table, 0)
  }

  private start(table: Table): void {
    const { lasts } = GAMES[table.code]
    table.isPlaying = true
    table.watchers = this.random() < 0.4 ? between(this.random, 1, 9) : 0
    this.wait(table, lasts * 3, lasts * 15)
    this.world.publishTable(table)
  }

  /** The game is over: some stay for another, some leave, and now and then the table closes. */
  private finish(table: Table): void {
    table.isPlaying = false
    table.won[pick(this.random, ['a', 'b'] as const)]++
    table.watchers = 0
    if (!table.isLasting && this.random() < 0.35) {
      this.world.close(table)
      this.sitDown(this.openTable(table.room))
      return
    }
    this.world.publishTable(table)
    for (let leaving = between(this.random, 0, table.seats.length - 1); leaving > 0; leaving--) this.standUp(table)
  }

  private sitDown(table: Table): void {
    const place = table.freeSeat
    if (place < 0) return
    this.world.sit(table, place, this.newcomer(place))
    // A free seat is a promise that one can play there.
    if (!table.isPlayable) this.sitDown(table)
  }

  /** Somebody leaves, but not the last. */
  private standUp(table: Table): void {
    if (table.seats.filter(Boolean).length < 2) return
    const places = table.seats.flatMap((sitter, place) => (sitter ? [place] : []))
    this.world.stand(table, pick(this.random, places))
    if (!table.isPlayable) this.sitDown(table)
  }

  /** A person who plays nowhere yet, a robot, or a guest; a robot also when all people are at tables. */
  private newcomer(place: number): Sitter {
    const lot = this.random()
    const people = [...this.world.people.values()]
    if (lot < 0.04) return { text: pick(this.random, [':Max', ':Lena', ':Sasha']) }
    if (lot < 0.1) return anonymous(place, pick(this.random, ['lt', 'de', 'ua']), between(this.random, 900, 2100))
    const isWanted = ({ id, isRobot, account }: Person) => !isRobot && !account && !this.world.tableOf(id)
    const choice = lot < 0.3 ? [] : people.filter(isWanted)
    return seated(pick(this.random, choice.length > 0 ? choice : people.filter(({ isRobot }) => isRobot)))
  }

  private openTable(room: Room, { isLasting = false, isLesson = false } = {}): Table {
    const code = pick(this.random, room.games)
    const flags =
      code === 'RB' ? pick(this.random, ['k', 'k', 'kP', 'kv', 'k?', '>k']) : pick(this.random, ['', '', '', 'P'])
    const look = {
      color: between(this.random, 0, 4),
      flags,
      ...(room.hasBets && { bet: pick(this.random, [5, 10, 25, 100]) }),
      ...(room.isSchool && { teacher: pick(this.random, TEACHERS) }),
      ...(isLesson && { teacher: TEACHERS[0]! }),
    }
    const taken = this.world.tablesOf(room).map(table => table.title)
    const title = tableTitle(this.random, taken)
    const table = this.world.open(id => new Table(id, room, code, title, look, isLasting))
    this.wait(table, 5, 60)
    return table
  }

  private wait(table: Table, from: number, to: number): void {
    table.next = this.clock.now() + 1000 * between(this.random, from, to)
  }
}
