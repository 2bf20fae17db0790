import type { Clock, Random } from '../../src/base/clock'
import { type End, Scope } from '../../src/base/scope'
import { writtenName } from '../accounts'
import type { Person } from '../world/people'
import { pick } from '../world/random'
import { type Sitter, seated, type Table } from '../world/table'
import type { World } from '../world/world'
import type { PlayedDeal } from './cards/bridge'
import { Match, type MatchTable } from './match'
import type { Outcome, Records, Step } from './referee'
import { Stage } from './stage'

export interface HostOptions {
  /** Robots and shows make no pauses. */
  hurry?: boolean
  /** No game ever starts, and every move is answered with "ok": a test sets the records itself. */
  still?: boolean
  /** A position or a deal for the first game, in the referee's form. */
  setup?: string
  /** Company comes by itself to a visitor who waits. */
  hasPassersBy?: boolean
  /** Hears of each finished game. */
  onOutcome?(outcome: Outcome, table: Table): void
  /** Hears of each finished deal of bridge. */
  onDeal?(deal: PlayedDeal): void
  /** Hears that a visitor has sat down or stood up. */
  onSeating?(uid: string): void
  /** Hears that a seat is no longer kept for somebody, whatever became of it. */
  onSeatTaken?(uid: string): void
}

const START_PAUSE = 1200
const BETWEEN_GAMES = 8000
const COMPANY_COMES = 15_000

/** Runs one table: who sits there, when a game starts, and what each one sees of it. */
export class Host implements MatchTable {
  readonly clock: Clock
  readonly random: Random
  readonly stage: Stage
  private match: Match | undefined
  private round = 0
  /** Records in which this table differs from its game's usual ones. */
  private agreed: Records = {}
  private setup: string | undefined
  private lastgame: Records | undefined
  /** Games won, by seat, since these people sat down; a draw is half a game for both. */
  private won: number[]
  /** Seats whose visitors have not yet said that they play again. */
  private readonly undecided = new Set<number>()
  /** Watchers who see all hands. */
  private readonly observers = new Set<string>()
  private readonly scope = new Scope()
  private cancelPlan: End | undefined

  constructor(
    readonly table: Table,
    private readonly world: World,
    readonly options: HostOptions = {},
  ) {
    this.clock = world.clock
    this.random = world.random
    this.stage = new Stage(world.topics, table.item)
    this.setup = options.setup
    this.won = table.seats.map(() => 0)
    table.isHosted = true
    table.isPlaying = false
    table.seats.forEach((sitter, seat) => this.entrust(seat, sitter))
    this.settle({ isFresh: true })
  }

  get seats(): number {
    return this.table.seats.length
  }

  /** The game that is being played. */
  get running(): Match | undefined {
    return this.match?.outcome ? undefined : this.match
  }

  /** Everybody but a visitor is played by the service. */
  isRobot(seat: number): boolean {
    return !this.table.seats[seat]?.isVisitor
  }

  paced(ms: number): number {
    return this.options.hurry ? 0 : ms
  }

  /** Seats a visitor on the asked seat, or the one kept for them, or any; false when it is not to be had. */
  sit(person: Person, asked?: number): boolean {
    const { table } = this
    if (table.seatOf(person.id) >= 0) return true
    const kept = table.seats.findIndex(sitter => sitter?.keptFor === person.id)
    const seat = kept >= 0 ? kept : (asked ?? table.freeSeat)
    if (!(seat in table.seats) || (table.seats[seat] && seat !== kept)) return false
    this.place(seat, { ...seated(person), isVisitor: true })
    return true
  }

