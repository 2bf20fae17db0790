import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { isMute } from '../../core/core'
import { recordOf, textOf } from '../../gate/read'
import { isMe } from '../../gate/session'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { setContent, setLabel } from '../../lang/phrases'
import '../../people/person'
import { Userlist } from '../../people/users/list'
import { icon } from '../../runtime/icons'
import { construct, hide, makeVisible, type ShownHooks, show, toggleVisible } from '../../runtime/kit/elements'
import { invisibleBody, isSeen } from '../../runtime/queries'
import { cssInject } from '../../runtime/styles'
import { isPerson } from '../api/keys'
import { assist } from '../assist/assist'
import { eachOf, nowSeconds, readMessage, writerOf } from '../message'
import { allSenders } from '../view/parts'
import { HeadBar } from './head-bar'
import * as heads from './heads'
import { History } from './history'
import { Intake, type Taken } from './intake'
import type { TakenMessage } from './line'
import { ReadReport } from './read-report'
import { windows } from './registry'
import { chatStore } from './store'
import type { ChatTable } from './table'
import { Typing } from './typing'

declare module '../../base/bus' {
  interface BusEvents {
    /** The user looks at this ("chat_18"): its notifications are needed no more. */
    originopened: string
  }
}

export interface ChatOptions {
  /** A person's id, "team_12", a table's item, "room". */
  id?: string | undefined
  chatid?: string
  game?: ChatTable
  title?: string
  notitle?: boolean
  classname?: string
  parent?: HTMLElement | undefined
  /** Of the picture in the head. */
  size?: number
  readOnly?: boolean
  show?: boolean
  /** The input never asks for a sign-in. */
  noauth?: boolean
}

const DAY = 86_400
/** A window that fades in is seen by then. */
const FADE_MS = 350

/** The window of one chat: with a person, a club, the system, the assistant, or at a table. */
export class Chat {
  static readonly allSenders = allSenders
  static readonly updateAllUnread = heads.updateAllUnread

  static get unreadchats(): number {
    return heads.unreadChatIds().length
  }

  static getBychatid(id: string | number): Chat | undefined {
    return windows.get(String(id))
  }

  static set(options: ChatOptions, reason?: string): Chat {
    return windows.get(options.id ?? options.chatid ?? '') ?? new Chat(options, reason)
  }

  static putChat(id: string, parent: HTMLElement): Chat {
    const chat = Chat.set({ id, parent }, 'putchat')
    chat.setParent(parent)
    void chat.show()
    return chat
  }

  static checkContacts(): void {
    for (const chat of windows.values()) chat.checkInContacts()
  }

  static isexist(id: string | number): boolean {
    return (heads.heads.get(String(id))?.messages ?? 0) > 0 || (Chat.getBychatid(id)?.hasMessages ?? false)
  }

  /** Takes a head from the service or the store. A private chat that is read and long silent gets no window. */
  static updateHead(value: unknown): Chat | undefined {
    const head = heads.mergeHead(value)
    if (!head) return undefined
    const { chatid, lastmessagetime = 0 } = head
    const isAsleep = !heads.isTeamId(chatid) && heads.unreadOf(head) === 0 && nowSeconds() - lastmessagetime > 30 * DAY
    if (isAsleep && !windows.has(chatid)) return void log(`chat ${chatid} has no new messages. Skip loading`)
    const chat = Chat.set({ id: chatid }, 'updateHead')
    chat.checkUnread()
    return chat
  }

  /** The user has read a chat somewhere else. */
  static routeMyself(record: unknown): void {
    const { type, chatid, messages } = recordOf(record)
    const head = type === 'read' ? heads.heads.get(heads.ownChatId(textOf(chatid)) ?? '') : undefined
    if (!head || !(Number(messages) > head.lastreadno)) return
    head.lastreadno = Number(messages)
    windows.get(head.chatid)?.checkUnread()
  }

  id: string
  head: heads.ChatHead
  readonly params: ChatOptions
  readonly game: ChatTable | undefined
  readonly holder: HTMLElement & ShownHooks = construct('.chat_area')
  /** A table's button for its chat. */
  readonly icon: HTMLElement | undefined
  readonly history = new History(this)
  readonly intake = new Intake(this)
  readonly typing: Typing
  readonly report = new ReadReport(this)
  private readonly bar: HeadBar
  private readonly watcher = new IntersectionObserver(
    changes => changes.at(-1)?.isIntersecting && this.holder.onShow?.(),
  )
  private isInitialized = false
  private lastBadge = 0
  private further: { topic: string; subscription: Subscription } | undefined

