/*
 * Gathers the lines of a chat element from one bound key or channel, from topics added beside it
 * and from masks that cover groups of topics. Incoming records become entries, get a source label
 * and go to the feed with a flag that tells past lines from new ones. The binding and each added
 * topic own a Scope that holds their subscriptions; ending it releases them, and asynchronous
 * steps check it before they touch the feed. Pausing ends these scopes but leaves the masks.
 * Resuming reopens the added topics only, so bind must be called afterwards to bring the binding
 * back.
 */
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { Scope } from '../../base/scope'
import { User } from '../../core/users/user'
import { flagOf, numberOf, recordOf, textOf } from '../../gate/read'
import { isMe } from '../../gate/session'
import type { Change, RecordHandler } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { chatapi } from '../api/chatapi'
import { type ChatKey, otherOf, pairOf, parseKey } from '../api/keys'
import { type ChatMessage, eachOf } from '../message'
import { normalizeWire, toElementForm } from './entry'
import type { Feed } from './feed'

export type Label = string | (() => string | undefined)

/** Follows a channel for as long as the scope lives. */
type Opener = (scope: Scope) => void

const PAGE = 50
const OWN_LINES = 100
/** Records of a whole topic that may be texts, and yet are no lines. */
const LINE_RECORDS = /^(?:message|newmessage|chat|allchat)$/

/** Where the lines of a chat element come from: the one chat that it is bound to, and channels beside it. */
export class Sources {
  /** The element is bound to a key whose history the chat service keeps. */
  isService = false
  private binding: { name: string | undefined; scope: Scope } = { name: undefined, scope: new Scope() }
  /**
   * The opener is kept with its scope, so that resume can run it again with a fresh one.
   */
  private readonly channels = new Map<string, { open: Opener; scope: Scope }>()
  private readonly masks = new Map<string, RecordHandler>()
  /** Who got the user's latest lines, by seed. */
  private readonly addressees = new Map<string, string>()
  private isPaused = false
  private isLoadingOlder = false

  constructor(
    private readonly element: HTMLElement,
    private readonly feed: Feed,
  ) {
    feed.list.onNearTop = () => void this.loadOlder()
  }

  /** Binds what the element's attributes name; `none` binds nothing. */
  bind(none = false): void {
    const { key, channel, keep } = none ? ({} as DOMStringMap) : this.element.dataset
    // The prefix keeps a key and a channel of the same text apart, so a switch between them counts
    // as a change.
    const name = key ? `key:${key}` : channel || undefined
    const { name: before, scope: old } = this.binding
    // The same name is bound again only if its scope has ended, as it has after a pause.
    if (this.isPaused || (name === before && !old.ended)) return
    old.end()
    const scope = new Scope()
    this.binding = { name, scope }
    this.isService = false
    // The first binding keeps what the tab has stored for it.
    if (before && before !== name && !Number(keep)) this.feed.clear()
    if (key) void this.bindKey(key, scope)
    else if (channel) this.followPlace(channel, scope)
  }

  addChannel(topic: string, label: Label = topic): void {
    this.add(topic, scope => this.follow(topic, label, scope))
  }

  addPrivateChannel(topic: string, label: Label = 'Private'): void {
    const take = (value: unknown, isPast: boolean) => {
      for (const each of eachOf(value)) {
        const { data, text, chatid } = recordOf(each)
        const pair = !data && text ? pairOf(textOf(chatid)) : undefined
        const entry = pair && normalizeWire(each)
        if (!entry) continue
        const { seed, author } = entry
        const peer = otherOf(pair)
        // Only the user's own lines have an addressee; their source is that person's name, or the
        // label while no name is known.
        const addressee = isMe(author?.id) ? peer : undefined
        this.feed.receive({ ...entry, peer, source: User.get(addressee)?.getShowName || textFor(label) }, isPast)
        // What another page of the user wrote to all friends comes once for each of them.
        if (!seed || !addressee) continue
        // The first copy of a seed, say to 17, only gets remembered. When the same seed comes
        // again for 18, the two differ and the line is readdressed to all friends.
        if ((this.addressees.get(seed) ?? addressee) !== addressee) this.feed.readdress(seed, '{Friends}')
        this.addressees.set(seed, addressee)
        // A Map yields its keys in order of insertion, so the first one is the oldest seed.
        if (this.addressees.size > OWN_LINES) this.addressees.delete(this.addressees.keys().next().value!)
      }
    }
    this.add(topic, scope => {
      scope.add(wsGate.subscribe(topic, (value, _, { type }) => take(value, type === 'snapshot')).release)
      scope.add(Bus.on('chatrecovered', message => take(message, false)))
      scope.add(Bus.on('chatcleared', peer => this.feed.removeTalk(peer)))
    })
  }

  removeChannel(topic: string): void {
    this.channels.get(topic)?.scope.end()
    this.channels.delete(topic)
  }

  addGroupChannel(mask: string, labelOf?: (postfix: string) => string): void {
    if (this.masks.has(mask)) return
    // A 'message' record brings a line; 'newmessage' only brings the number for a line known by
    // its serverseed. A number of 0 or none is ignored.
    const handler: RecordHandler = (value, record, change) => {
      const { postfix } = change
      if (!postfix) return
      if (record === 'message') this.deliver(value, labelOf?.(postfix) || postfix, change)
      if (record !== 'newmessage') return
      const { serverseed, no } = recordOf(value)
      if (serverseed && numberOf(no)) this.feed.setNumber(String(serverseed), Number(no))
    }
    // The handler is kept because removing the parser takes the same function.
    this.masks.set(mask, handler)
    wsGate.addParser(mask, handler)
  }

