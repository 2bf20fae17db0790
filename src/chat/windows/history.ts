import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { Retries } from '../../base/retries'
import { listOf, numberOf, recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import { type ChatMessage, nowSeconds, readMessage } from '../message'
import { keepsLines, messagesFrom } from './archive'
import type { Chat } from './chat'
import { PAGE, REACH } from './numbers'
import { windows } from './registry'
import { chatStore, tabChats } from './store'

declare module '../../base/bus' {
  interface BusEvents {
    /** A private line that did not come live was fetched. */
    chatrecovered: ChatMessage
    /** The user has cleared the chat of this id. */
    chatcleared: string
  }
}

export interface FetchOptions {
  /** Only when the chat is known to lack something. */
  force?: boolean
  fromno?: number | undefined
  /** Only when this message is not read yet. */
  messageno?: number | undefined
}

/** The past of a window: from the browser's stores first, then from the service, one load after the other. */
export class History {
  /** What the tab keeps of a table's chat. */
  private recent: ChatMessage[] = []
  private queue: Promise<void> = Promise.resolve()
  private isFetchWaiting = false
  private isOlderWaiting = false
  private isAskedAgain = false
  /** The chat was loaded when it had so many messages. */
  private answered = 0
  /** Messages from this number on should have come live. */
  private missedFrom = Number.POSITIVE_INFINITY
  /** Until the service has answered again. */
  private retries: Retries | undefined

  constructor(private readonly chat: Chat) {}

  /** Chats of a table or of the room last no longer than the tab. */
  private get isOfTab(): boolean {
    return this.chat.game !== undefined || this.chat.id === 'room'
  }

  /** So far the window has the messages, as far as anybody has them: only those can be read. */
  get readable(): number {
    const { head, intake } = this.chat
    return this.isOfTab ? head.messages : Math.max(this.answered, intake.numbers.rowAfter(head.lastreadno))
  }

  /** Nobody has signed out meanwhile. */
  private get isAlive(): boolean {
    return windows.get(this.chat.id) === this.chat
  }

  /** The first load. */
  begin(): void {
    if (!this.isOfTab) this.queue = this.queue.then(() => this.readStore())
    else if (this.recent.length === 0) this.readTab()
  }

  storeHead(): void {
    const { id, head } = this.chat
    if (!id || !session.uid || !this.isAlive) return
    if (this.isOfTab) tabChats.write(`chatparam_${id}`, { messages: head.messages, lastreadno: head.lastreadno })
    else void chatStore.putHead(head)
  }

  store(message: ChatMessage): void {
    if (!this.isOfTab && message.no && (message.text?.trim() || message.data)) void chatStore.putMessage(message)
  }

  /** A line was shown live. */
  remember(message: ChatMessage): void {
    if (this.isOfTab) this.keep([...this.recent, message])
  }

  forget(message: ChatMessage): void {
    if (this.isOfTab) this.keep(this.recent.filter(other => other !== message))
  }

  /** The chat has a message of this number that did not come itself, nor did any between it and the last one here. */
  announced(no: number | undefined, reason = 'System new message'): void {
    const { chat } = this
    if (!chat.isPrivateOrTeam) return
    const { last } = chat.intake.numbers
    chat.head.messages = Math.max(chat.head.messages, no ?? 0)
    if (no) this.missedFrom = Math.min(this.missedFrom, no, last > 0 ? last + 1 : no)
    chat.checkUnread()
    void this.fetch(reason, { force: no !== undefined, fromno: no })
  }

  /** The reader has come to the top of what is here. */
  older(): void {
    if (this.isOfTab || this.isOlderWaiting) return
    this.isOlderWaiting = true
    this.queue = this.queue.then(async () => {
      await this.askOlder()
      this.isOlderWaiting = false
    })
  }

  /** Asks the service for what the window lacks. */
  fetch(reason: string, options: FetchOptions = {}): Promise<void> {
    const { messageno } = options
    if (this.isOfTab || this.isFetchWaiting || (messageno && this.chat.isMessageReaded(messageno))) return this.queue
    this.isFetchWaiting = true
    return (this.queue = this.queue.then(() => {
      this.isFetchWaiting = false
      return this.ask(reason, options)
    }))
  }

  private keep(messages: ChatMessage[]): void {
    this.recent = messages.slice(-PAGE)
    if (this.chat.id) tabChats.write(`chat_${this.chat.id}`, this.recent)
  }

  private readTab(): void {
    const { chat } = this
    const { messages, lastreadno } = recordOf(tabChats.store.json(`chatparam_${chat.id}`))
    Object.assign(chat.head, { messages: numberOf(messages) ?? 0, lastreadno: numberOf(lastreadno) ?? 0 })
    const stored = listOf(tabChats.store.json(`chat_${chat.id}`)).flatMap(value => readMessage(value) ?? [])
    this.recent = stored.filter(message => chat.parse_message(message, true) !== 'skipped')
    chat.checkUnread()
    if (this.recent.length === stored.length) return
    log(`Stripped chat lines: ${stored.length - this.recent.length}`)
    this.keep(this.recent)
  }

  private async readStore(): Promise<void> {
    const { chat } = this
    const stored = await this.stored()
    if (!this.isAlive) return
    for (const message of stored) chat.parse_message(message, true)
    if (chat.isSystem) void this.fetch('local')
  }

  private stored(before?: number): Promise<ChatMessage[]> {
    const { id, head } = this.chat
    return chatStore.latest(id, PAGE, head.ttl ? nowSeconds() - head.ttl : 0, before)
  }

  private async ask(reason: string, { force, fromno }: FetchOptions): Promise<void> {
    const { chat } = this
    const { head, intake } = chat
    const { messages: newest } = head
    const wanted = intake.numbers.firstWanted(newest, head.lastreadno)
    if (!this.isAlive || (force && wanted > newest)) return
    const from = Math.max(Math.min(fromno || wanted, wanted), newest - REACH)
    const { messages, isLost } = await messagesFrom(head, from, reason)
    if (isLost) void this.askAgain()
    if (!this.isAlive || (!messages && (await keepsLines()))) return
    this.retries = undefined
    // What is here from long ago would hide that so much lies between.
    if (from > wanted) intake.dropNumbered()
    for (const message of messages ?? []) {
      const isShown = chat.parse_message(message, true) instanceof HTMLElement
      if (!isShown || !chat.isPrivate || (message.no ?? 0) < this.missedFrom) continue
      Bus.fire('chatrecovered', { ...message, chatid: `${session.uid}-${chat.id}` })
    }
    intake.numbers.settle(from, messages?.at(-1)?.no ?? intake.numbers.last)
    this.answered = newest
    if (!this.isFetchWaiting) this.missedFrom = Number.POSITIVE_INFINITY
    chat.checkUnread()
  }

  /** Once for all that was asked in vain. What the stores have can be read meanwhile. */
  private async askAgain(): Promise<void> {
    if (this.isAskedAgain) return
    this.isAskedAgain = true
    this.retries ??= new Retries()
    await this.retries.next()
    this.isAskedAgain = false
    if (this.isAlive) void this.fetch('again')
  }

  private async askOlder(): Promise<void> {
    const { chat } = this
    const { numbers, list } = chat.intake
    const count = list.lines.length
    // A whole page may have been deleted.
    while (this.isAlive && numbers.lowest > 1 && numbers.last > 0 && list.lines.length === count) {
      const { lowest, last } = numbers
      const stored = await this.stored(lowest)
      const isUnbroken = stored.length > 0 && stored[0]?.no === lowest - stored.length
      // The service gives all from a number on, so each step reaches further back than the one before.
      const from = Math.max(1, lowest - Math.min(Math.max(PAGE, last - lowest), REACH))
      const told = isUnbroken ? undefined : (await messagesFrom(chat.head, from, 'older', lowest)).messages
      if (!this.isAlive) return
      for (const message of told ?? stored) chat.parse_message(message, true)
      if (told) numbers.settle(from, lowest)
      else if (numbers.lowest === lowest) return
    }
  }
}