  constructor(given: string | ChatOptions, reason = '') {
    const params = (this.params = typeof given === 'string' ? { id: given } : given)
    const { game, classname = '', parent } = params
    const { holder } = this
    this.id = params.id ?? params.chatid ?? ''
    this.game = game
    log(`Chat creating ${reason}: ${this.id}`)
    windows.set(this.id, this)
    this.head = heads.headOf(this.id)
    this.icon = game && makeTableButton()
    this.bar = new HeadBar(this)
    this.typing = new Typing(this)
    holder.className += ` ${game ? 'fade' : 'display_none'} ${classname}`
    holder.dataset.chatid = this.id
    const { list } = this.intake
    const { addressee, line } = this.typing
    list.onNearTop = () => this.history.older()
    holder.append(this.bar.element, list.element, addressee.selectors, line.element, this.bar.unblockButton)
    const shown = () => this.wasShown()
    // The lines of hidden windows stay out of the page: everybody who searches it would walk through them.
    const onHide = () => game || list.element.remove()
    const onShow = () => {
      if (!list.element.parentElement) this.bar.element.after(list.element)
      Bus.delay(shown)
    }
    Object.assign(holder, { object: this, onShow, onHide })
    onHide()
    // Its page may come back to the front without the window being shown anew.
    this.watcher.observe(holder)
    list.element.addEventListener('click', event => this.messageClick(event))
    this.checkInit()
    this.typing.restoreDraft()
    this.refresh()
    if (game) this.joinTable(game)
    this.setParent(parent ?? game?.chatParent ?? invisibleBody())
    this.setReadOnly(params.readOnly === true)
    if (params.show) void this.show()
  }

  // ---- Kind and state

  get isPrivate(): boolean {
    return !this.game && isPerson(this.id)
  }
  get isTeam(): boolean {
    return heads.isTeamId(this.id)
  }
  get isPrivateOrTeam(): boolean {
    return this.isPrivate || this.isTeam
  }
  get isSystem(): boolean {
    return this.isPrivate && this.id === '1'
  }
  get isBlocked(): boolean {
    return this.isPrivate && isMute(this.id)
  }
  get isMuted(): boolean {
    return this.head.mute === true || this.isBlocked
  }
  get hasMessages(): boolean {
    return this.intake.list.lines.length > 0
  }
  get lastMessage(): TakenMessage | undefined {
    return this.intake.last?.message
  }
  get input(): HTMLInputElement {
    return this.typing.line.input
  }
  get isEmpty(): boolean {
    return !this.input.value
  }
  get isVisible(): boolean {
    return isSeen(this.holder)
  }

  // ---- Messages

  /** `loading`: history, not news. */
  parse_message(value: unknown, loading = false): Taken {
    const message = readMessage(value)
    if (message?.seed && isMe(writerOf(message)?.id)) this.typing.arrived(message.seed)
    return message && this.intake.take(message, loading)
  }

  /** Starts the first load as soon as the window knows enough. */
  checkInit(): void {
    if (this.isInitialized || !this.id || (this.game && !this.game.maxPlayers)) return
    this.isInitialized = true
    this.history.begin()
  }

  setId(id: string): void {
    if (id === this.id) return
    if (windows.get(this.id) === this) windows.delete(this.id)
    windows.set((this.id = id), this)
    this.head = heads.headOf(id)
    this.checkInit()
  }

  /** One further topic whose messages the window shows: a table's room. */
  subscribeItem(topic?: string): void {
    if (topic === this.further?.topic) return
    this.further?.subscription.release()
    const take = (value: unknown, isPast: boolean) => {
      for (const message of eachOf(value)) this.parse_message(message, isPast)
    }
    this.further = topic
      ? {
          topic,
          subscription: wsGate.subscribe(topic, { message: (value, _, { type }) => take(value, type === 'snapshot') }),
        }
      : undefined
  }

  /** The user has another seat at the table. */
  checkLines(): void {
    this.intake.checkLines()
  }

  clear(): void {
    this.intake.clear()
  }

  removeMessages(): void {
    this.clear()
    void chatStore.removeMessages(this.id)
  }

  /** Forgets the lines and their numbers, so that the service's count holds again. */
  startOver(): void {
    this.removeMessages()
    this.intake.forgetNumbers()
    Object.assign(this.head, { messages: 0, lastreadno: 0, lastreceivedno: 0 })
  }

  /** Follows the user's sign-in and mutes. */
  refresh(): void {
    this.typing.checkPlaceholder()
    this.typing.addressee.whom.leave(isMute)
    this.intake.list.hideWriters(isMute)
    this.bar.check()
  }

  // ---- Reading

  get unread(): number {
    return heads.unreadOf(this.head)
  }
  get hasUnread(): boolean {
    return this.unread > 0
  }

  isMessageReaded(no: number): boolean {
    return no <= this.head.lastreadno
  }

