import type { Clock } from '../../src/base/clock'
import type { HostedGame } from './referee'

/** The time that each seat has, for the game or for a move. */
export class SeatClocks {
  private readonly left: number[]
  /** When the time of each thinking seat runs out. */
  private readonly deadlines = new Map<number, number>()

  constructor(
    private readonly game: Pick<HostedGame, 'time' | 'moveTime'>,
    seats: number,
    private readonly clock: Clock,
  ) {
    this.left = Array.from({ length: seats }, () => (game.time?.total ?? game.moveTime ?? 0) * 1000)
  }

  /** Only the clocks of these seats run from now on. */
  run(seats: readonly number[], mover?: number): void {
    const { time, moveTime } = this.game
    if (!time && !moveTime) return
    const now = this.clock.now()
    for (const [seat, deadline] of this.deadlines) {
      if (seats.includes(seat) && seat !== mover) continue
      this.deadlines.delete(seat)
      if (time) this.left[seat] = Math.max(0, deadline - now) + (seat === mover ? time.addon * 1000 : 0)
    }
    for (const seat of seats) if (!this.deadlines.has(seat)) this.deadlines.set(seat, now + this.left[seat]!)
  }

  /** Milliseconds until the seat's time is over; undefined while its clock stands. */
  remaining(seat: number): number | undefined {
    const deadline = this.deadlines.get(seat)
    return deadline && deadline - this.clock.now()
  }

  /** `-1767000090000,300000`: a running clock names its end, a stopped one what is left. */
  get timers(): string {
    const stopped = (left: number) => (this.game.time ? String(left) : '')
    return this.left
      .map((left, seat) => (this.deadlines.has(seat) ? `-${this.deadlines.get(seat)}` : stopped(left)))
      .join(',')
  }
}
