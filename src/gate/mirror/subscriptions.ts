import { isLocal, splitKey } from '../protocol/values'
import type { Tools } from '../tools'
import type { Change, Handler, Subscription } from '../types'
import { ENDS, EndedTopics } from './ended'
import { Handle } from './handle'
import type { Audience } from './listeners'
import { baseOf, type Mirror } from './mirror'

export interface SubscriptionHooks {
  ownId(): string | undefined
  /** Why an end is not to be believed yet. */
  tooEarly(event: string): string | undefined
  /** The service answered something. */
  answered(): void
}

/**
 * Which topics the page holds and what the gate says of them. Each is asked for once, however many hold it, and given
 * up with its last holder, unless the gate gave it on its own.
 */
export class Subscriptions {
  readonly ended: EndedTopics
  /** When each request went out that the gate has not answered yet. */
  readonly pending = new Map<string, number>()
  /** Everything below belongs to the present connection. */
  private readonly subscribed = new Set<string>()
  private readonly asked = new Set<string>()
  private readonly included = new Set<string>()
  private gateIncludes = false
  /** Released here, and the gate has not said so yet. */
  private readonly releasing = new Set<string>()
  /** Emptied and asked for again, without an answer yet. */
  private readonly awaiting = new Set<string>()
  private readonly askedAgain = new Set<string>()
  /** Records of a former connection that nobody held: readable until the topic comes anew. */
  private readonly stale = new Set<string>()
  /** How many of a topic's releases the gate has yet to answer. */
  private readonly unanswered = new Map<string, number>()

  constructor(
    private readonly tools: Tools,
    private readonly mirror: Mirror,
    private readonly audience: Audience,
    private readonly hooks: SubscriptionHooks,
  ) {
    this.ended = new EndedTopics(tools, {
      isHeld: topic => this.isHeld(topic),
      ask: topic => this.ask(topic),
      tooEarly: hooks.tooEarly,
    })
  }

  isSubscribed(topic: string): boolean {
    return this.subscribed.has(topic)
  }

  subscribe(spec: string, handler: Handler): Subscription {
    const [topic, minor] = splitKey(spec.trim())
    const isFirst = !this.isHeld(topic)
    const known = isLocal(topic) || (this.tools.wire.connected && this.subscribed.has(topic))
    const handle = new Handle(topic, minor || undefined, handler, this.mirror, this.audience, this.release)
    if (!isFirst || known) handle.startWith(this.replay(topic))
    this.audience.join(topic, handle)
    if (isFirst) {
      this.tools.timing.topicAsked(topic)
      if (!known) this.ask(topic)
    } else if (this.tools.wire.connected) {
      this.ended.retryNow(topic)
    }
    return handle
  }

  /** Has the gate send the topic's records anew; those in the mirror stay meanwhile. */
  refresh(topic: string): void {
    if (this.subscribed.has(topic) && !this.isGiven(topic)) this.askAgain(topic)
  }

  /** The socket is open: everything that is held is asked for again and will be rebuilt. */
  opened(): void {
    for (const topic of this.audience.heldTopics()) {
      // Private records come again with the sign-in; other local topics have no source but their writers.
      if (!isLocal(topic) || topic === '_me') this.mirror.empty(topic)
      if (isLocal(topic)) continue
      this.awaiting.add(topic)
      this.ask(topic)
    }
  }

  closed(): void {
    this.ended.clearAll()
    for (const topic of this.mirror.names()) if (!isLocal(topic) && !this.isHeld(topic)) this.stale.add(topic)
    const ofConnection = [this.subscribed, this.asked, this.included, this.releasing, this.awaiting, this.askedAgain]
    for (const set of [...ofConnection, this.pending, this.unanswered]) set.clear()
    this.gateIncludes = false
  }

  /** Takes a line "TOPIC <topic> <event>". */
  status(topic: string, event: string): void {
    this.pending.delete(topic)
    this.hooks.answered()
    if (event === 'INCLUDED') this.include(topic)
    else if (event === 'ALREADY') this.already(topic)
    else if (event === 'SUBSCRIBED') this.confirm(topic)
    else if (event !== 'PENDING') this.leave(topic, event)
  }

  private readonly release = (handle: Handle): void => {
    const { topic } = handle
    if (!this.audience.leave(topic, handle) || this.isHeld(topic) || this.isGiven(topic)) return
    for (const part of this.mirror.partsOf(topic)) {
      if (this.isHeld(part) || part === `user#${this.hooks.ownId()}`) continue
      this.mirror.drop(part)
      this.subscribed.delete(part)
      this.included.delete(part)
    }
    this.mirror.drop(topic)
    this.ended.clear(topic)
    for (const set of [this.subscribed, this.asked, this.stale, this.pending]) set.delete(topic)
    if (!this.tools.wire.connected || isLocal(topic)) return
    this.releasing.add(topic)
    this.giveUp(topic)
  }

