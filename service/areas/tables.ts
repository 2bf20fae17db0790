import type { Account } from '../accounts'
import { type Area, type Commands, type Controls, type Fields, NOT_FOUND, NOT_MINE, NOT_NOW, refusal } from '../area'
import { findGame, HOSTED_GAMES } from '../games/all'
import type { PlayedDeal } from '../games/cards/bridge'
import { Host, type HostOptions } from '../games/host'
import type { HostedGame, Records } from '../games/referee'
import type { Service } from '../service'
import { GAMES, type GameCode } from '../world/games'
import type { Person } from '../world/people'
import { ROOMS } from '../world/rooms'
import { seated, Table } from '../world/table'
import { Invitations } from './invitations'

/** How another area, or a test, wants a table. */
export interface TableWish extends Pick<HostOptions, 'hurry' | 'still' | 'setup' | 'onOutcome'> {
  /** A name or id of `games/all.ts` ("chess", "CHESS"), or a code of the lobby ("RB"). */
  game: string
  id?: number
  title?: string
  /** Number of its room; without one, the first hall of the game. */
  room?: number
  /** Number of the club whose table it is. */
  club?: number
  /** By seat: a person's id, "robot", "free", or "visitor" for the next who opens the table. Seats not named are free. */
  seats?: readonly string[]
  /** A person's id, or "visitor". */
  founder?: string
  /** Further fields of the `game` record: tour, reger, teacher. */
  record?: Records
  /** The letters of its tile: see `Look`. */
  flags?: string
  /** In place of the game's own clock, where it has one. */
  time?: { total: number; addon: number }
  /** The fields of the form of a new table, for a game that reads them. */
  settings?: Fields
}

/** Records that a test sets, or tells once, for everybody or for a seat. */
interface RecordWish {
  table: number
  seat?: number | 'kibi'
  set?: Records
  send?: Records
}

type Reply = object | undefined

const SWEEP = 5000
/** How long a table runs on when nobody follows it, without and with a visitor on a seat. */
const UNWATCHED = 30_000
const ABANDONED = 600_000

const NO_SEATS = refusal('{Noseats}')

