/*
 * Seats people who ask for a quick game. Joining a queue opens a round with two timers; the round
 * ends when enough people wait, when its time runs out or when the last one leaves. The first two
 * lead to `fill`, which makes the table, lets robots take the free seats and withdraws its people
 * from the other queues. Instant queues skip the rounds and give a table at once. What clients see
 * goes through topics, so each change to a round is followed by a publish.
 */
import type { Account } from '../../accounts'
import { type Area, type Commands, type Controls, type Fields, NOT_FOUND, NOT_MINE } from '../../area'
import type { Host } from '../../games/host'
import type { Service } from '../../service'
import { GAMES } from '../../world/games'
import { Tables } from '../tables'
import { QUEUES, type QueueOffer, variantTitle } from './offers'

/** A queue in which somebody waits. */
interface Round {
  /**
   * The order of joining is the order of the seats. The timers of `begin` hold this same set, so
   * it must be changed in place and not replaced.
   */
  waiting: Set<string>
  /** When robots take the seats that are left. */
  ends: number
  stop(): void
}

/** How long before the start the waiting window is called up, in seconds. */
const LAST_CALL = 3

/** Quick-match queues: who waits in one is seated with whoever else comes, and after some seconds with robots. */
export class Queues implements Area {
  /**
   * Keyed by the offer objects of `QUEUES` themselves. A queue has an entry only while somebody
   * waits in it.
   */
  private readonly rounds = new Map<QueueOffer, Round>()
  /**
   * "<person> <queue id>" to the settings text, which is handed back as it was saved, apart from
   * trimmed ends.
   */
  private readonly settings = new Map<string, string>()
  /** The tables to which queues have sent each person. */
  private readonly sent = new Map<string, Set<number>>()
  /**
   * Read when a round begins, so a change does not move the end of a round that is already open.
   */
  private seconds = 12

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    reg: (fields, uid) => this.register(fields, uid),
    // "Play again" at a table that a queue has made.
    register: (fields, uid) => (fields.reger ? this.register(fields, uid) : NOT_MINE),
    getregeroptions: () => ({
      'rating#{Rating}': [
        ['any', '{Any}'],
        ['200', '± 200'],
        ['100', '± 100'],
      ],
    }),
    getmyregersettings: ({ reger = '' }, uid) => ({ reply: { [reger]: this.settings.get(`${uid} ${reger}`) ?? '' } }),
    setmyregersettings: ({ reger, data = '' }, uid) => void this.settings.set(`${uid} ${reger}`, data.trim()),
  }

  readonly controls: Controls = {
    queueSeconds: (seconds: number) => {
      this.seconds = seconds
    },
  }

  start(): void {
    for (const queue of QUEUES) {
      this.service.topics.set('regerdefine', queue.id, queue.definition)
      this.publish(queue)
    }
    // Cancels the timers of whichever rounds are open when the clean-up runs.
    this.service.scope.add(() => this.rounds.forEach(round => round.stop()))
  }

  welcome({ uid }: Account): void {
    this.publishRegers(uid)
    this.publishGames(uid)
  }

  private register({ reger, on }: Fields, uid: string): object {
    const queue = QUEUES.find(({ id }) => id === reger)
    // Queues with `accessloot` are shown to clients but cannot be joined.
    if (!queue || queue.definition.accessloot) return NOT_FOUND
    if (queue.definition.instant) {
      // Robots always agree to a return game.
      const host = this.finishedAt(queue, uid).find(({ table }) => table.isFull)
      // Back at a full table of this queue whose game is over, the person just agrees to start.
      // Otherwise there is no host, and a new table is made for them alone with robots.
      host?.answer(host.table.seatOf(uid), 'start')
      return { ok: true, jump: (host?.table ?? this.makeTable(queue, [uid])).item }
    }
    // Only `'0'` leaves; any other value, or none, joins.
    if (on === '0') this.leave(queue, uid)
    else this.join(queue, uid)
    return { ok: true, count: String(this.count(queue)) }
  }

  /** The queue's tables at which the person still sits after a game. */
  private finishedAt({ id }: QueueOffer, uid: string): Host[] {
    // A table whose host is gone yields an empty list and drops out.
    return [...this.service.world.tables.values()]
      .filter(table => table.extra.reger === id && !table.isPlaying && table.seatOf(uid) >= 0)
      .flatMap(table => this.service.area(Tables).hostOf(table.id) ?? [])
  }

  private join(queue: QueueOffer, uid: string): void {
    const round = this.rounds.get(queue) ?? this.begin(queue)
    round.waiting.add(uid)
    this.publish(queue)
    this.publishRegers(uid)
    // The game's own number of seats goes before the usual one for its code. A full round starts
    // at once and does not wait for the timer.
    if (round.waiting.size === (queue.game.seats ?? GAMES[queue.game.code].seats)) this.fill(queue, round)
    else this.estimate(queue, uid, Math.ceil((round.ends - this.service.clock.now()) / 1000))
  }

  private leave(queue: QueueOffer, uid: string): void {
    const round = this.rounds.get(queue)
    // Doing nothing for people who do not wait here lets `fill` call this for every open round.
    if (!round?.waiting.delete(uid)) return
    if (round.waiting.size === 0) {
      // Without this the timer would still fire and make a table for nobody.
      round.stop()
      this.rounds.delete(queue)
    }
    this.publish(queue)
    this.publishRegers(uid)
  }

  private begin(queue: QueueOffer): Round {
    const { clock } = this.service
    const waiting = new Set<string>()
    // The callbacks name `round` before it is declared, which works because they run only later.
    // With 12 seconds the last call comes after 9 and the start after 12; with 3 or fewer the last
    // call has no delay.
    const timers = [
      clock.after(this.seconds * 1000, () => this.fill(queue, round)),
      clock.after(Math.max(0, this.seconds - LAST_CALL) * 1000, () => {
        for (const uid of waiting) this.estimate(queue, uid, LAST_CALL)
      }),
    ]
    const round: Round = { waiting, ends: clock.now() + this.seconds * 1000, stop: () => timers.forEach(end => end()) }
    this.rounds.set(queue, round)
    return round
  }

  /** Whoever gets a seat waits nowhere else. */
  private fill(queue: QueueOffer, { waiting }: Round): void {
    // Copied first, because `leave` empties the set during the loops below.
    const people = [...waiting]
    // People get up from this queue's finished tables before they are seated at the new one.
    for (const uid of people) for (const host of this.finishedAt(queue, uid)) host.stand(host.table.seatOf(uid))
    const { id } = this.makeTable(queue, people)
    for (const uid of people) {
      // Must come before `publishGames`, which reads this set.
      this.sent.set(uid, (this.sent.get(uid) ?? new Set<number>()).add(id))
      this.publishGames(uid)
      // This queue is among the rounds, so its own round is stopped and removed here when the last
      // person leaves. A map allows entries to be deleted while its keys are being walked.
      for (const each of this.rounds.keys()) this.leave(each, uid)
    }
  }

  private makeTable({ id, game, time }: QueueOffer, seats: string[]) {
    const host = this.service
      .area(Tables)
      .make({ game: game.name, seats, record: { reger: id }, ...variantTitle(game), ...(time && { time }) })
    // Needed because `seats` may hold fewer people than the game takes.
    host.seatRobots()
    for (const uid of seats) this.service.publishPlays(uid)
    return host.table
  }

  private estimate({ id }: QueueOffer, uid: string, eta: number): void {
    // At 3 seconds or less the reason changes to `fast`, which is what the last call sends.
    this.service.topics.send(`user#${uid}`, 'regeta', { reger: id, eta, why: eta > LAST_CALL ? 'pool' : 'fast' })
  }

  private count(queue: QueueOffer): number {
    // With a crowd of 3 and two people waiting the client sees 5.
    return queue.crowd + (this.rounds.get(queue)?.waiting.size ?? 0)
  }

  private publish(queue: QueueOffer): void {
    const { topics } = this.service
    const topic = `reger_${queue.id}`
    topics.set(topic, 'c', String(this.count(queue)))
    // `0` means that no round is open.
    topics.set(topic, 'timestart', String(this.rounds.get(queue)?.ends ?? 0))
    if (!queue.definition.instant && !queue.definition.accessloot) topics.set(topic, 'waitest', { all: this.seconds })
  }

  private publishRegers(uid: string): void {
    const mine = [...this.rounds].filter(([, { waiting }]) => waiting.has(uid))
    this.service.topics.setMap(`user_${uid}`, 'regers', Object.fromEntries(mine.map(([{ id }]) => [id, ''])))
  }

  /** The client opens each game that is new in this record. */
  private publishGames(uid: string): void {
    // Tables that no longer exist, or where the person has no seat now, are left out of what is
    // published but stay in `sent`.
    const games = [...(this.sent.get(uid) ?? [])].flatMap(id => {
      const table = this.service.world.tables.get(id)
      return table && table.seatOf(uid) >= 0 ? [[table.item, table.record.group]] : []
    })
    // Somebody whom no queue has seated gets no record; after that even an empty one is written,
    // to clear old games.
    if (this.sent.has(uid)) this.service.topics.setMap(`user_${uid}`, 'games', Object.fromEntries(games))
  }
}