  /** What lies open on a page in sight is read; every badge of the chat shows the rest. */
  checkUnread(isRead = false): void {
    const isOpen = !document.hidden && (this.game?.isMaximized ?? true) && this.isVisible
    const read = isRead ? this.head.messages : isOpen ? this.history.readable : 0
    if (this.hasUnread && read > this.head.lastreadno) {
      this.readed(read)
      return
    }
    const { unread, lastBadge } = this
    this.checkInContacts()
    this.history.storeHead()
    if (unread === lastBadge) return
    this.lastBadge = unread
    heads.showUnread(this.id, unread, lastBadge === 0)
    if (this.icon) this.icon.dataset.badge = String(unread || '')
    else heads.updateAllUnread()
  }

  /** Marks the chat read up to the number, and tells the service and the user's other pages. */
  readed(no = this.head.messages): void {
    this.head.lastreadno = Math.max(this.head.lastreadno, no)
    this.report.tell()
    this.checkUnread()
  }

  checkInContacts(): void {
    const { contacts } = Userlist
    const { head } = this
    if (!contacts || !this.isPrivateOrTeam) return
    const isRecent = contacts.options.showall || nowSeconds() - (head.lastmessagetime ?? 0) < DAY
    if (!this.hasUnread && (head.deleted || !isRecent)) return
    head.deleted = false
    contacts.addChat(this)
  }

  // ---- Showing

  /** `key` is what the user has begun to type. */
  async show({ key = '' }: { key?: string } = {}): Promise<void> {
    await cssInject('chat')
    await show(this.holder)
    if (key.trim() && this.isEmpty) this.typing.line.offer(key)
  }

  hide(): void {
    void hide(this.holder)
  }

  async toggle(): Promise<void> {
    await cssInject('chat')
    await toggleVisible(this.holder)
  }

  close(): void {
    const around = this.holder.closest('.bigwindow')
    void hide(around ?? this.holder)
    if (!around) this.holder.dispatchEvent(new Event('chatclose', { bubbles: true }))
  }

  /** Takes the chat out of the list, until it has news. */
  delete(): void {
    this.head.deleted = true
    this.history.storeHead()
    Userlist.contacts?.removeChat(this)
    this.close()
  }

  /** The window is needed no more: its table is gone, or its user. */
  remove(): void {
    this.subscribeItem()
    this.watcher.disconnect()
    this.holder.remove()
    if (windows.get(this.id) === this) windows.delete(this.id)
  }

  hasFocus(): boolean {
    return document.activeElement === this.input
  }

  focus(): void {
    this.input.focus()
  }

  setParent(parent: HTMLElement): void {
    if (this.holder.parentElement !== parent) parent.append(this.holder)
    this.holder.classList.toggle('headless', parent.dataset.chathead === 'no')
  }

  setReadOnly(on: boolean): void {
    this.holder.classList.toggle('readonly', on)
  }

  setRecipient(name?: string, text?: string): void {
    if (!this.isPrivateOrTeam) this.typing.addressee.set(name, text)
  }

  onMaximize(): void {
    this.intake.list.follow()
    this.checkUnread()
  }

  checkAlwaysVisible(): void {
    const { chatAlways = false, chatBottom } = this.game ?? {}
    this.holder.classList.toggle('always', chatAlways)
    this.holder.classList.toggle('fade', !chatAlways)
    if (this.icon) this.icon.hidden = chatAlways
    void cssInject('chat').then(() => chatBottom || makeVisible(this.holder, this.game?.chatAlways || this.hasFocus()))
  }

  private joinTable(game: ChatTable): void {
    const { addressee } = this.typing
    const check = () => addressee.checkSelectors()
    check()
    void cssInject('chat')
    game.installLittle('chat', this, true)
    game.route('game', check)
    game.route('placechanged', check)
    if (game.chatAlways) this.checkAlwaysVisible()
  }

  private messageClick({ target }: MouseEvent): void {
    const line = this.isPrivateOrTeam
      ? undefined
      : this.intake.list.lines.findLast(({ body }) => body.contains(target as Node))
    if (line) this.typing.addressee.replyTo(line.message, line.body.dataset.type)
  }

  private wasShown(): void {
    if (!this.holder.checkVisibility()) return
    this.onMaximize()
    if (this.hasUnread) setTimeout(() => this.checkUnread(), FADE_MS)
    if (assist.is(this.id)) this.typing.greet()
    else {
      void this.history.fetch('onshow')
      void this.bar.warn()
    }
    this.bar.check()
    Bus.fire('originopened', `chat_${this.id}`)
  }
}

function makeTableButton(): HTMLElement {
  const button = construct('button.control.chatbutton.badge.chat_icon[type=button]')
  setLabel(button, '{Chat}')
  setContent(button, icon('chat'))
  return button
}
