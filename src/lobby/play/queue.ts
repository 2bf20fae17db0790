import { sleep } from '../../base/clock'
import { log } from '../../base/log'
import { place } from '../../base/place'
import { slot } from '../../base/slots'
import { type EditSchema, edit } from '../../forms/tools'
import { commandLine, encoded } from '../../gate/protocol/command-line'
import { recordOf, textOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { session } from '../../gate/session'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { type Definition, readDefinition, UNNAMED } from './definition'
import { adjustCount } from './queue-texts'
import { type PlayOptions, Reger } from './reger'

const PATIENCE_MS = 2000

/**
 * A waiting list of the service, which seats those in it. A click shows its effect at once; the service's records have
 * the last word.
 */
export class Queue extends Reger {
  /** How many wait: "3", "3+1"; empty for nobody. */
  count = ''
  /** The user waits here, as far as this page knows. */
  isreged = false
  waitest: unknown
  /** When the next table starts, by the service's clock. */
  timestart = ''
  private isWatched = false
  private subId: Subscription | undefined
  /** The form of the user's own wishes for this queue. */
  private options: EditSchema | undefined

  constructor(
    id: string,
    params: Definition,
    private readonly changed: (queue: Queue) => void,
  ) {
    super(id, params)
  }

  override update(params?: Definition): void {
    super.update(params)
    this.changed(this)
  }

  /** The queue's topic is held while its tile is in sight, and while the user waits in it. */
  subscribe(isWatched = this.isWatched): void {
    this.isWatched = isWatched
    if (isWatched || this.isreged) {
      this.subId ??= wsGate.subscribe(`reger_${this.id}`, (value, record) => this.parser(value, record))
      return
    }
    this.subId?.release()
    this.subId = undefined
    this.timestart = ''
  }

  reg(on: boolean): void {
    if (on === this.isreged) return
    this.isreged = on
    this.subscribe()
    this.changed(this)
  }

  setCount(text: string | undefined): void {
    this.count = text === '0' ? '' : (text ?? '')
    this.changed(this)
  }

  async click({ team }: PlayOptions = {}): Promise<void> {
    if (this.isBarred()) return
    // Whoever has spent their crells meanwhile may still leave.
    if (!this.isreged) {
      if (!(await this.admits(team))) return
      // Whoever has signed in for it may have waited here already, and did not press to leave.
      if (this.isreged) return
    }
    const { execute, instant, creategame } = this.params
    if (execute) return this.runAction(team)
    const before = this.count
    const isToggle = !instant && !creategame
    if (isToggle) {
      this.reg(!this.isreged)
      this.setCount(adjustCount(before, this.isreged))
    }
    if (this.isreged || !isToggle) void slot('askPushPermission')?.(creategame ? 'create table' : 'auto-match')
    const command = commandLine('reg', { reger: this.id, on: isToggle ? this.isreged : undefined })
    const reply = await Promise.race([wsGate.sendPlay(command, { patienceMs: PATIENCE_MS }), sleep(PATIENCE_MS)])
    if (reply && !isRefusal(reply)) return
    this.reg(session.isReged(this.id))
    this.setCount(textOf(recordOf(reply).count) ?? before)
  }

  /** Lets the user say which games of this queue suit them. */
  async editSettings(): Promise<void> {
    if (!(Number(this.id) > 0) || !session.uid) return
    const from = place()
    const ask = (type: string) => wsGate.sendPlay(commandLine(type, { reger: this.id }))
    if (!this.options) {
      const { ok: _, error, failure, word, ...schema } = await ask('getregeroptions')
      if (error || failure || word !== undefined || Object.keys(schema).length === 0) return
      this.options = schema as EditSchema
    }
    const known = await ask('getmyregersettings')
    // An empty form would take the place of the settings that did not come.
    if (isRefusal(known) || from.ended) return
    const mine = textOf(recordOf(known.reply)[this.id]) ?? ''
    await edit(this.options, {
      picture: this.picture,
      title: this.title,
      // A value may itself hold blanks, as "3+2 bronstein" does.
      values: Object.fromEntries(mine.split(/ (?=[^ =]+=)/).map(pair => pair.trim().split(/=(.*)/))),
      okbutton: '{Store}',
      maxWidth: '35em',
      send: async ({ submit: _submit, ...result }) => {
        const pairs = Object.entries(result).map(([name, value]) => ` ${name}=${value}`)
        const data = encoded(pairs.join(''))
        return !isRefusal(await wsGate.sendPlay(commandLine('setmyregersettings', { reger: this.id, data })))
      },
    })
  }

  private parser(value: unknown, record: string | null): void {
    const text = textOf(value) ?? ''
    // The service's list of queues also holds the user's tournaments.
    if (record === 'DONE' && this.params === UNNAMED) this.reg(false)
    else if (record === 'info' || record === 'full') {
      const params = readQueue(value)
      if (params) this.update(params)
    } else if (record === 'c' && text) {
      // "+4": four wait, the user among them.
      if (/^[+-]/.test(text)) this.reg(text.startsWith('+'))
      this.setCount(text.replace(/^[+-]/, ''))
    } else if (record === 'waitest') this.waitest = value
    else if (record === 'timestart') this.timestart = Number(text) ? text : ''
    this.changed(this)
  }
}

export function readQueue(value: unknown): Definition | undefined {
  if (!value || value === 'NOTFOUND') return undefined
  const params = readDefinition(value)
  if (!params) log(`BAD REGER: ${JSON.stringify(value)}`)
  return params
}
