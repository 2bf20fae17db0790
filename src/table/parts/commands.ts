import type { Scope } from '../../base/scope'
import { payByCommand } from '../../core/commands/pay-once'
import { Entrance } from '../../core/entering'
import { commandLine, encoded, formText } from '../../gate/protocol/command-line'
import { isRefusal, mayBeDone } from '../../gate/reply'
import type { Reply, SendOptions } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { askConfirm } from '../../runtime/kit/windows'
import type { Game } from '../game'

export type CommandData = string | number | Readonly<Record<string, unknown>> | undefined

/** Their replies raise no notice: whoever sends them looks after that. */
const QUIET = new Set([
  ...['move', 'check', 'leave', 'sitrobots', 'sitrobot', 'dealset', 'professor'],
  ...['livekit_gettoken', 'getopsecret', 'livekit_publish', 'convchange'],
])

/** Moves after which the turn goes on: a roll, a step, a question about the position. */
const STEPS = /^(?:dropit|movenode|notree|checkposition|wrongset|prechoice)\b/

/** The number 0 is no data: a seat goes as text. */
function dataText(data: CommandData): string {
  if (typeof data !== 'object') return data ? String(data) : ''
  return data.serverstr ? String(data.serverstr) : formText(data)
}

export interface TableOptions extends SendOptions {
  /** A solo table keeps its commands to itself; this one is the service's all the same. */
  toService?: boolean
  /** The moment that the command belongs to. Unless told otherwise a move belongs to the latest offer, all else to the table. */
  within?: Scope | undefined
}

/** What the user does at the table, on its way to the service. */
export class Commands {
  constructor(
    private readonly table: Pick<Game, 'item' | 'solo' | 'isSolo' | 'DONE' | 'turn' | 'moments' | 'scope' | 'info'>,
  ) {}

  /** 'type=move item=31 data="12-28"' */
  mkserver(command: string, data?: CommandData): string {
    const text = dataText(data)
    return commandLine(command || 'move', { item: this.table.item, data: text ? encoded(text) : undefined })
  }

  /**
   * Sends what the user does here: `send('move', '12-28')`. A solo table gives no reply, and neither does an offer that
   * ended before the move was answered: the records have told what became of it.
   */
  async send(
    command: string,
    data?: CommandData,
    { toService, within, shows, patienceMs }: TableOptions = {},
  ): Promise<Reply | undefined> {
    const { turn, isSolo, DONE, moments, scope } = this.table
    const name = command || 'move'
    // To leave outlives the table.
    const moment = within ?? (name === 'move' ? moments.offer() : name === 'leave' ? undefined : scope)
    // What belongs to the table answers no turn: who buys chips or sits out is still awaited.
    const isMove = name === 'move' && !toService && moment !== scope
    const answered = isMove && !STEPS.test(dataText(data)) ? turn.moveSent() : undefined
    if (isSolo && !toService) {
      answered?.(false)
      return void this.soloMove(name, data)
    }
    const reply = DONE
      ? { ok: false, errcode: 'gamenotfound' }
      : await wsGate.sendPlay(this.mkserver(name, data), {
          shows: shows ?? (QUIET.has(name) ? 'nothing' : undefined),
          within: moment,
          patienceMs,
        })
    const isOver = isMove && moment?.ended && mayBeDone(reply)
    answered?.(!isOver && isRefusal(reply))
    return isOver ? undefined : reply
  }

  soloMove(command: string, data?: unknown): void {
    this.table.solo?.move(command, data)
  }

  /** Sends what costs money, `what` it is for, and shows the reply. */
  pay(what: string, command: string, data?: CommandData, before?: object): Promise<Reply> {
    return payByCommand(
      { what, within: this.table.scope, before },
      async how => (await this.send(command, data, how)) ?? {},
    )
  }

  doReentry(): void {
    const { item, moments, info } = this.table
    if (!info.getTourid) return
    void new Entrance(info.getTourid, moments.game).enter({ as: 'loser', table: item })
  }

  async doezd(): Promise<void> {
    const within = this.table.moments.offer()
    if (await askConfirm('🎯 {Doezd}?', within)) await this.send('move', 'doezd', { within })
  }
}
