/*
 * Sends, loads and follows chats by their key, through either the chat service or the game
 * service. The first request that needs the choice starts it, and all later ones wait for the same
 * promise, so the mode does not change afterwards. Without the chat service, lines go out as chat
 * commands and the requests made through ask get a fixed result. History from a join and records
 * of a topic both pass through dispatch, which picks the handler by the record's name. Tables are
 * counted by holder, so the first one joins and the last one leaves.
 */
import { deployment } from '../../base/deployment'
import { log } from '../../base/log'
import { type End, Scope } from '../../base/scope'
import { cutBytes } from '../../base/text'
import type { GameGate } from '../../gate/game-gate'
import { listOf, recordOf, textOf } from '../../gate/read'
import type { CallOptions, Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { type ChatMessage, eachOf, normalize } from '../message'
import { belongsTo, type ChatKey, legacyRecipient, parseKey, topicOf } from './keys'
import { CHAT_MAX_BYTES, type ChatResult, failed, sendChatCommand } from './send'

export interface ChatHandlers {
  /** `isPast`: history, not news. */
  message?(message: ChatMessage, isPast: boolean): void
  deleted?(record: Readonly<Record<string, unknown>>): void
  edited?(record: Readonly<Record<string, unknown>>): void
  /**
   * Gets the info records of the topic whatever chat they name; the other handlers get only those
   * that belong to the key.
   */
  info?(record: Readonly<Record<string, unknown>>): void
}

export interface ChatSubscription {
  key: ChatKey
  /**
   * A refused join resolves with `ok: false` instead of rejecting, and the topic is subscribed to
   * all the same.
   */
  joined: Promise<ChatResult>
  release: End
}

const DECISION_MS = 3000
/** So much history is loaded at once at most. */
const MOST = 1000
const OK: ChatResult = { ok: true }
const RELEASED: ChatResult = { ok: false, error: 'released' }
/**
 * Without the chat service, del and edit report this failure, while read, pin, mute and block do
 * nothing and report OK.
 */
const UNSUPPORTED: ChatResult = { ok: false, error: 'unsupported' }

/** The one road to chats: through the chat service when that is wanted and up, else through the game service. */
export class ChatApi {
  /** The last word of the chat service on itself: "up" when it serves. */
  serviceState: string | undefined
  private decision: Promise<boolean> | undefined
  private mode = false
  /** Table chats that are joined, with the number of their holders. */
  private readonly held = new Map<ChatKey, number>()

  constructor(
    private readonly gate: Pick<GameGate, 'call' | 'sendCommand' | 'subscribe' | 'on' | 'clock'>,
    private readonly isWanted: () => unknown,
  ) {}

  /** Decided once for the page. */
  viaService(): Promise<boolean> {
    // The promise is kept, not its result, so requests made during the wait share one decision and
    // one set of subscriptions.
    return (this.decision ??= this.decide())
  }

  /** False until the mode is decided. */
  isService(): boolean {
    return this.mode
  }

  async send(key: ChatKey, given: string, seed?: string): Promise<ChatResult> {
    // Cut before the roads part, so the same limit holds for both.
    const text = cutBytes(given, CHAT_MAX_BYTES)
    if (await this.viaService()) return this.call('send', { key, text, seed })
    const recipient = legacyRecipient(key)
    return recipient ? sendChatCommand(this.gate, { recipient, text, seed }) : { ok: false, error: 'no such chat' }
  }

  async history(key: ChatKey, beforeSeq?: number, limit?: number): Promise<ChatResult & { messages: ChatMessage[] }> {
    const result = await this.ask('history', { key, before_seq: beforeSeq, limit }, { ...OK, chatid: key, last_seq: 0 })
    return { ...result, messages: listOf(result.messages).flatMap(message => normalize(message, key) ?? []) }
  }

  /** All messages from a number on, up to another. */
  async historyFrom(key: ChatKey, first: number, before?: number): Promise<ChatResult & { messages: ChatMessage[] }> {
    const found: ChatMessage[] = []
    // Walks backwards, each page ending where the one before began. From 10 on, pages of 21 to 30,
    // 11 to 20 and 1 to 10 set the end to 21, 11 and 1; then it stops, and the filter drops 1 to
    // 9. An empty page gives a start of 0, which ends the walk too.
    for (let end = before; end === undefined || (end > first && found.length < MOST); ) {
      const result = await this.history(key, end)
      const { ok, messages } = result
      // A page that fails makes the whole result a failure, and the messages found so far are
      // dropped.
      if (!ok) return result
      found.unshift(...messages)
      const start = messages[0]?.seq ?? 0
      // A page that does not reach further back would be asked for again and again.
      if (end !== undefined && start >= end) break
      end = start
    }
    // A message without a number takes `first` as its own and so is kept.
    return { ok: true, messages: found.filter(({ seq = first }) => seq >= first) }
  }

  read = (key: ChatKey, seq?: number) => this.ask('read', { key, seq })
  list = () => this.ask('list', {}, { ...OK, total: 0, items: [], blocked: [] })
  pin = (key: ChatKey, on: boolean) => this.ask('pin', { key, on })
  /** A number is the moment until which the chat is silent. */
  mute = (key: ChatKey, on: number | boolean) =>
    this.ask('mute', { key, [typeof on === 'number' ? 'until' : 'on']: on })
  block = (person: string, on: boolean) => this.ask('block', { person, on })
  del = (key: ChatKey, msg: string) => this.ask('delete', { key, msg }, UNSUPPORTED)
  edit = (key: ChatKey, msg: string, text: string) => this.ask('edit', { key, msg, text }, UNSUPPORTED)

  subscribe(key: ChatKey, handlers: ChatHandlers): ChatSubscription {
    const scope = new Scope()
    // The scope collects what the join sets up, so release undoes it all, and also stops a join
    // that is still under way.
    return { key, joined: this.join(key, handlers, scope), release: () => scope.end() }
  }

  watchUnread(take: (value: unknown) => void): Subscription {
    return this.gate.subscribe('_me.chats', value => isPresent(value) && take(value))
  }

  private async decide(): Promise<boolean> {
    // Only a plain true counts; other truthy values lead to the game service.
    if ((await this.isWanted()) === true) {
      await this.watchState()
      this.mode = this.serviceState === 'up'
    }
    if (this.mode) this.keepJoined()
    log(`chatapi: ${this.mode ? 'service' : 'legacy'} mode`)
    return this.mode
  }

  /** Resolves with the first state, or when none comes. */
  private watchState(): Promise<void> {
    // Any first state settles the wait, also one that is not "up". Later states still change
    // serviceState, but the promise is spent and the mode stays.
    return new Promise(resolve => {
      this.gate.clock.after(DECISION_MS, resolve)
      this.gate.subscribe('chat.state', value => {
        this.serviceState = value === 'NOTFOUND' ? 'notfound' : textOf(value)
        log(`chatapi: service state ${this.serviceState}`)
        resolve()
      })
      this.gate.subscribe('chat.version', value => isPresent(value) && log(`chatapi: service version ${value}`))
    })
  }

  /** The service forgets its joins with the connection, and with a table's topic. */
  private keepJoined(): void {
    const rejoin = (key: ChatKey) => {
      log(`chatapi: rejoin ${key}`)
      void this.call('join', { key })
    }
    this.gate.on('auth', ({ ok }) => ok && [...this.held.keys()].forEach(rejoin))
    this.gate.on('status', ({ topic, event }) => {
      // "game_77#chat" becomes "table:77"; a topic of another form stays as it is and matches no
      // held table.
      const key = topic.replace(/^game_(.+)#chat$/, 'table:$1')
      if (event === 'DONE' && this.held.has(key)) rejoin(key)
    })
  }

  private async join(key: ChatKey, handlers: ChatHandlers, scope: Scope): Promise<ChatResult> {
    const isService = await this.viaService()
    if (scope.ended) return RELEASED
    const result = isService && parseKey(key).kind === 'table' ? await this.hold(key, scope) : OK
    // Checked again after the second wait: a release during the join has already sent the leave,
    // and a subscription made now would have nobody to end it.
    if (scope.ended) return RELEASED
    // Comes before the subscription, so the history of the join reaches the handlers ahead of the
    // topic's records.
    if (result.ok) dispatch(key, handlers, 'allchat', result.messages)
    const topic = topicOf(key, isService)
    if (!topic) return result
    const subscription = this.gate.subscribe(topic, (value, record, { type }) =>
      dispatch(key, handlers, record, value, type === 'snapshot'),
    )
    scope.add(subscription.release)
    return result
  }

  private async hold(key: ChatKey, scope: Scope): Promise<ChatResult> {
    const holders = this.held.get(key) ?? 0
    // Counted, with its undoing in the scope, before the call goes out. A second holder then finds
    // the table held while the first join still runs, and gets OK at once, without history.
    this.held.set(key, holders + 1)
    scope.add(() => this.unhold(key))
    return holders > 0 ? OK : this.call('join', { key })
  }

  private unhold(key: ChatKey): void {
    // Of two holders the first to go leaves 1, which is stored; the second leaves 0, which removes
    // the key and sends the leave.
    const left = (this.held.get(key) ?? 1) - 1
    if (left > 0) this.held.set(key, left)
    else if (this.held.delete(key)) void this.call('leave', { key }, { noReply: true })
  }

  /** What only the chat service does; without it the result is the one given. */
  private async ask(verb: string, args: object, legacy = OK): Promise<ChatResult> {
    return (await this.viaService()) ? this.call(verb, args) : legacy
  }

  private async call(verb: string, args: object, options?: CallOptions): Promise<ChatResult> {
    try {
      const reply = await this.gate.call(`chat.${verb}`, args, options)
      // The fields of a record come after `ok`, so a reply's own `ok: false` wins. Anything else
      // is handed over as `result`.
      return recordOf(reply) === reply ? { ok: true, ...recordOf(reply) } : { ok: true, result: reply }
    } catch (failure) {
      return failed(verb, failure)
    }
  }
}

/**
 * Zero, false and an empty text are present; "NOTFOUND" is what the gate delivers for a missing
 * value.
 */
const isPresent = (value: unknown) => value !== undefined && value !== null && value !== 'NOTFOUND'

function dispatch(key: ChatKey, handlers: ChatHandlers, record: string | null, value: unknown, isPast = false): void {
  if (!isPresent(value)) return
  for (const each of eachOf(value)) {
    const fields = recordOf(each)
    // Stands before the check of the chat, which would otherwise hold back info records that name
    // another one.
    if (record === 'info') handlers.info?.(fields)
    if (!belongsTo(key, textOf(fields.chatid))) continue
    if (record === 'deleted' || record === 'chatdel') handlers.deleted?.(fields)
    else if (record === 'edited' || record === 'chatedit') handlers.edited?.(fields)
    else if (record === 'message' || record === 'chat' || record === 'allchat') {
      const message = normalize(each, key)
      if (message) handlers.message?.(message, isPast || record === 'allchat')
    }
  }
}

/** Whether the chat service is wanted: the page around the client may say so, also by a promise. */
export const wantsChatService = (): unknown =>
  (globalThis as { CHAT_DAEMON?: unknown }).CHAT_DAEMON ?? deployment.chatService

export const chatapi = new ChatApi(wsGate, wantsChatService)
