import type { Clock } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { place } from '../../base/place'
import type { End } from '../../base/scope'
import { checkMS } from '../../base/time'
import { flagOf, numberOf, textOf } from '../../gate/read'
import type { Reply } from '../../gate/types'

/** Where the user wants to be taken: the command that asks, and the event that it is about. */
export interface Jump {
  request?: string
  event?: string | number
}

export interface JumpWorld {
  clock: Clock
  ask(request: string): Promise<Reply>
  /** The user sits at a table already. */
  isBusy(): boolean
  isReged(event: string): boolean
  isPlaced(event: string): boolean
  currentPlace(): string | null
  go(place: string): void
}

const FIRST_MS = 3000
const LATER_MS = 4000
const MAX_REPEATS = 10
const LONGEST_WAIT = 60_000

/** Asks the service where to go until it names a table: the next round of a tournament may take its time. */
export class AutoJump {
  private jump: Jump | undefined
  private repeats = 0
  private cancel: End | undefined

  constructor(private readonly world: JumpWorld) {}

  /** Starts asking; without a jump, stops. */
  set = (jump?: Jump): void => {
    this.cancel?.()
    this.cancel = undefined
    this.jump = jump
    this.repeats = 0
    if (!jump) return
    log(`Preparing auto jump to ${jump.request}`)
    place().add(() => this.jump === jump && this.set())
    this.plan(FIRST_MS)
  }

  private plan(ms: number): void {
    this.cancel = this.world.clock.after(ms, () => void this.make())
  }

  private async make(): Promise<void> {
    const { jump, world } = this
    if (!jump?.request) return
    const event = String(jump.event ?? '')
    if (world.isBusy()) return log('Jump canceled (my tables)')
    if (world.isReged(event)) return log('Jump canceled because I am in event')
    const reply = await world.ask(jump.request)
    // Another jump, or none, may have been asked for meanwhile.
    if (reply.failure || this.jump !== jump) return
    const item = textOf(reply.item)
    if (item && item !== world.currentPlace()) world.go(item)
    if (!flagOf(reply.wait) && !reply.wakeuptime) return
    if (world.isPlaced(event) || world.isReged(event) || flagOf(reply.participant)) return
    this.repeats++
    if (this.repeats <= MAX_REPEATS) this.plan(this.delayFor(reply.wakeuptime))
  }

  private delayFor(wakeuptime: unknown): number {
    const plain = this.repeats < 5 ? FIRST_MS : LATER_MS
    const time = numberOf(wakeuptime)
    if (!time) return plain
    const wait = checkMS(time) + env.TIMESERVERDIFF - this.world.clock.now() + 1000
    return wait > 0 && wait <= LONGEST_WAIT ? wait : plain
  }
}
