/*
 * Answers table commands that surround the play itself, and brings showcase tables to life when
 * somebody follows their topic. A command finds its host by `item`, through `atTable` for anyone
 * or `operated` for the table's operator or director, and then changes the host or publishes a
 * record to the table's topic. `admits` opens a showcase and gives its role to the first signed-in
 * visitor, and `welcome` repeats this for topics followed before the sign-in. Commands whose names
 * other areas share return `NOT_MINE` to pass the request on.
 */
import { type Answers, type Area, type Commands, type Fields, NOT_FOUND, NOT_MINE, NOT_NOW } from '../area'
import type { Host } from '../games/host'
import { SHOWCASES, type Showcase } from '../games/showcases'
import type { Service } from '../service'
import { seated } from '../world/table'
import { Tables } from './tables'

type Reply = object | undefined

/**
 * `sit` shows this as the obstacle, and `annulate` recognises it by its id and takes the fee.
 */
const PENALTY = { id: '9', title: 'Penalty for leaving a game', picture: 'sandbox', annulate_fee: 5 }
const PUPILS = ['7', '8', '9']
const TEAM = ['6', '7', '8', '9']
/**
 * In seconds, like `validtill`.
 */
const HOUR = 3600

/** What is said and arranged around a game: courtesies, rent, queues, and the commands of those who run a table. */
export class AroundTables implements Area {
  /** Showcases that have their visitor. */
  private readonly visited = new WeakSet<Host>()
  /**
   * Waiting people in order of arrival, each once. Only a showcase with a `waitinglist` record
   * gets a queue; other tables refuse `wantplay` and `cancelplay`.
   */
  private readonly queues = new WeakMap<Host, Set<string>>()
  /** Tables whose players may take moves back. */
  private readonly lenient = new WeakSet<Host>()
  /**
   * Ids of those who have had the penalty annulled; `sit` no longer stops them.
   */
  private readonly pardoned = new Set<string>()

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    say: this.atTable((host, code, uid) => {
      // The seat is negative for somebody who does not sit, so onlookers cannot speak.
      const plno = host.table.seatOf(uid)
      return plno < 0 ? NOT_NOW : void host.stage.tell(['saycode', { code, plno }])
    }),
    invitereply_reject: this.atTable((host, _, uid) => this.tables.decline(host, uid)),
    invitereply_never: this.atTable((host, _, uid) => this.tables.decline(host, uid)),
    removeplayer: this.atTable((host, data, uid) => {
      // Data without a place gives NaN, which finds no seat and ends in a refusal. The founder can
      // clear only a seat that is kept for somebody.
      const seat = Number(/place=(\d+)/.exec(data)?.[1])
      return host.table.extra.founder === uid && host.table.seats[seat]?.keptFor
        ? void host.place(seat, undefined)
        : NOT_NOW
    }),
    payrentforall: this.atTable((host, data) => {
      // "1" publishes the rent "20,0"; anything else publishes "10,10".
      this.set(host, 'founderpaysrent', data)
      return this.set(host, 'rent', data === '1' ? '20,0' : '10,10')
    }),
    wantplay: this.atTable((host, _, uid) => this.queue(host, queue => queue.add(uid))),
    cancelplay: this.atTable((host, _, uid) => this.queue(host, queue => queue.delete(uid))),

    kibi: this.atTable((host, _, uid) => (host.table.record.kibi && host.observe(uid) ? undefined : NOT_NOW)),
    convchange: this.atTable((host, _, uid) => {
      const { founder, founderconv } = host.table.extra
      if (founder !== uid || !founderconv || host.running) return NOT_NOW
      // The one thing to agree on here is whether moves may be taken back.
      const mayUndo = !this.lenient.delete(host)
      // `delete` tells whether the host was in the set, so each call switches: the first allows
      // taking back, the second forbids it.
      if (mayUndo) this.lenient.add(host)
      const usual = host.table.game?.standing?.conventions
      host.agree(mayUndo ? { conventions: `${usual}; {Undo}: {yes}`, undo: '*' } : {})
      return undefined
    }),
    askreplacelist: this.atTable((host, _, uid) => ({ ok: true, users: this.reserves(host, uid) })),
    askreplace: this.atTable((host, data, uid) => {
      // "place=1 newuser=8" seats person 8 on seat 1, if 8 is a reserve. Anyone but the captain
      // has no reserves and is refused.
      const [, seat, id = ''] = /place=(\d+) .*newuser=(\d+)/.exec(data) ?? []
      const person = this.reserves(host, uid).includes(id) && this.service.world.people.get(id)
      return person && host.table.seats[Number(seat)] ? void host.place(Number(seat), seated(person)) : NOT_NOW
    }),

