import type { Journal } from '../diagnostics/journal'
import { failureText } from '../events'
import type { Change, Handler, RecordHandler } from '../types'
import { baseOf, type Mirror, secretOf } from './mirror'

/** Whoever takes the changes of one topic. */
export interface Taker {
  take(change: Change): void
}

/** A handler in the form that changes are given to: the functions to call for a record. */
export type Reaction = (minor: string | null) => readonly RecordHandler[]

interface Parser {
  readonly handler: Handler
  readonly reaction: Reaction
}

interface MaskParser extends Parser {
  readonly pattern: string
  readonly prefix: string
}

const NONE: readonly never[] = []

/**
 * Everybody who hears of changes: the holders of each topic, and the parsers, which listen without holding.
 * The lists are replaced, never changed, so that a change reaches exactly those who were there when it came.
 */
export class Audience {
  private readonly takers = new Map<string, readonly Taker[]>()
  private readonly exact = new Map<string, readonly Parser[]>()
  private masks: readonly MaskParser[] = NONE

  constructor(
    private readonly mirror: Mirror,
    private readonly journal: Journal,
    private readonly ownId: () => string | undefined,
  ) {}

  holders(topic: string): readonly Taker[] {
    return this.takers.get(topic) ?? NONE
  }

  /** Topics that somebody holds, in the order in which they came to be held. */
  heldTopics(): string[] {
    return [...this.takers.keys()]
  }

  join(topic: string, taker: Taker): void {
    this.takers.set(topic, [...this.holders(topic), taker])
  }

  /** Whether the taker was there. */
  leave(topic: string, taker: Taker): boolean {
    const before = this.holders(topic)
    const left = before.filter(each => each !== taker)
    if (left.length > 0) this.takers.set(topic, left)
    else this.takers.delete(topic)
    return left.length < before.length
  }

  addParser(pattern: string, handler: Handler): void {
    const parser = { handler, reaction: reactionOf(handler) }
    if (pattern.endsWith('*')) {
      const mask = { ...parser, pattern, prefix: pattern.slice(0, -1) }
      this.masks = [...this.masks, mask]
      queueMicrotask(() => this.masks.includes(mask) && this.replayMask(mask))
    } else {
      this.exact.set(pattern, [...(this.exact.get(pattern) ?? NONE), parser])
      queueMicrotask(() => this.exact.get(pattern)?.includes(parser) && this.replayTopic(pattern, parser))
    }
  }

  removeParser(pattern: string, handler: Handler): void {
    this.masks = this.masks.filter(mask => mask.pattern !== pattern || mask.handler !== handler)
    const left = this.exact.get(pattern)?.filter(parser => parser.handler !== handler) ?? NONE
    if (left.length > 0) this.exact.set(pattern, left)
    else this.exact.delete(pattern)
  }

  /** Tells a change to everybody it concerns; a private part's changes reach the topic's holders too. */
  notify(topic: string, plain: Change): void {
    const base = baseOf(topic)
    const secret = secretOf(topic)
    const own = secret !== undefined && secret === this.ownId()
    const change = secret === undefined || own ? plain : { ...plain, secret }
    const masks = this.masks.length > 0 ? this.masks.filter(mask => topic.startsWith(mask.prefix)) : NONE
    if (this.journal.events.hears('change')) this.journal.events.emit('change', { topic, change })
    this.deliver(topic, change)
    for (const mask of masks) this.dispatch(mask.reaction, { ...change, postfix: topic.slice(mask.prefix.length) })
    if (own) this.deliver('_command', { ...change, topic })
    else if (base !== undefined) this.deliver(base, change)
  }

  /** Calls what a handler has for this change; a failing function costs the others nothing. */
  dispatch(reaction: Reaction, change: Change): void {
    for (const run of reaction(change.minor)) {
      try {
        run(change.value, change.minor, change)
      } catch (error) {
        this.journal.note(`handler failed on ${change.minor}: ${failureText(error)}`)
        this.journal.events.emit('handlererror', { error, minor: change.minor, value: change.value })
      }
    }
  }

  private deliver(topic: string, change: Change): void {
    const parsers = this.exact.get(topic) ?? NONE
    for (const taker of this.holders(topic)) taker.take(change)
    for (const parser of parsers) this.dispatch(parser.reaction, change)
  }

  private replayTopic(topic: string, parser: Parser): void {
    this.replay(parser, topic, {})
    for (const part of this.mirror.partsOf(topic)) {
      const secret = secretOf(part)
      if (secret !== undefined && secret !== this.ownId()) this.replay(parser, part, { secret })
    }
  }

  private replayMask(mask: MaskParser): void {
    for (const topic of this.mirror.names()) {
      if (topic.startsWith(mask.prefix)) this.replay(mask, topic, { postfix: topic.slice(mask.prefix.length) })
    }
  }

  private replay(parser: Parser, topic: string, more: Partial<Change>): void {
    for (const [minor, value] of this.mirror.entries(topic)) {
      this.dispatch(parser.reaction, { type: 'snapshot', minor, value, ...more })
    }
  }
}

/** The handler's functions by record; a table of handlers is read once, here. */
export function reactionOf(handler: Handler): Reaction {
  const all = functionsOf(handler)
  if (all.length > 0 || Array.isArray(handler)) return () => all
  const byRecord = new Map(Object.entries(handler).map(([record, entry]) => [record, functionsOf(entry)]))
  return minor => (minor === null ? NONE : (byRecord.get(minor) ?? NONE))
}

function functionsOf(entry: unknown): readonly RecordHandler[] {
  const entries = Array.isArray(entry) ? entry : [entry]
  return entries.filter((each): each is RecordHandler => typeof each === 'function')
}