  /** Puts somebody on a seat, or nobody. */
  place(seat: number, sitter: Sitter | undefined): void {
    const before = this.table.seats[seat]
    if (before?.isVisitor) this.stage.show({}, seat)
    if (before?.keptFor) this.options.onSeatTaken?.(before.keptFor)
    this.undecided.delete(seat)
    if (this.observers.delete(sitter?.person?.id ?? '')) this.shareHands()
    if (before) this.world.stand(this.table, seat, sitter)
    if (sitter) this.world.sit(this.table, seat, sitter)
    this.entrust(seat, sitter)
    for (const one of [before, sitter]) if (one?.isVisitor) this.options.onSeating?.(one.person!.id)
    if (!this.running) this.won.fill(0)
    if (sitter && this.match?.outcome) this.match = this.lastgame = undefined
    this.running?.awaitMoves()
    this.settle()
  }

  /** Whoever leaves a game of two has lost it; in a larger company a robot plays on. */
  stand(seat: number): void {
    if (this.seats === 2) this.running?.resign(seat, '{Game_left}')
    this.place(seat, this.running && this.freeRobot())
  }

  /** Robots take the free seats, or one of them; false without any. */
  seatRobots(only?: number): boolean {
    const free = [...this.table.seats.keys()].filter(seat => !this.table.seats[seat] && (only ?? seat) === seat)
    for (const seat of free) this.place(seat, this.freeRobot())
    return free.length > 0
  }

  /** The answer to a question that the table itself asks between games. */
  answer(seat: number, action: string): void {
    if (action === 'leave') this.stand(seat)
    else if (action === 'robots') this.seatRobots()
    else if (this.undecided.delete(seat)) this.settle()
  }

  agree(records: Records): void {
    this.agreed = records
    this.publish()
  }

  /** Opens all hands to a watcher; false for a player. */
  observe(uid: string): boolean {
    if (this.table.seatOf(uid) >= 0) return false
    this.observers.add(uid)
    this.shareHands()
    this.showHands()
    return true
  }

  /** Somebody who sees the hands of a game that goes on has nothing to tell its players. */
  knowsTooMuch(uid: string): boolean {
    return this.running !== undefined && this.observers.has(uid)
  }

  /** One change of the position by the founder; false when it cannot be made. */
  arrange(change: string): boolean {
    const setup = this.match ? undefined : this.table.game?.referee.arrange?.(this.setup, change)
    if (setup !== undefined) this.setup = setup
    this.publish({ isFresh: true })
    return setup !== undefined
  }

  /** Starts a game now; false when a seat is empty or one is being played. */
  start(): boolean {
    const { game } = this.table
    if (!game || this.options.still || this.running || !this.table.isFull) return false
    this.cancelPlan?.()
    this.undecided.clear()
    this.lastgame = undefined
    this.table.isPlaying = true
    this.world.publishTable(this.table)
    this.match = new Match(game, this)
    const names = this.table.seats.map(sitter => writtenName(sitter?.person?.name))
    this.match.begin({ names, players: this.table.players, round: this.round++, setup: this.setup })
    this.setup = undefined
    return true
  }

  changed(step: Omit<Step<unknown>, 'state'>, mover?: number): void {
    const outcome = this.table.isPlaying ? this.match?.outcome : undefined
    this.stage.tell(...(step.events ?? []))
    if (outcome) this.conclude(outcome)
    this.publish(step, mover)
    if (step.played) this.options.onDeal?.(step.played)
    if (outcome) this.options.onOutcome?.(outcome, this.table)
  }

  /** Gives the table back to the evening, without its visitors. */
  end(): void {
    this.match?.stop()
    this.match = this.lastgame = undefined
    this.table.isPlaying = false
    this.table.seats.forEach((sitter, seat) => (sitter?.isVisitor || sitter?.keptFor) && this.place(seat, undefined))
    this.publish()
    this.world.topics.entrust(this.stage.topicOf('kibi'), undefined)
    this.scope.end()
    this.table.isHosted = false
  }