/** The tables that somebody looks at, each with its host, and all commands of those who sit there. */
export class Tables implements Area {
  onDeal: ((deal: PlayedDeal, host: Host) => void) | undefined
  private readonly hosts = new Map<number, Host>()
  private readonly followedAt = new WeakMap<Host, number>()
  /** What is still kept for the next visitors at tables that were made by a wish. */
  private readonly wishes = new Map<number, { seats: number[]; isFounder: boolean }>()
  private hurry = false

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    askcome: ({ item }) => (this.tableOf(item) ? { ok: true, allow: 1 } : NOT_FOUND),
    come: ({ out }) => (out ? undefined : NOT_MINE),
    check: ({ item }) => (this.tableOf(item) ? { item } : { ok: false, errcode: 'gamenotfound' }),
    sit: this.atTable((host, { data, place }, uid) => this.sit(host, uid, Number.parseInt(data ?? place ?? '', 10))),
    sitrandom: this.atTable((host, _fields, uid) => this.sit(host, uid, Number.NaN)),
    sitrobots: this.seatedAt(host => (host.seatRobots() ? undefined : refusal('sitrobots: no free seats'))),
    sitrobot: this.seatedAt((host, _seat, data) =>
      host.seatRobots(seatIn(data) ?? host.table.freeSeat) ? undefined : NO_SEATS,
    ),
    sitout: this.seatedAt((host, _seat, data) => {
      const seat = seatIn(data) ?? -1
      if (host.running || !host.table.seats[seat]?.person?.isRobot) return NOT_NOW
      return void host.place(seat, undefined)
    }),
    gameinvite: this.seatedAt((host, seat, data) => this.invite(host, seat, data)),
    start: this.seatedAt(host => (host.running || host.start() ? undefined : NOT_NOW)),
    leave: this.atTable((host, _fields, uid) => this.leave(host, uid)),
    escape: this.atTable((host, _fields, uid) => this.leave(host, uid)),
    stopandsitout: this.atTable((host, _fields, uid) => this.leave(host, uid)),
    pin: this.atTable((host, _fields, uid) => this.pin(host, uid, true)),
    unpin: this.atTable((host, _fields, uid) => this.pin(host, uid, false)),
    deletetable_confirmed: this.atTable((host, _fields, uid) =>
      String(host.table.extra.admins).split(',').includes(uid) ? void this.close(host) : NOT_NOW,
    ),
    iamback: () => undefined,
    options: () => undefined,
    modpos: this.atTable((host, { data = '' }, uid) =>
      host.table.extra.founder === uid && host.arrange(data) ? undefined : NOT_NOW,
    ),
    move: this.seatedAt((host, seat, data) => this.move(host, seat, data.replace(/^premoved /, ''))),
    dialog: this.seatedAt((host, seat, data) =>
      host.running ? this.move(host, seat, `dialog ${data}`) : void host.answer(seat, data),
    ),
    resign: this.seatedAt((host, seat) =>
      host.running && host.table.game?.resignBy ? void host.running.resign(seat) : NOT_NOW,
    ),
    draw: this.seatedAt((host, seat, data) =>
      host.running && host.table.game?.hasDraws ? void host.running.draw(seat, data !== 'no') : NOT_NOW,
    ),
  }

  readonly controls: Controls = {
    table: (wish: TableWish) => void this.make(wish),
    hurry: (isOn: boolean) => {
      this.hurry = isOn
      for (const host of this.hosts.values()) host.options.hurry = isOn
    },
    records: (wishes: RecordWish | readonly RecordWish[]) => {
      for (const { table, seat, set = {}, send = {} } of [wishes].flat()) {
        const topic = this.hostOf(table)!.stage.topicOf(seat)
        for (const [record, value] of Object.entries(send)) this.service.topics.send(topic, record, value)
        for (const [record, value] of Object.entries(set)) this.service.topics.repeat(topic, record, value)
      }
    },
  }

  start(): void {
    for (const verb of new Set(HOSTED_GAMES.flatMap(game => game.referee.verbs ?? []))) {
      const usual = this.commands[verb]
      const asMove = this.seatedAt((host, seat, data) => this.move(host, seat, `${verb} ${data}`.trim()))
      this.commands[verb] = (fields, uid) =>
        this.tableOf(fields.item)?.game?.referee.verbs?.includes(verb)
          ? asMove(fields, uid)
          : usual
            ? usual(fields, uid)
            : NOT_MINE
    }
    this.service.scope.add(this.service.clock.every(SWEEP, () => this.sweep()))
    this.service.scope.add(() => this.hosts.forEach(host => host.end()))
  }

  /** A table comes alive when somebody follows it. A seat's private part is sent unasked, and to its person alone. */
  admits(topic: string, uid: string): boolean | undefined {
    if (/^game_\d+#(?:\d+|kibi)$/.test(topic)) return false
    const host = /^game_\d+$/.test(topic) ? this.hostOf(topic) : undefined
    if (host && uid) this.greet(host, uid)
    return undefined
  }

  welcome({ uid }: Account): void {
    for (const host of this.hosts.values())
      if (this.service.topics.readersOf(host.table.item).includes(uid)) this.greet(host, uid)
  }

  /** Makes a table; its game starts when all seats are taken. It closes when it has been left alone for a while. */
  make(wish: TableWish): Host {
    const { world } = this.service
    const usual = findGame(wish.game)
    const found = (wish.settings && usual?.withSettings?.(wish.settings)) || usual
    const game = found?.time && wish.time ? withClock(found, wish.time) : found
    const code = game?.code ?? (wish.game as GameCode)
    if (!Object.hasOwn(GAMES, code)) throw new Error(`there is no game "${wish.game}"`)
    const room =
      ROOMS.find(({ id, games, back }) => (wish.room ? id === wish.room : back && games.includes(code))) ?? ROOMS[0]!
    const table = world.open(id => {
      const made = new Table(
        id,
        room,
        code,
        wish.title ?? String(game?.standing?.title ?? GAMES[code].title),
        { color: 0, flags: wish.flags ?? 'k' },
        false,
        game,
      )
      made.extra = { ...(wish.founder && wish.founder !== 'visitor' && { founder: wish.founder }), ...wish.record }
      made.club = wish.club
      return made
    }, wish.id)
    const host = this.open(table, { ...wish, hurry: wish.hurry ?? this.hurry })
    // Whoever shall find it may be a while on the way.
    this.followedAt.set(host, this.service.clock.now() + ABANDONED)
    const seats = wish.seats ?? []
    this.wishes.set(table.id, {
      seats: [...seats.keys()].filter(seat => seats[seat] === 'visitor'),
      isFounder: wish.founder === 'visitor',
    })
    seats.forEach((who, seat) => (who === 'robot' ? host.seatRobots(seat) : this.seatPerson(host, who, seat)))
    return host
  }

  /** The host of a table, named by its number or its item; the table comes alive if it was not. */
  hostOf(item: string | number | undefined): Host | undefined {
    const table = this.tableOf(String(item))
    return table && (this.hosts.get(table.id) ?? this.open(table, { hurry: this.hurry, hasPassersBy: true }))
  }

  close(host: Host): void {
    const { table } = host
    host.end()
    this.hosts.delete(table.id)
    if (this.wishes.delete(table.id)) this.service.world.close(table)
  }

  private open(table: Table, options: HostOptions): Host {
    const host: Host = new Host(table, this.service.world, {
      ...options,
      onDeal: deal => this.onDeal?.(deal, host),
      onSeating: uid => this.service.publishPlays(uid),
      onSeatTaken: uid => this.service.area(Invitations).endSeatOffer(table.id, uid),
    })
    this.hosts.set(table.id, host)
    this.followedAt.set(host, this.service.clock.now())
    return host
  }

  private sweep(): void {
    const now = this.service.clock.now()
    for (const host of this.hosts.values()) {
      const { item, seats, id } = host.table
      if (this.service.topics.readersOf(item).length > 0) this.followedAt.set(host, now)
      const isAwaited = seats.some(sitter => sitter?.isVisitor) || this.wishes.get(id)?.seats.length
      if (now - this.followedAt.get(host)! > (isAwaited ? ABANDONED : UNWATCHED)) this.close(host)
    }
  }

  private greet(host: Host, uid: string): void {
    const { table } = host
    const wish = this.wishes.get(table.id)
    if (wish?.isFounder) {
      wish.isFounder = false
      table.extra = { ...table.extra, founder: uid }
      this.service.world.publishTable(table)
    }
    if (wish?.seats.length && table.seatOf(uid) < 0) this.seatPerson(host, uid, wish.seats.shift()!)
  }

  private sit(host: Host, uid: string, seat: number): Reply {
    const person = this.personOf(uid)
    return person && host.sit(person, Number.isNaN(seat) ? undefined : seat) ? undefined : NO_SEATS
  }

  private leave(host: Host, uid: string): Reply {
    const seat = host.table.seatOf(uid)
    if (seat >= 0) host.stand(seat)
    return undefined
  }

  private pin({ table }: Host, uid: string, pinned: boolean): Reply {
    if (table.extra.founder !== uid) return NOT_NOW
    table.extra = { ...table.extra, pinned }
    return void this.service.world.publishTable(table)
  }

  private move(host: Host, seat: number, move: string): Reply {
    return host.running?.move(seat, move) ?? refusal('{Game_wrongmove}')
  }

  /** `place='2' items='user_301,17'`: people of the world come at once, for a visitor the seat is kept. */
  private invite(host: Host, from: number, data: string): Reply {
    const { table } = host
    const asked = Number(/place='?(\d+)/.exec(data)?.[1])
    for (const id of /items='?([^' ]*)/.exec(data)?.[1]?.replaceAll('user_', '').split(',') ?? []) {
      const seat = asked in table.seats && !table.seats[asked] ? asked : table.freeSeat
      if (seat < 0) return NO_SEATS
      if (table.seatOf(id) >= 0) continue
      if (this.service.accounts.get(id)) this.keepSeat(host, seat, id, table.seats[from]!.person!.id)
      else this.seatPerson(host, id, seat)
    }
    return undefined
  }

  private keepSeat(host: Host, seat: number, recipient: string, sender: string): void {
    const { id, title } = host.table
    host.place(seat, { text: `[${recipient}]?`, keptFor: recipient })
    const answer = (isAccepted: boolean) => {
      if (this.hostOf(String(id)) !== host) return isAccepted ? NOT_FOUND : undefined
      if (!isAccepted) return this.decline(host, recipient)
      return this.sit(host, recipient, Number.NaN) ?? { ok: true, jump: `game_${id}` }
    }
    this.service.area(Invitations).offerSeat({ table: id, title, sender, recipient, answer })
  }

  /** Frees the seat that was kept for somebody. */
  decline(host: Host, uid: string): Reply {
    const seat = host.table.seats.findIndex(sitter => sitter?.keptFor === uid)
    if (seat >= 0) host.place(seat, undefined)
    return undefined
  }

  /** Whoever can sign in plays for themselves; for the others the service plays. */
  private seatPerson(host: Host, id: string, seat: number): void {
    const person = this.personOf(id)
    if (person && this.service.accounts.get(id)) host.sit(person, seat)
    else if (person) host.place(seat, seated(person))
  }

  private personOf(id: string): Person | undefined {
    const name = this.service.accounts.get(id)?.name
    return this.service.world.people.get(id) ?? (name ? { id, name, fio: name, country: '', face: '' } : undefined)
  }

  private atTable(run: (host: Host, fields: Fields, uid: string) => Reply) {
    return (fields: Fields, uid: string): Reply => {
      const host = this.hostOf(fields.item)
      return host ? run(host, fields, uid) : NOT_FOUND
    }
  }

  /** A command that only a player may give. At a still table whatever would be refused is "ok": no rules hold there. */
  private seatedAt(run: (host: Host, seat: number, data: string) => Reply) {
    return this.atTable((host, { data = '' }, uid) => {
      const seat = host.table.seatOf(uid)
      const reply = seat < 0 ? NOT_NOW : run(host, seat, data)
      return host.options.still ? undefined : reply
    })
  }

  /** A table is named by its item or by its bare number. */
  private tableOf(item = '') {
    return this.service.world.tables.get(Number(item.replace('game_', '')))
  }
}

/** The seat in "2", "plno=2" or " plno=`2`". */
function seatIn(data: string): number | undefined {
  const digits = /\d+/.exec(data)
  return digits ? Number(digits[0]) : undefined
}

/** The game with another clock, also where its conventions name the clock. */
function withClock(game: HostedGame, time: NonNullable<TableWish['time']>): HostedGame {
  const conventions = String(game.standing?.conventions ?? '').replace(
    /\d+ \+ \d+/,
    `${time.total / 60} + ${time.addon}`,
  )
  return { ...game, time, ...(conventions && { standing: { ...game.standing, conventions } }) }
}