    getopsecret: this.operated(host =>
      host.running ? {} : { action: 'dostartdeal', needplayers: host.seats, boardsavailable: [1, 2, 3], nextdealno: 1 },
    ),
    opcmd: this.operated((host, data) => this.operate(host, data.split(' '))),
    operator: this.operated(host => this.set(host, 'toast', '{Skipdeal}', 'send')),
    adjust: this.operated((host, data) =>
      this.set(host, 'toast', `{Adjustment}: ${/adj="([^"]*)"/.exec(data)?.[1]}`, 'send'),
    ),
    pause: this.operated(host => this.set(host, 'paused', 1)),
    resume: this.operated(host => this.set(host, 'paused', 0)),
    dragplayer: this.operated((host, data) => {
      const [from = 0, to = 0] = data.match(/\d+/g)?.map(Number) ?? []
      // Both people are read before any seat changes. Seat `from` is emptied first, so that nobody
      // sits twice in between; dragging to an empty seat leaves `from` empty.
      const [one, other] = [host.table.seats[from], host.table.seats[to]]
      host.place(from, undefined)
      host.place(to, one)
      return void host.place(from, other)
    }),

    // Players have commands of these names too.
    undo: (fields, uid) => {
      const host = this.tables.hostOf(fields.item)
      // Stays -1 unless the table is lenient and the sender sits there; then only an operator or
      // director may go on, and others are passed to the next area.
      const seat = host && this.lenient.has(host) ? host.table.seatOf(uid) : -1
      if (seat < 0 && !this.runs(fields, uid)) return NOT_MINE
      return host?.running?.undo(seat < 0 ? undefined : seat) ? undefined : NOT_NOW
    },
    claim: (fields, uid) => {
      const game = this.runs(fields, uid)?.running
      if (!game) return NOT_MINE
      // The contract record begins with the declarer's seat. Without a contract this is NaN, which
      // fails the comparison and refuses the claim.
      const declarer = Number.parseInt(String(game.records().contract), 10)
      return (declarer >= 0 && game.move(declarer, `claim ${fields.data}`)) || NOT_NOW
    },
    sitout: (fields, uid) => {
      const host = this.runs(fields, uid)
      if (!host) return NOT_MINE
      // Data with a 2 in it becomes "sitplayer 2 out"; as "out" is no person's id, the seat is
      // emptied.
      return this.operate(host, ['sitplayer', /\d+/.exec(fields.data ?? '')?.[0] ?? '0', 'out'])
    },