  private conclude({ winners, reason, points, details }: Outcome): void {
    const { table } = this
    for (const seat of winners) this.won[seat]!++
    if (winners.length === 0 && this.seats === 2) this.won = this.won.map(games => games + 0.5)
    if (winners.length > 0) table.won[winners[0]! % 2 === 0 ? 'a' : 'b']++
    const players = table.seats.map(sitter => sitter?.person?.id ?? '')
    this.lastgame = {
      winner: winners[0] ?? -1,
      ...(winners.length > 1 && { winners }),
      players,
      ...(points && { results: points.map((score, seat) => ({ uin: players[seat], score: String(score) })) }),
      ...(this.seats === 2 && { total: { score: [...this.won] } }),
      ...(reason && { reason }),
      ...details,
    }
    table.isPlaying = false
    table.seats.forEach((sitter, seat) => sitter?.isVisitor && this.undecided.add(seat))
    this.world.publishTable(table)
    this.plan()
  }

  private settle(manner: { isFresh?: boolean } = {}): void {
    this.publish(manner)
    if (!this.running) this.plan()
  }

  /** What happens next between games, unless somebody acts first. */
  private plan(): void {
    const { table } = this
    const hasVisitor = table.seats.some(sitter => sitter?.isVisitor)
    const after = (ms: number, task: () => void) => (this.cancelPlan = this.scope.after(this.clock, ms, task))
    this.cancelPlan?.()
    if (table.isFull && this.undecided.size === 0) {
      after(this.match && !hasVisitor ? BETWEEN_GAMES : this.paced(hasVisitor ? START_PAUSE : 0), () => this.start())
    } else if (hasVisitor && this.options.hasPassersBy && table.freeSeat >= 0)
      after(COMPANY_COMES, () => this.seatRobots())
  }

  private publish({ isFresh }: { isFresh?: boolean } = {}, mover?: number): void {
    const { match, table } = this
    const { game } = table
    const manner = { quiet: game?.referee.quiet, isFresh: isFresh || !match, mover }
    const shown = match?.records() ?? { state: 'notstarted', ...game?.referee.preview?.(this.setup) }
    // At each new finer state an operator asks what there is to do.
    const finer = !!table.extra.operator && { strstate: shown.state }
    const places = [...this.undecided].join('')
    const isAwaited = !this.running && this.undecided.size < table.seats.filter(sitter => sitter?.isVisitor).length
    const asked = isAwaited && places && { bigstate: { type: 'waiting', places, text: '{Waiting}' } }
    this.stage.show(
      {
        ...game?.standing,
        ...this.agreed,
        ...finer,
        ...shown,
        ...(this.lastgame && { lastgame: this.lastgame }),
        ...asked,
      },
      undefined,
      manner,
    )
    table.seats.forEach((sitter, seat) => {
      const dialog = this.questionFor(seat)
      if (sitter?.isVisitor) this.stage.show({ ...match?.records(seat), ...(dialog && { dialog }) }, seat, manner)
    })
    if (this.observers.size > 0) this.showHands()
  }

  private shareHands(): void {
    this.world.topics.share(this.stage.topicOf('kibi'), this.observers)
  }

  private showHands(): void {
    const secrets = this.table.seats.flatMap((_, seat) => Object.entries(this.match?.records(seat) ?? {}))
    this.stage.show(Object.fromEntries(secrets.filter(([name]) => /^\d_\w*hand$/.test(name))), 'kibi')
  }

  private questionFor(seat: number): string | undefined {
    if (this.running || this.options.still) return undefined
    if (this.undecided.has(seat)) return 'onemore'
    return this.table.freeSeat >= 0 ? 'robots' : undefined
  }

  private entrust(seat: number, sitter: Sitter | undefined): void {
    this.world.topics.entrust(this.stage.topicOf(seat), sitter?.isVisitor ? sitter.person?.id : undefined)
  }

  private freeRobot(): Sitter {
    const robots = [...this.world.people.values()].filter(({ id, isRobot }) => isRobot && this.table.seatOf(id) < 0)
    return seated(pick(this.random, robots))
  }
}
