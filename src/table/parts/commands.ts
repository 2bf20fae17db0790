import { encodeText } from '../../base/text'
import type { Reply } from '../../core/commands/commands'
import { wsGate } from '../../gate/ws-gate'
import { askConfirm } from '../../runtime/kit/windows'
import type { Game } from '../game'
import { readFields } from '../records'

export type CommandData = string | number | Readonly<Record<string, unknown>> | undefined

/** Their replies raise no notice: whoever sends them looks after that. */
const QUIET = new Set([
  ...['move', 'check', 'leave', 'sitrobots', 'sitrobot', 'dealset', 'professor'],
  ...['livekit_gettoken', 'getopsecret', 'livekit_publish', 'convchange'],
])

/** The service said no, or the command did not get there. A solo table gives no reply and refuses nothing. */
export const isRefusal = (reply: Reply | undefined): boolean =>
  reply !== undefined && (reply.ok === false || Boolean(reply.error || reply.errcode))

/** A record is written " plno=`2`". The number 0 is no data: a seat goes as text. */
function dataText(data: CommandData): string {
  if (typeof data !== 'object') return data ? String(data) : ''
  if (data.serverstr) return String(data.serverstr)
  return Object.entries(data)
    .map(([key, value]) => ` ${key}=\`${String(value).replaceAll('`', '')}\``)
    .join('')
}

/** What the user does at the table, on its way to the service. */
export class Commands {
  constructor(private readonly table: Pick<Game, 'item' | 'solo' | 'isSolo' | 'DONE' | 'turn' | 'vgame'>) {}

  /** 'type=move item=31 data="12-28"' */
  mkserver(command: string, data?: CommandData): string {
    const text = dataText(data)
    const dataPart = text && ` data="${encodeText(text)}"`
    return `type=${command || 'move'} item=${this.table.item}${dataPart}`
  }

  async send(command: string, data?: CommandData): Promise<Reply | undefined> {
    const { turn, isSolo } = this.table
    const isMove = !command || command === 'move'
    const takeBack = isMove ? turn.moveSent() : undefined
    if (isSolo) return void this.soloMove(command || 'move', data)
    const reply = await this.sendToService(command, data)
    if (isRefusal(reply)) takeBack?.()
    return reply
  }

  /** Also from a solo table. */
  async sendToService(command: string, data?: CommandData): Promise<Reply | undefined> {
    if (this.table.DONE) return { ok: false, errcode: 'gamenotfound' }
    const reply = await wsGate.play(this.mkserver(command, data), false, { quiet: QUIET.has(command || 'move') })
    // False: nobody is signed in, and nothing went out.
    if (reply === false) return { ok: false }
    // The service may also answer with a bare word.
    return readFields(reply) ?? (reply ? {} : undefined)
  }

  sendMove(data: CommandData): Promise<Reply | undefined> {
    return this.send('move', data)
  }

  /** Takes the offer of moves off the table at once, without waiting for the service to do so. */
  dropMove(data: CommandData): Promise<Reply | undefined> {
    this.table.vgame.route({ move: '' })
    return this.sendMove(data)
  }

  soloMove(command: string, data?: unknown): void {
    this.table.solo?.move(command, data)
  }

  doReentry(): void {
    void this.sendMove('reentry')
  }

  async doezd(): Promise<void> {
    if (await askConfirm('🎯 {Doezd}?')) await this.sendMove('doezd')
  }
}
