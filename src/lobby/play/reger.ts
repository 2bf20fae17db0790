import { env } from '../../base/env'
import { fastUUID } from '../../base/identity'
import { coreParams } from '../../base/params'
import { isHallPayer } from '../../core/me/payments'
import { askForName, checkAuth, mayReview } from '../../core/me/sign-in'
import { core } from '../../core/state'
import type { User } from '../../core/users/user'
import type { Fields } from '../../gate/protocol/command-line'
import { isGuest, session } from '../../gate/session'
import { execute } from '../../runtime/actions/execute'
import { loadModule } from '../../runtime/modules/loader'
import { type Definition, isFeeDue } from './definition'
import { type Hall, hallOf } from './halls'

/** Where a game is asked for. */
export interface PlayOptions {
  team?: User | undefined
  /** "room_9" */
  room_id?: string | undefined
  /** Command text of a company that plays on. */
  _extra?: Fields
}

/** A way into a game: a queue of the service, or a table of the user's own. */
export abstract class Reger {
  readonly uniq = `uniq${fastUUID()}`
  hall: Hall | undefined
  private sortorder = 0

  /** `id` is the queue's; a table of one's own has none. */
  constructor(
    readonly id: string,
    public params: Definition,
  ) {}

  abstract click(options?: PlayOptions): Promise<void>

  get title(): string {
    return this.params.title
  }

  get picture(): string | undefined {
    return this.params.icon ?? this.hall?.icon
  }

  get active(): boolean {
    return this.params.active ?? !this.id
  }

  /** Its place among the tiles; -1 hides it, as it does all that costs money while a store reviews the app. */
  get order(): number {
    return this.params.fee && mayReview() ? -1 : this.sortorder
  }

  get makesTable(): boolean {
    return !this.id || this.params.creategame
  }

  get locked(): boolean {
    return this.isClosed || this.needsName
  }

  /** A click does nothing. */
  get isClosed(): boolean {
    return this.params.accessloot && !env.DEBUG
  }

  private get needsName(): boolean {
    return this.params.noguests && isGuest()
  }

  /** Takes a definition, and the place in a hall that it names. An edition with one hall has no place for others. */
  update(params = this.params): void {
    this.params = params
    this.sortorder = params.sortorder ?? this.sortorder
    const { onehall } = coreParams()
    const hall = params.hallid && (!onehall || onehall === params.hallid) ? hallOf(params.hallid) : undefined
    if (!hall || hall === this.hall) return
    this.hall?.members.delete(this)
    hall.members.add(this)
    this.hall = hall
  }

  /** Whether a click ends here; a guest is asked for the name that opens what is for members. */
  protected isBarred(): boolean {
    if (!this.isClosed && this.needsName) void askForName()
    return this.locked
  }

  /** Whether the user lacks the fee, and was shown how to get it. */
  protected askFeeIfNeeded(): boolean {
    const { fee, descr } = this.params
    if (!fee || !isFeeDue(fee, isHallPayer(this.hall?.id ?? ''), core.mycrells.value)) return false
    void loadModule('mods/pay').then(pay => pay?.askBuy({ what: fee, picture: this.picture, title: this.title, descr }))
    return true
  }

  /** Signs the user in, which a demonstration club does not ask, and sees to the fee; whether the click may go on. */
  protected async admits(team: User | undefined): Promise<boolean> {
    if (!team?.isDemoclub) {
      await checkAuth()
      if (!session.uid) return false
    }
    return !this.askFeeIfNeeded()
  }

  protected runAction(team: User | undefined): Promise<void> {
    const fields = Object.entries(this.params.record).filter(([name]) => !name.startsWith('__'))
    return execute(null, null, { team_id: team?.numericid, ...Object.fromEntries(fields) })
  }
}
