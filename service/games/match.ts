import type { Clock, Random } from '../../src/base/clock'
import { Scope } from '../../src/base/scope'
import { between } from '../world/random'
import { type HostedGame, type Opening, type Outcome, type Records, robotMove, type Step } from './referee'
import { SeatClocks } from './seat-clocks'
import { QUESTIONS } from './stage'

/** What a match needs of its table. */
export interface MatchTable {
  readonly clock: Clock
  readonly random: Random
  readonly seats: number
  isRobot(seat: number): boolean
  /** A pause as long as it lasts at this table: none where a test hurries. */
  paced(ms: number): number
  /** Something has happened that the table must show. */
  changed(step: Omit<Step<unknown>, 'state'>, mover?: number): void
}

/** Robots agree to a draw only in a game of so many moves. */
const LONG_GAME = 40
const KEPT_MOVES = 16
/** Seconds for a move where a test hurries the robots: it may be slow itself. */
const UNHURRIED = 600

/** One game from its first move to its outcome: turns, robots, clocks, offers. */
export class Match {
  outcome: Outcome | undefined
  private state: unknown
  /** Seats that are to move. */
  private waiting: number[] = []
  private isPaused = false
  private moves = 0
  /** The states before the latest moves, with who moved. */
  private earlier: { state: unknown; mover: number }[] = []
  private drawOfferer: number | undefined
  private readonly clocks: SeatClocks
  /** Holds the timers until the next step. */
  private turn = new Scope()

  constructor(
    private readonly game: HostedGame,
    private readonly table: MatchTable,
  ) {
    const isHurried = table.paced(1) === 0
    this.clocks = new SeatClocks(game.moveTime && isHurried ? { moveTime: UNHURRIED } : game, table.seats, table.clock)
  }

  begin(opening: Opening): void {
    const step = this.game.referee.start(this.table.seats, this.table.random, opening)
    this.take({ ...step, isFresh: true, events: [['event', 'newgame'], ...(step.events ?? [])] })
  }

  /** Makes a move; undefined when it is not legal, else the reply. */
  move(seat: number, move: string): object | undefined {
    const { referee } = this.game
    const aside = this.outcome ? undefined : referee.aside?.(this.state, seat, move)
    if (aside) {
      this.state = aside.state
      this.table.changed({})
      return aside.reply ?? { ok: true }
    }
    if (this.outcome || this.isPaused) return undefined
    if (!referee.legal(this.state, seat).includes(move) && !referee.allows?.(this.state, seat, move)) return undefined
    const step = referee.apply(this.state, seat, move, this.table.random)
    this.moves++
    this.earlier = [...this.earlier.slice(-KEPT_MOVES), { state: this.state, mover: seat }]
    if (this.drawOfferer !== seat) this.drawOfferer = undefined
    this.take(step, seat)
    return step.reply ?? { ok: true }
  }

  /** Takes back the last move, or the seat's last with all that followed; false when there is none. */
  undo(seat?: number): boolean {
    const at = this.earlier.findLastIndex(({ mover }) => mover === (seat ?? mover))
    if (at < 0) return false
    this.take({ state: this.earlier.splice(at)[0]!.state, isFresh: true })
    return true
  }

  resign(seat: number, reason = '{Game_resigned}'): void {
    this.finish({ winners: this.seatsWhere(other => other !== seat), reason })
  }

  /** Offers a draw, or answers the other side's offer. */
  draw(seat: number, isWanted: boolean): void {
    const other = 1 - seat
    const isAsked = this.drawOfferer === other
    if (isWanted && (isAsked || (this.table.isRobot(other) && this.moves >= LONG_GAME))) {
      this.finish({ winners: [], reason: '{Game_agreed}' })
      return
    }
    const declined = isWanted ? this.table.isRobot(other) && seat : isAsked && other
    this.drawOfferer = isWanted && declined === false ? seat : undefined
    this.table.changed({ events: declined === false ? [] : [['toast', '{Game_drawdeclined}', declined]] })
  }

  /** Sets the timers of the turn; again when a robot has taken a person's seat. */
  awaitMoves(): void {
    if (this.isPaused || this.outcome) return
    const { clock, random } = this.table
    this.stop()
    for (const seat of this.waiting) {
      const play = () => this.move(seat, robotMove(this.game.referee, this.state, seat, random))
      const remaining = this.clocks.remaining(seat)
      if (this.table.isRobot(seat)) this.turn.after(clock, this.table.paced(between(random, 700, 1600)), play)
      if (remaining === undefined) continue
      this.turn.after(clock, remaining, this.game.time ? () => this.resign(seat, '{Game_timeisup}') : play)
    }
  }

  /** What everybody sees; with a seat, what that seat alone sees. */
  records(seat?: number): Records {
    const { referee, resignBy, hasDraws } = this.game
    const told = referee.records(this.state, seat)
    // Closed where they were asked: a seat's empty `move` would cancel the next game's public one.
    const closed = this.outcome ? QUESTIONS.filter(name => name in told) : []
    const own: Records = { ...told, ...Object.fromEntries(closed.map(name => [name, ''])) }
    if (seat !== undefined) {
      if (this.outcome) return own
      const mayOffer = this.waiting.includes(seat) && this.drawOfferer === undefined
      const draw = this.drawOfferer === 1 - seat ? 'accept' : mayOffer ? 1 : ''
      return { ...own, ...(resignBy === 'resign' && { resign: 1 }), ...(hasDraws && { draw }) }
    }
    const { timers } = this.clocks
    if (this.outcome) return { ...own, state: 'finished', waiting: '', arrows: '', timers }
    const waiting = this.waiting.join('')
    return {
      state: 'play',
      ...own,
      waiting: own.waiting ?? waiting,
      arrows: own.arrows ?? waiting,
      timers,
      ...(resignBy === 'giveup' && { giveup: '1,1' }),
    }
  }

  stop(): void {
    this.turn.end()
    this.turn = new Scope()
  }

  private take(step: Step<unknown>, mover?: number): void {
    const { referee } = this.game
    const { clock, random } = this.table
    this.stop()
    this.state = step.state
    this.isPaused = step.pause !== undefined
    this.waiting = this.isPaused ? [] : this.seatsWhere(seat => referee.legal(step.state, seat).length > 0)
    this.clocks.run(this.waiting, mover)
    if (step.pause !== undefined) {
      this.turn.after(clock, this.table.paced(step.pause), () =>
        this.take(referee.resume?.(this.state, random) ?? { state: this.state }),
      )
    } else if (this.waiting.length === 0) this.outcome = referee.outcome(step.state)
    this.awaitMoves()
    this.table.changed(step, mover)
  }

  private finish(outcome: Outcome): void {
    this.stop()
    this.outcome = outcome
    this.clocks.run([])
    this.table.changed({ isFresh: true })
  }

  private seatsWhere(isMeant: (seat: number) => boolean): number[] {
    return Array.from({ length: this.table.seats }, (_, seat) => seat).filter(isMeant)
  }
}