  removeGroupChannel(mask: string): void {
    const handler = this.masks.get(mask)
    if (handler) wsGate.removeParser(mask, handler)
    this.masks.delete(mask)
  }

  /** Lets all topics go while the element is out of the page. */
  pause(): void {
    this.isPaused = true
    for (const { scope } of [this.binding, ...this.channels.values()]) scope.end()
  }

  resume(): void {
    if (!this.isPaused) return
    this.isPaused = false
    for (const channel of this.channels.values()) channel.open((channel.scope = new Scope()))
  }

  private add(topic: string, open: Opener): void {
    if (this.channels.has(topic)) return
    const scope = new Scope()
    this.channels.set(topic, { open, scope })
    // A topic added during a pause is only noted; resume opens it.
    if (!this.isPaused) open(scope)
  }

  private followPlace(channel: string, scope: Scope): void {
    // A function, so that each record gets the title the element has at that moment.
    const label = () => this.element.dataset.title
    this.follow(channel, label, scope)
    // A table says each line once. Whoever comes, or comes back after an outage, is told all of them together.
    if (channel.endsWith('.chat')) this.follow(channel.replace(/chat$/, 'allchat'), label, scope)
  }

  private follow(topic: string, label: Label, scope: Scope): void {
    const { release } = wsGate.subscribe(topic, (value, record, change) => {
      if (value === 'NOTFOUND') return log(`chat: not found topic ${topic}`)
      // A bare text counts as a line only if the topic has a dot or the record's name is on the
      // list; objects pass either way.
      const isLine = typeof value === 'object' || topic.includes('.') || LINE_RECORDS.test(record ?? '')
      if (!isLine || record === 'info') return
      this.deliver(value, textFor(label), topic.endsWith('.allchat') ? { type: 'snapshot' } : change)
    })
    scope.add(release)
  }

  private deliver(value: unknown, source: string | undefined, { type }: Pick<Change, 'type'>): void {
    if (type === 'done') return
    for (const each of eachOf(value)) {
      const entry = normalizeWire(each)
      if (entry) this.feed.receive({ ...entry, source }, type === 'snapshot')
    }
  }

  private async bindKey(key: ChatKey, scope: Scope): Promise<void> {
    const { element, feed } = this
    const message = (each: ChatMessage, isPast: boolean) =>
      feed.receive({ ...toElementForm(each), source: element.dataset.title }, isPast)
    // Subscribing comes before the history is fetched, so that lines said meanwhile are not
    // missed.
    const { joined, release } = chatapi.subscribe(key, {
      message,
      deleted: ({ id }) => feed.edit(textOf(id)),
      // Without the empty text, an edit that lacks one would make the same call as a deletion.
      edited: ({ id, text }) => feed.edit(textOf(id), textOf(text) ?? ''),
      info: ({ readonly }) => {
        if (readonly !== undefined) element.dataset.readonly = flagOf(readonly) ? '1' : '0'
      },
    })
    scope.add(release)
    const isService = await chatapi.viaService()
    // The element may have been bound anew during the wait; isService would then describe the
    // wrong binding.
    if (scope.ended) return
    this.isService = isService
    // A table's history comes with its join.
    if (isService && parseKey(key).kind !== 'table') {
      const fetch = async () => {
        // After a last numbered line of 40 the history is asked for from 41; without a numbered
        // line the plain history is fetched.
        const known = feed.list.lines.findLast(({ entry }) => entry.seq)?.entry.seq
        const { messages } = await (known ? chatapi.historyFrom(key, known + 1) : chatapi.history(key))
        if (!scope.ended) for (const each of messages) message(each, true)
      }
      // What was said while the connection was away.
      scope.add(wsGate.on('auth', ({ ok }) => ok && void fetch()))
      await fetch()
    }
    await joined
    if (!scope.ended) element.dispatchEvent(new CustomEvent('ready', { detail: { key } }))
  }

  private async loadOlder(): Promise<void> {
    // The binding is taken before the wait. As bind puts a new object in its place, the later
    // check still concerns the one that asked.
    const { feed, binding } = this
    const { key, title: source } = this.element.dataset
    if (!key || !this.isService || this.isLoadingOlder || !feed.mayHaveOlder) return
    // Lines without a number are passed over. If none has one, the result is 0 and nothing is
    // loaded; 1 means the beginning is already here.
    const first = feed.list.lines.find(({ entry }) => entry.seq)?.entry.seq ?? 0
    if (first <= 1) return
    this.isLoadingOlder = true
    const { ok, messages } = await chatapi.history(key, first, PAGE)
    this.isLoadingOlder = false
    if (!ok || binding.scope.ended) return
    // A message without a number takes the value of `first`, fails the comparison and is left out.
    const older = messages.filter(({ seq = first }) => seq < first)
    // A full page of 50 suggests that more may follow; 49 ends the loading.
    feed.mayHaveOlder = older.length >= PAGE
    feed.prepend(older.map(each => ({ ...toElementForm(each), source })))
  }
}

function textFor(label: Label): string | undefined {
  if (typeof label !== 'string') return label()
  return label === 'Private' ? '{Chat_private}' : label
}