    // `NOT_MINE` lets the areas after this one seat the person when no penalty stands in the way.
    sit: ({ item }, uid) => {
      if (!this.showcaseOf(item)?.hasPenalty || this.pardoned.has(uid)) return NOT_MINE
      const validtill = Math.floor(this.service.clock.now() / 1000) + HOUR
      return { ok: false, error: '{Game_notnow}', badloots: [{ ...PENALTY, validtill }] }
    },
    annulate: ({ item }, uid) => {
      const account = this.service.accounts.get(uid)
      if (item !== PENALTY.id || !account) return NOT_MINE
      this.pardoned.add(uid)
      // A guest has nothing, and is let off.
      account.crells = Math.max(0, account.crells - PENALTY.annulate_fee)
      // Tells the person's own topic too, so that a balance shown elsewhere follows.
      this.service.topics.set(`user#${uid}`, 'crells', account.crells)
      return { ok: true, balance: account.crells }
    },
  }

  /**
   * A contract is a digit from 1 to 7 and then something other than a digit: "4S" passes, "12" and
   * a lone "4" do not.
   */
  readonly answers: Answers = {
    '/adjust': ({ fields }) => (/^[1-7]\D/.test(String(fields.adj)) ? { ok: true } : { error: 'bad contract' }),
  }

  /**
   * Returns undefined even for a showcase, leaving the decision to a later area; what counts is
   * that the table exists by then.
   */
  admits(topic: string, uid: string): undefined {
    const showcase = /^game_\d+$/.test(topic) ? this.showcaseOf(topic) : undefined
    if (!showcase) return
    const host = this.tables.hostOf(topic) ?? this.open(Number(topic.slice('game_'.length)), showcase)
    // Without a sign-in the table opens, but its role waits for the first person who has an id.
    if (uid && showcase.role && !this.visited.has(host)) this.appoint(host, uid, showcase.role)
  }

  welcome({ uid }: { uid: string }): void {
    for (const topic of Object.keys(SHOWCASES).map(id => `game_${id}`)) {
      if (this.service.topics.readersOf(topic).includes(uid)) this.admits(topic, uid)
    }
  }

  /**
   * Looked up at each use, because an area must not reach another from its constructor.
   */
  private get tables(): Tables {
    return this.service.area(Tables)
  }

  private showcaseOf(item = ''): Showcase | undefined {
    return SHOWCASES[Number(item.replace('game_', ''))]
  }

  /**
   * The table takes the number from the topic, so that it is found under the address already being
   * followed.
   */
  private open(id: number, { wish, records = {}, role }: Showcase): Host {
    const host = this.tables.make({ ...wish, id })
    for (const [record, value] of Object.entries(records)) this.set(host, record, value)
    if (records.waitinglist) this.queues.set(host, new Set(String(records.waitinglist).split(';')))
    if (role === 'teacher')
      this.service.topics.setMap(host.table.item, 'pupils', Object.fromEntries(PUPILS.map(id => [id, ''])))
    return host
  }

  private appoint(host: Host, uid: string, role: NonNullable<Showcase['role']>): void {
    const { table } = host
    this.visited.add(host)
    // A teacher is also operator and founder, and so passes the checks of `runs` and of the
    // founder's commands.
    const roles = {
      operator: { operator: uid },
      teacher: { operator: uid, teacher: uid, founder: uid },
      director: { director: uid },
      captain: { captain: uid },
    }
    table.extra = { ...table.extra, ...roles[role] }
    if (role === 'director') this.service.topics.setMap(`user#${uid}`, 'mytd', { [table.id]: '1' })
    if (role === 'captain') this.enrol(table.id, uid)
    // Comes after the change of `extra`, so that the new role is part of what is published.
    this.service.world.publishTable(table)
  }

  /** The visitor's team plays in the table's tournament, and stands second. */
  private enrol(tour: number, uid: string): void {
    const { topics } = this.service
    topics.setMap(`user_${uid}`, 'regers', { [tour]: '1' })
    topics.setMap(`user_${uid}`, 'tourplacing', { [tour]: '2-1' })
    topics.set(`user_${uid}`, `event_${tour}`, { players: [uid, ...TEAM].join() })
  }

  /** Those of the captain's team who do not sit. */
  private reserves({ table }: Host, uid: string): string[] {
    // The empty list for others also makes `askreplace` refuse them.
    return table.extra.captain === uid ? TEAM.filter(id => table.seatOf(id) < 0) : []
  }

  /** "placeclick 2", "sitplayer 2 17", "sitplayer 2 out 17", "dostartdeal nextdealno=3". */
  private operate(host: Host, [word, place, who]: string[]): Reply {
    const { people } = this.service.world
    const seat = Number(place)
    if (word === 'placeclick') {
      const free = PUPILS.filter(id => host.table.seatOf(id) < 0)
      return {
        ok: true,
        sitout: host.table.seats[seat]?.person?.id,
        fastsit: free.map(id => ({ id, name: people.get(id)?.name })),
      }
    }
    // Stands after "placeclick", which only asks and so works during a deal; changing seats or
    // starting does not.
    if (host.running) return NOT_NOW
    if (word === 'sitplayer') {
      // An unknown or missing id gives undefined, which empties the seat.
      const person = people.get(who ?? '')
      return void host.place(seat, person && seated(person))
    }
    // Any other word starts a deal, even at a table with empty seats, which is then marked
    // `still`.
    host.options.still = !host.table.isFull
    return host.start() ? undefined : NOT_NOW
  }

  private queue(host: Host, change: (queue: Set<string>) => unknown): Reply {
    const queue = this.queues.get(host)
    if (!queue) return NOT_NOW
    change(queue)
    return this.set(host, 'waitinglist', [...queue].join(';'))
  }

  /**
   * Returns nothing, so that a command can return this call and be answered with "ok".
   */
  private set(host: Host, record: string, value: unknown, way: 'set' | 'send' = 'set'): undefined {
    this.service.topics[way](host.table.item, record, value)
  }

  /**
   * Must stay a method, as `operated` must: the `commands` field calls both while the object is
   * still being built.
   */
  private atTable(run: (host: Host, data: string, uid: string) => Reply) {
    return ({ item, data = '' }: Fields, uid: string): Reply => {
      const host = this.tables.hostOf(item)
      return host ? run(host, data, uid) : NOT_FOUND
    }
  }

  /** The table of a command, when its sender is one of those who run it. */
  private runs({ item }: Fields, uid: string): Host | undefined {
    const host = this.tables.hostOf(item)
    return host && (uid === host.table.extra.operator || uid === host.table.extra.director) ? host : undefined
  }

  private operated(run: (host: Host, data: string) => Reply) {
    return (fields: Fields, uid: string): Reply => {
      const host = this.runs(fields, uid)
      return host ? run(host, fields.data ?? '') : NOT_NOW
    }
  }
}
