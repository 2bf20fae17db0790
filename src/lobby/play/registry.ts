import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { Scope } from '../../base/scope'
import { showResponse } from '../../core/commands/show-response'
import { followLine } from '../../core/follow-record'
import { commandLine } from '../../gate/protocol/command-line'
import { mapOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { markWaiting } from '../manager/play-button'
import { catalogue } from './catalogue'
import { UNNAMED } from './definition'
import { FIXED_HALLS, hallOf } from './halls'
import { Queue, readQueue } from './queue'
import { TableEntry } from './table-entry'
import { WaitingWindow } from './waiting-window'

/** All halls with their games and queues, kept as the service tells of them. A queue, once known, stays. */
export class Registry {
  readonly queues = new Map<string, Queue>()
  /** Hears that something of a queue has changed. */
  onchange: (() => void) | undefined
  /** The service has not yet told which queues there are. */
  isAwaited = !env.OZVENA
  private readonly waiting = new WaitingWindow(id => this.queues.get(id)?.title)

  constructor() {
    for (const id of FIXED_HALLS) hallOf(id)
    for (const record of catalogue()) new TableEntry(record).update()
    wsGate.addParser('reply_reg', value => this.refused(recordOf(value)))
    this.followEstimates()
    Bus.on(['regerschanged', 'loggedout'], () => this.regersChanged())
    Bus.on('guestleaves', () => this.leaveAll())
    if (!env.OZVENA) wsGate.subscribe('regerdefine', (value, id) => this.set(id, value))
    this.regersChanged()
  }

  /** Where the user waits for a seat. Their tournaments, which the service lists beside the queues, get no name here. */
  private get awaited(): Queue[] {
    return [...this.queues.values()].filter(({ isreged, params }) => isreged && params !== UNNAMED)
  }

  private leaveAll(): void {
    for (const { id } of this.awaited)
      void wsGate.sendPlay(commandLine('reg', { reger: id, on: false }), { shows: 'nothing' })
  }

  /** The service may keep its last estimate. Told again, to a new page or on a new line, it is for those who still wait. */
  private followEstimates(): void {
    let isLineNew = false
    followLine(
      new Scope(),
      () => (isLineNew = true),
      () => (isLineNew = false),
    )
    wsGate.subscribePrivate('regeta', (value, _, { type }) => {
      const isAgain = isLineNew || type === 'snapshot'
      if (!isAgain || session.isReged(textOf(recordOf(value).reger) ?? '')) this.waiting.onRegEta(value)
    })
  }

  private set(id: string | null, value: unknown): void {
    this.isAwaited = false
    this.onchange?.()
    const params = id && id !== 'DONE' && id !== 'NOTFOUND' && readQueue(value)
    if (!id || !params) return
    const known = this.queues.get(id)
    const queue = known ?? this.create(id, params)
    queue.update(params)
    if (!known) queue.reg(session.isReged(id))
  }

  private create(id: string, params: Queue['params']): Queue {
    let wasReged = false
    const queue = new Queue(id, params, ({ isreged }) => {
      if (wasReged && !isreged) this.waiting.removeWaitingReg(id)
      wasReged = isreged
      this.waiting.nameChanged(id)
      markWaiting(this.awaited.length > 0)
      this.onchange?.()
    })
    this.queues.set(id, queue)
    return queue
  }

  private regersChanged(): void {
    for (const id of mapOf(session.dynamic.regers).keys()) if (!this.queues.has(id)) this.create(id, UNNAMED)
    for (const [id, queue] of this.queues) {
      queue.reg(session.isReged(id))
      // An estimate may have been on its way while the user left.
      if (!queue.isreged) this.waiting.removeWaitingReg(id)
    }
  }

  private refused({ id, count, error }: Readonly<Record<string, unknown>>): void {
    const queue = this.queues.get(textOf(id) ?? '')
    queue?.setCount(textOf(count))
    queue?.reg(false)
    if (error) showResponse({ error: textOf(error) })
  }
}