  private isHeld(topic: string): boolean {
    return this.audience.holders(topic).length > 0
  }

  /** The gate subscribed the topic by itself, as it does with the signed-in user's own. */
  private isGiven(topic: string): boolean {
    if (this.gateIncludes) return this.included.has(topic)
    if (topic === `user_${this.hooks.ownId()}`) return this.subscribed.has(topic)
    return this.subscribed.has(topic) && !this.asked.has(topic)
  }

  private ask(topic: string): void {
    if (!this.tools.wire.connected || isLocal(topic)) return
    this.asked.add(topic)
    this.pending.set(topic, this.tools.clock.now())
    this.releasing.delete(topic)
    this.tools.wire.write(`SUBSCRIBE ${topic}`)
  }

  private giveUp(topic: string): void {
    this.unanswered.set(topic, (this.unanswered.get(topic) ?? 0) + 1)
    this.tools.wire.write(`UNSUBSCRIBE ${topic}`)
  }

  private replay(topic: string): Change[] {
    const changes: Change[] = this.mirror.entries(topic).map(([minor, value]) => ({ type: 'snapshot', minor, value }))
    const end = this.ended.deliveredEvent(topic)
    if (end && !topic.includes('#')) changes.push(doneChange(end))
    return changes
  }

  private include(topic: string): void {
    this.gateIncludes = true
    this.emptyIfStale(topic)
    this.ended.back(topic)
    this.included.add(topic)
    this.enter(topic)
    this.releasing.delete(topic)
  }

  private confirm(topic: string): void {
    // The answer to a request that a release has overtaken.
    if (this.releasing.has(topic)) {
      this.settle(topic)
      return
    }
    this.emptyIfStale(topic)
    this.tools.timing.topicConfirmed(topic)
    if (this.ended.back(topic)) this.mirror.empty(topic)
    this.enter(topic)
  }

  /** The gate will not send again what the mirror has just thrown away, so the topic is given up and asked for anew. */
  private already(topic: string): void {
    const isLost = this.awaiting.has(topic) && this.isHeld(topic)
    this.ended.back(topic)
    this.enter(topic)
    if (!isLost) return
    this.tools.journal.anomaly(
      'snapshot-lost',
      'a mirror was reset but the gate says already subscribed — topic re-requested',
      {
        topic,
      },
    )
    this.askAgain(topic)
  }

  private askAgain(topic: string): void {
    this.askedAgain.add(topic)
    this.giveUp(topic)
    this.ask(topic)
  }

  private leave(topic: string, event: string): void {
    this.included.delete(topic)
    if (ENDS.has(event)) this.end(topic, event)
    else if (event === 'UNSUBSCRIBED') this.unsubscribed(topic)
    this.closePart(topic)
  }

  /** The user no longer gets a private part of a topic that goes on: those who follow it must not keep what it held. */
  private closePart(part: string): void {
    const topic = baseOf(part)
    if (topic === undefined || !this.isHeld(topic) || this.isHeld(part)) return
    this.mirror.empty(part)
    this.audience.notify(part, { type: 'del', minor: null, value: null })
  }

  private end(topic: string, event: string): void {
    this.settle(topic)
    this.subscribed.delete(topic)
    for (const part of this.mirror.partsOf(topic)) {
      if (this.isHeld(part)) this.mirror.empty(part)
      else this.mirror.drop(part)
    }
    if (this.ended.add(topic, event) && !topic.includes('#')) this.audience.notify(topic, doneChange(event))
  }

  private unsubscribed(topic: string): void {
    this.subscribed.delete(topic)
    // The answer to an earlier release: the confirmation that follows it is overtaken as well.
    const left = (this.unanswered.get(topic) ?? 1) - 1
    if (left > 0) this.unanswered.set(topic, left)
    else this.unanswered.delete(topic)
    if (left === 0 && this.releasing.delete(topic) && !this.isHeld(topic)) this.mirror.drop(topic)
    if (this.askedAgain.has(topic)) return
    for (const part of this.mirror.partsOf(topic)) if (!this.isHeld(part)) this.mirror.drop(part)
  }

  private enter(topic: string): void {
    this.subscribed.add(topic)
    this.settle(topic)
    // A private part must be found when its topic is released, even before it has records.
    if (topic.includes('#')) this.mirror.records(topic)
  }

  private settle(topic: string): void {
    this.awaiting.delete(topic)
    this.askedAgain.delete(topic)
  }

  private emptyIfStale(topic: string): void {
    for (const each of [topic, ...this.mirror.partsOf(topic)]) if (this.stale.delete(each)) this.mirror.empty(each)
  }
}

const doneChange = (event: string): Change => ({ type: 'done', minor: 'DONE', value: event })
