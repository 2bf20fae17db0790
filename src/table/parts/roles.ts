import { env } from '../../base/env'
import { isHallPayer } from '../../core/me/payments'
import { core } from '../../core/state'
import { isMe } from '../../gate/session'
import type { Game } from '../game'

/** What the user may see and do follows from this. */
export interface Rights {
  /** -1: none. */
  readonly seat: number
  /** Acts for all seats. */
  readonly operates: boolean
  /** As the operator whom the table names. */
  readonly isOperator: boolean
  readonly directs: boolean
  readonly teaches: boolean
  /** The table lets the user see all hands. */
  readonly watches: boolean
}

/** A private part of the topic is a seat's, "kibi" for all hands, or something else. */
const isSeat = (part: string) => /^\d$/.test(part)
/** What the service asks of a seat. A watcher may be shown the seat's cards, and has nothing to answer. */
const OFFERS = /^(?:(?:open)?move|bidbox|claim|dialog|inquiry|resign|draw)$/

const NONE: Rights = { seat: -1, operates: false, isOperator: false, directs: false, teaches: false, watches: false }

/**
 * What the user is at this table, and may do. Whoever holds something that depends on it has the method
 * `onrightschanged` and judges it again there.
 */
export class Roles {
  private rights = NONE

  constructor(private readonly game: Game) {}

  /** Follows whatever may have changed the user's rights, and tells the table when it has. */
  check(): void {
    const { game, rights: former } = this
    const { seats, kibitz, operating } = game
    const rights: Rights = {
      seat: seats.myPlace,
      operates: this.canOperate,
      isOperator: this.isOperator,
      directs: operating.isDirector,
      teaches: this.isTeacher,
      watches: kibitz.canKibi && !seats.isRealPlayer,
    }
    if (JSON.stringify(rights) === JSON.stringify(former)) return
    this.rights = rights
    if (!game.isSolo) game.vgame.privateParts.close(part => this.hasLost(part, former))
    for (const owner of game.owners) owner.onrightschanged?.(former)
    if (!game.isSolo) game.vgame.privateParts.retell()
  }

  /** Whether a private part of the table's topic is for the user: who plays sees no hands but their own. */
  mayHear(part: string, record = ''): boolean {
    const { seats, isSolo } = this.game
    if (isSolo) return true
    if (isSeat(part) && (seats.isRealPlayer || OFFERS.test(record))) return this.isOwn(part)
    return !seats.isRealPlayer || part !== 'kibi'
  }

  isOwn(part: string): boolean {
    return isSeat(part) && this.canPlayfor(Number(part))
  }

  /** What a watcher is told is the service's choice, but what they were told as somebody else ends with that. */
  private hasLost(part: string, { seat, operates, watches }: Rights): boolean {
    if (!this.mayHear(part)) return true
    if (part === 'kibi') return watches && !this.rights.watches
    return isSeat(part) && !this.isOwn(part) && (operates || part === String(seat))
  }

  get isAdmin(): boolean {
    return this.game.isSolo || this.game.info.gameInfo.admins.some(isMe)
  }

  /** A tournament brings its own deals. */
  get choosesDeals(): boolean {
    return this.isFounder && !this.game.info.gameInfo.tour
  }

  get isFounder(): boolean {
    return env.SOLO || isMe(this.game.info.founder?.id)
  }

  get isTeacher(): boolean {
    return env.SOLO || isMe(this.game.info.gameInfo.teacher)
  }

  checkTeacher(id: string | undefined): boolean {
    return env.SOLO || (!!id && this.game.info.gameInfo.teacher === id)
  }

  get isOperator(): boolean {
    return isMe(this.game.info.gameInfo.operator)
  }

  /** The user acts for all seats: as the operator, or as a director who does not play. */
  get canOperate(): boolean {
    const { info, seats, solo } = this.game
    if (this.isOperator || solo?.canOperate) return true
    return !seats.isPlayer && info.getTourid !== undefined && core.myTD.has(info.getTourid)
  }

  canHandle(seat: number): boolean {
    return this.canOperate || (seat >= 0 && seat === this.game.seats.myPlace)
  }

  canPlayfor(seat: number): boolean {
    return this.canOperate || this.playsOn(seat)
  }

  /** The seat is the user's own, or they play for whoever sits there. */
  playsOn(seat: number): boolean {
    const { manage } = this.game.info.gameInfo
    return (seat >= 0 && seat === this.game.seats.myPlace) || manage === '*' || manage === String(seat)
  }

  get isPayer(): boolean {
    return isHallPayer(this.game.info.gameInfo.hall)
  }
}
