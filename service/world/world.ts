import type { Clock, Random } from '../../src/base/clock'
import { sum } from '../../src/base/numbers'
import type { Topics } from '../topics'
import { CLUBS, publishClub } from './clubs'
import { makePeople, type Person } from './people'
import { doorRecord, ROOMS, type Room, roomRecord } from './rooms'
import type { Sitter, Table } from './table'

const HOME = 9
/** Bob Miller stays in the house between his games, so that his friends always have somebody online. */
const REGULAR = '5'

/** Rooms, people and tables, and their records: whatever changes here is published at once. */
export class World {
  readonly people: Map<string, Person> = makePeople()
  readonly clubs = structuredClone([...CLUBS])
  readonly tables = new Map<number, Table>()
  /** Who plays where; nobody but robots sits at two tables. */
  private readonly places = new Map<string, Table>()
  private lastTable = 100

  constructor(
    readonly topics: Topics,
    readonly clock: Clock,
    readonly random: Random,
  ) {
    for (const room of ROOMS) this.publishRoom(room)
    for (const club of this.clubs) publishClub(topics, club)
  }

  tablesOf(room: Room): Table[] {
    return [...this.tables.values()].filter(table => table.room === room && !table.club)
  }

  tableOf(person: string): Table | undefined {
    return this.places.get(person)
  }

  /** Opens a table; `make` gets its number. */
  open(make: (id: number) => Table, id = ++this.lastTable): Table {
    const table = make(id)
    this.tables.set(table.id, table)
    const brief = `gbrief_${table.id}`
    this.topics.set(brief, 'title', table.title)
    this.topics.set(brief, 'brief', table.brief)
    this.topics.set(brief, 'gameitem', table.item)
    const { bet, teacher } = table.look
    if (bet) this.topics.set(brief, 'bet', bet)
    if (bet) this.topics.set(brief, 'fbet', `${bet} 💰`)
    if (teacher) this.topics.set(brief, 'teacher', teacher)
    if (teacher) this.topics.set(brief, 'set', '{Teacher}')
    this.publishTable(table)
    this.publishListOf(table)
    return table
  }

  close(table: Table): void {
    this.tables.delete(table.id)
    for (const person of table.people) this.moved(person)
    this.publishListOf(table)
    this.topics.end(`gbrief_${table.id}`)
    this.topics.end(table.item)
  }

  sit(table: Table, place: number, sitter: Sitter): void {
    table.seats[place] = sitter
    this.publishTable(table)
    if (sitter.person) this.moved(sitter.person, table)
  }

  /** With a successor, the seat is never seen empty. */
  stand(table: Table, place: number, successor?: Sitter): void {
    const person = table.seats[place]?.person
    table.seats[place] = successor
    this.publishTable(table)
    if (person) this.moved(person)
  }

  /** The records that change while people play. */
  publishTable(table: Table): void {
    const brief = `gbrief_${table.id}`
    this.topics.set(brief, 'players', table.players)
    this.topics.set(brief, '@watchers', table.watchers)
    this.topics.set(brief, 'playmode', table.isWithRobots ? 'robots' : '')
    this.topics.set(table.item, 'game', table.record)
    this.topics.set(table.item, 'players', table.players)
    for (const { id, isRobot } of table.people) if (!isRobot) this.topics.set(`user_${id}`, 'where', table.where)
  }

  /** The person plays at this table now, or nowhere: their friends see it, and whoever looks at them. */
  private moved(person: Person, table?: Table): void {
    if (person.isRobot) return
    if (table) this.places.set(person.id, table)
    else {
      this.places.delete(person.id)
      this.topics.set(`user_${person.id}`, 'where', undefined)
    }
    for (const friend of this.people.values()) {
      if (friend.account?.friends?.includes(person.id)) this.publishFriends(friend)
    }
  }

  publishFriends({ id, account }: Person): void {
    const online = account?.friends?.filter(friend => friend === REGULAR || this.places.has(friend)) ?? []
    this.topics.setMap(`user#${id}`, 'friendsonline', Object.fromEntries(online.map(friend => [friend, ''])))
  }

  private publishRoom(room: Room): void {
    const topic = `room_${room.id}`
    const doors = ROOMS.filter(other => room.doors?.includes(other.id))
    this.topics.set(topic, 'full', roomRecord(room))
    this.topics.set(topic, 'doors', doors.map(doorRecord))
    this.topics.set(`roomdoors_${room.id}`, 'doors', room.doors ?? [])
    this.topics.set(`hall_${room.hall}`, topic, { name: room.title })
    this.topics.open(`marker_${room.id}`)
    this.publishTables(room)
  }

  private publishListOf({ room, club }: Table): void {
    if (!club) {
      this.publishTables(room)
      return
    }
    const tables = [...this.tables.values()].filter(table => table.club === club)
    this.topics.setMap(`games_${club}`, 'list', Object.fromEntries(tables.map(({ id }) => [id, id])))
  }

  /** The room's tables, as a plain list and, in most rooms, with their places too. */
  private publishTables(room: Room): void {
    const tables = this.tablesOf(room)
    const topic = `games_${room.id}`
    if (!room.isPlainList)
      this.topics.setMap(topic, 'tiles', Object.fromEntries(tables.map(({ id, order }) => [id, `${id}#${order}`])))
    this.topics.setMap(topic, 'list', Object.fromEntries(tables.map(({ id }) => [id, id])))
  }

  /** Who and how many are in each room; the home room counts everybody in the house. */
  publishCounts(): void {
    const counts = new Map(ROOMS.map(room => [room, 0]))
    for (const { room, seats, watchers } of this.tables.values()) {
      counts.set(room, counts.get(room)! + seats.filter(Boolean).length + watchers)
    }
    for (const room of ROOMS) {
      const people = this.tablesOf(room).flatMap(table => table.people.filter(({ isRobot }) => !isRobot))
      this.topics.setMap(`room_${room.id}`, 'online', Object.fromEntries(people.map(({ id }) => [id, ''])))
    }
    const all = sum([...counts.values()])
    for (const [room, count] of counts) {
      this.topics.set(`room_${room.id}`, 'plrs', room.id === HOME ? all : count)
      this.topics.set(`hall_${room.hall}`, `room_${room.id}_c`, count)
    }
  }
}
