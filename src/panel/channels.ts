import { log } from '../base/log'
import { slot } from '../base/slots'
import { textOf } from '../gate/read'
import { wsGate } from '../gate/ws-gate'
import type { Page } from '../runtime/shell/page'
import type { PanelFrame } from './frame'

declare module '../base/slots' {
  interface Slots {
    /** What a room is called, by its number. */
    roomTitleOf(id: string): string | undefined
  }
}

/** From then on the service sends the chats of all clubs through one pattern; it may say so earlier or later. */
const GROUP_CHAT_FROM = Date.UTC(2026, 10, 1)
const ALL_CLUBS = '@team_*'

interface RoomChannel {
  key: string | undefined
  title: string
  page: Page | undefined
}

/** The channels that the panel's chat follows, besides that of the page in front. */
export class Channels {
  private clubs: ReadonlySet<string> = new Set()
  private byPattern: boolean
  /** Keys of clubs followed one by one. */
  private readonly added = new Set<string>()
  private room: RoomChannel = { key: undefined, title: '', page: undefined }
  private roomKey: string | undefined

  constructor(
    private readonly panel: PanelFrame,
    now = Date.now(),
  ) {
    this.byPattern = now >= GROUP_CHAT_FROM
    wsGate.subscribe('server.groupchat', value => this.setMode(textOf(value)))
  }

  setClubs(clubs: ReadonlySet<string>): void {
    this.clubs = clubs
    this.update()
  }

  /** Follows the channels again: the chat element may have come to life since. */
  update(): void {
    const { chat } = this.panel
    if (!chat?.addChannel) return
    chat.addPrivateChannel?.('_me.message', 'Private')
    chat.addGroupChannel?.('marker_*', id => slot('roomTitleOf')?.(id) || `{Room} ${id}`)
    const wanted = new Set(this.byPattern ? [] : [...this.clubs].map(club => `team_${club}.message`))
    for (const key of this.added) if (!wanted.has(key)) chat.removeChannel?.(key)
    if (this.byPattern) chat.addGroupChannel?.(ALL_CLUBS, sourceOf)
    else chat.removeGroupChannel?.(ALL_CLUBS)
    for (const club of this.byPattern ? [] : this.clubs) {
      const key = `team_${club}.message`
      if (!this.added.has(key)) chat.addChannel(key, sourceOf(club))
    }
    this.added.clear()
    for (const key of wanted) this.added.add(key)
  }

  setRoom(key: string | undefined, title = '', page?: Page): void {
    this.room = { key, title, page }
    this.updateRoom()
  }

  /** The room's chat is followed only while its page is in front, or behind a phone's tab. */
  updateRoom(): void {
    const { chat, place } = this.panel
    if (!chat?.addChannel) return
    const { key, title, page: roomPage } = this.room
    const wanted = roomPage && roomPage === place ? key : undefined
    if (wanted === this.roomKey) return
    if (this.roomKey) chat.removeChannel?.(this.roomKey)
    this.roomKey = wanted
    if (wanted) chat.addChannel(wanted, title)
  }

  private setMode(value: string | undefined): void {
    if (!value) return
    const byPattern = Number(value) !== 0
    if (byPattern === this.byPattern) return
    this.byPattern = byPattern
    const way = byPattern ? '"@team_*"' : '"team_<id>" subscriptions'
    log(`rightpanel: server.groupchat=${value} — team chat via ${way}`)
    this.update()
  }
}

/** The chat finds the club's name itself: a line may come before it. */
const sourceOf = (club: string) => `team_${club}`
