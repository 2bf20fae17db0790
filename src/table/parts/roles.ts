import { env } from '../../base/env'
import { isHallPayer } from '../../core/me/payments'
import { core } from '../../core/state'
import { isMe } from '../../gate/session'
import type { Game } from '../game'

/** What the user is at this table, and may do. */
export class Roles {
  constructor(private readonly table: Pick<Game, 'info' | 'seats' | 'solo' | 'isSolo'>) {}

  get isAdmin(): boolean {
    return this.table.isSolo || this.table.info.gameInfo.admins.some(isMe)
  }

  get isFounder(): boolean {
    return env.SOLO || isMe(this.table.info.founder?.id)
  }

  get isTeacher(): boolean {
    return env.SOLO || isMe(this.table.info.gameInfo.teacher)
  }

  checkTeacher(id: string | undefined): boolean {
    return env.SOLO || (!!id && this.table.info.gameInfo.teacher === id)
  }

  /** The user acts for all seats: as the operator, or as a director who does not play. */
  get canOperate(): boolean {
    const { info, seats, solo } = this.table
    if (isMe(info.gameInfo.operator) || solo?.canOperate) return true
    return !seats.isPlayer && info.getTourid !== undefined && core.myTD.has(info.getTourid)
  }

  canHandle(seat: number): boolean {
    return this.canOperate || (seat >= 0 && seat === this.table.seats.myPlace)
  }

  canPlayfor(seat: number): boolean {
    const { manage } = this.table.info.gameInfo
    return this.canHandle(seat) || manage === '*' || manage === String(seat)
  }

  get isPayer(): boolean {
    return isHallPayer(this.table.info.gameInfo.hall)
  }
}
