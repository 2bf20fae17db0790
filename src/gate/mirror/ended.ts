import type { End } from '../../base/scope'
import type { Tools } from '../tools'

/** The service's words for a topic that is not to be had, or no longer. */
export const ENDS = new Set(['DONE', 'NOTFOUND', 'DENIED'])

interface EndedTopic {
  event: string
  /** How often it was asked for again. */
  attempts: number
  /** The end that the holders were told of last. */
  delivered: string | undefined
  stopRetry: End | undefined
}

export interface EndedRules {
  isHeld(topic: string): boolean
  ask(topic: string): void
  /** The gate says so only because it is not ready yet: the reason, for the log. */
  tooEarly(event: string): string | undefined
}

/** Topics that ended while somebody holds them. They are asked for again, in growing pauses: tables do reopen. */
export class EndedTopics {
  private readonly topics = new Map<string, EndedTopic>()

  constructor(
    private readonly tools: Tools,
    private readonly rules: EndedRules,
  ) {}

  has(topic: string): boolean {
    return this.topics.has(topic)
  }

  /** The end that was told to the holders. */
  deliveredEvent(topic: string): string | undefined {
    return this.topics.get(topic)?.delivered
  }

  /** Notes an end and says whether the holders are to hear of it. */
  add(topic: string, event: string): boolean {
    if (!this.rules.isHeld(topic)) {
      this.clear(topic)
      return true
    }
    const ended: EndedTopic = this.topics.get(topic) ?? {
      event,
      attempts: 0,
      delivered: undefined,
      stopRetry: undefined,
    }
    this.topics.set(topic, ended)
    ended.event = event
    const tooEarly = this.rules.tooEarly(event)
    if (tooEarly && ended.attempts === 0)
      this.tools.journal.note(`${topic} ${event} ${tooEarly} — withheld, asking again`)
    this.retryLater(topic, ended, tooEarly !== undefined)
    if (tooEarly || event === ended.delivered) return false
    ended.delivered = event
    return true
  }

  /** The topic is there again; says so in the log. */
  back(topic: string): boolean {
    const ended = this.topics.get(topic)
    if (!ended) return false
    const never = ended.delivered ? '' : ', never delivered'
    const retries = `${ended.attempts} ${ended.attempts === 1 ? 'retry' : 'retries'}`
    this.tools.journal.note(`${topic} is back (was ${ended.event}${never}, ${retries})`)
    this.clear(topic)
    return true
  }

  clear(topic: string): void {
    this.topics.get(topic)?.stopRetry?.()
    this.topics.delete(topic)
  }

  clearAll(): void {
    for (const topic of [...this.topics.keys()]) this.clear(topic)
  }

  /** Asks at once, with the pauses beginning anew. */
  retryNow(topic: string): void {
    const ended = this.topics.get(topic)
    if (!ended) return
    ended.attempts = 0
    this.retry(topic)
  }

  /** What was refused may be allowed to another user. */
  retryDenied(): void {
    for (const [topic, ended] of [...this.topics]) if (ended.event === 'DENIED') this.retryNow(topic)
  }

  private retryLater(topic: string, ended: EndedTopic, soon: boolean): void {
    ended.stopRetry?.()
    if (!soon && !this.tools.settings.endedRetry) return
    const growing = Math.min(this.tools.settings.endedRetryMaxMs, 1000 * 2 ** Math.min(ended.attempts, 10))
    ended.attempts++
    ended.stopRetry = this.tools.clock.after(soon ? 1000 : growing, () => this.retry(topic))
  }

  private retry(topic: string): void {
    if (this.rules.isHeld(topic)) this.rules.ask(topic)
    else this.clear(topic)
  }
}
