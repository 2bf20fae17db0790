import { env } from '../base/env'
import { log } from '../base/log'
import { markup } from '../base/markup'
import { media } from '../base/read-env'
import { modules } from '../base/registry'
import { fillSlot } from '../base/slots'
import { addressee, type Recipient } from '../core/addressee'
import { User } from '../core/users/user'
import { isGuest } from '../gate/session'
import { construct } from '../runtime/kit/construct'
import { html } from '../runtime/kit/elements'
import type { Page } from '../runtime/shell/page'
import type { Sheets } from '../runtime/shell/sheets'
import type { Shell } from '../runtime/shell/shell'
import { moveNode } from '../runtime/tabs/move-node'
import { OzuTabs, type TabClick } from '../runtime/tabs/tabs'
import { Channels } from './channels'
import { ChatPlace } from './chat-place'
import { type ChatLine, desc, type PanelChat, type PanelFrame, type StatusLine } from './frame'
import { Groups } from './groups'
import { Lookers } from './lookers'
import type { PageChat, PageOptions, Registration } from './registration'
import { Serving } from './serving'
import { greet } from './welcome'

export type { ChatLine, StatusLine } from './frame'
export type { PageChat, PageOptions, PageTab, Registration } from './registration'

declare module '../base/slots' {
  interface Slots {
    /** Puts a line into the side panel's chat. */
    pushEther(line: ChatLine): void
    /** Shows there that something is under way; undefined while nobody would see it. */
    etherStatus(text: string): StatusLine | undefined
  }
}

/** Over the chat where it is a phone's page: its name, and the place that tells of a lost connection. */
const CHAT_HEAD = markup`<div class="pagehead flexline"><h1>{Chat}</h1>
  <span class="track_disconnected display_none"><span class="track_disconnected_text"></span></span></div>`

let made: Rightpanel | undefined

/** The one side panel; undefined until the lobby has made it, and in editions that have none. */
export const rightpanel = (): Rightpanel | undefined => made

export function makeRightpanel(header: Element, stack: Sheets): Rightpanel {
  made ??= new Rightpanel(header, stack)
  modules.rightpanel = made
  return made
}

/**
 * The column beside the pages: the user, the people online, and one chat for all the user's channels. It serves the
 * page in front. On phones its parts are pages behind the tab bar.
 */
export class Rightpanel implements PanelFrame {
  readonly holder = document.createElement('div')
  readonly myselfBox = construct('.sheet.myselfbox.flexline.center')
  readonly tabs = new OzuTabs()
  readonly chat: PanelChat
  readonly friends: HTMLElement
  readonly shell: Shell
  peoplePage: Page | undefined
  chatPage: Page | undefined
  page: Page | undefined

  private readonly serving: Serving
  private readonly chatPlace: ChatPlace
  private readonly channels: Channels
  private readonly groups: Groups
  private readonly lookers: Lookers
  /** The room or table that was in front last. */
  private lastPlace: Page | undefined
  /** The user has pressed a tab: the panel no longer chooses. */
  private userChose = false

  constructor(
    private readonly header: Element,
    private readonly stack: Sheets,
  ) {
    this.shell = stack.shell
    this.page = this.lastPlace = stack.current
    this.holder.id = 'rightpanel'
    this.holder.role = 'complementary'
    this.shell.holder.append(this.holder)
    this.chat = makeChat()
    this.holder.append(this.myselfBox, this.chat, this.tabs)
    this.tabs.classList.add('sheet')

    this.lookers = new Lookers(this, () => this.chooseList())
    this.channels = new Channels(this)
    this.serving = new Serving(this, () => {
      this.updateLookers()
      this.channels.updateRoom()
    })
    this.groups = new Groups(
      this,
      clubs => this.channels.setClubs(clubs),
      () => this.chooseList(),
      () => this.groups && this.serving.serve(),
    )
    this.friends = this.groups.list
    this.tabs.append(this.friends, this.lookers.list)
    this.chatPlace = new ChatPlace(this)
    this.tabs.addEventListener('tabclick', ({ detail }) => this.tabPressed(detail))
    this.followPages()
    this.followChat(this.chat)
    this.makePhonePages()
    this.placeMyself()
    this.placeParts()
    fillSlot('pushEther', line => this.pushEther(line))
    fillSlot('etherStatus', text => this.etherStatus(text))
    fillSlot('leaveTabPage', () => this.leavePhonePage())
  }

  get place(): Page | undefined {
    return this.serving.chatPlaceOf(this.isPhonePage(this.page) ? this.lastPlace : this.page)
  }

  /**
   * On its own page the chat has no list beside it to choose from; pages of the router, and an analysis that a link
   * opened, have no room to talk in.
   */
  get fallbackChat(): PageChat | undefined {
    const isRoomless = env.ROUTING || this.serving.of(this.place)?.chat.kind === 'none'
    return isRoomless || this.isPhonePage(this.page) ? this.groups.chosen : undefined
  }

  get usual(): Recipient | undefined {
    return isGuest() ? undefined : this.groups.usual
  }

  get visible(): boolean {
    return this.shell.wide
  }

  get isPhone(): boolean {
    return this.shell.tabbed && this.peoplePage !== undefined
  }

  /** The page tells what the panel shall do for it while it is in front. */
  register(page: Page | undefined, options: PageOptions = {}): Registration | undefined {
    return this.serving.register(page, options)
  }

  isServing(page: Page | undefined): boolean {
    return this.serving.isServing(page)
  }

  /** Shows who is online of the club whose room is in view; without a club whom the user has chosen to see. */
  selectGroup(club?: string | number): void {
    this.groups.visit(club ? String(club) : undefined)
    if (club) this.tabs.selectChild(this.friends)
  }

  /** The chat follows the room's messages while the room's page is in front. */
  setRoomChannel(key: string | undefined, title?: string, page?: Page): void {
    this.channels.setRoom(key, title, page)
  }

  pushEther(line: ChatLine | undefined): void {
    const { chat } = this
    if (!line) return
    if (chat.receiveExternal) chat.receiveExternal(line)
    else void customElements.whenDefined('ozu-chat').then(() => chat.receiveExternal?.(line))
  }

  etherStatus(text: string): StatusLine | undefined {
    return this.visible ? this.chat.addStatus?.(text) : undefined
  }

  // ---- The page in front

  private followPages(): void {
    const { holder } = this.shell
    holder.addEventListener('swipechange', ({ detail: { page } }) => {
      this.page = page
      if (!this.isPhonePage(page)) this.lastPlace = page
      log(`rightpanel: active page -> ${desc(page)}${this.serving.of(page) ? '' : ' (no registration)'}`)
      this.serving.serve()
      // The page may still be building its hall.
      setTimeout(() => this.updateLookers())
    })
    holder.addEventListener('widechange', () => {
      this.placeMyself()
      this.placeParts()
    })
    holder.addEventListener('tabbar', () => {
      this.makePhonePages()
      this.placeParts()
    })
    media('mediaRightPanelRoomy').addEventListener('change', () => this.placeMyself())
    void customElements.whenDefined('ozu-header').then(() => this.placeMyself())
  }

  private updateLookers(): void {
    this.lookers.update(this.serving.of(this.page)?.chat)
  }

  // ---- Where the parts stand

  private makePhonePages(): void {
    if (this.peoplePage || !this.shell.tabbar) return
    this.peoplePage = this.makePhonePage('people')
    this.chatPage = this.makePhonePage('chat')
    // The page router has one header over all pages.
    if (!env.ROUTING) this.chatPage.append(html(CHAT_HEAD)!)
  }

  private makePhonePage(name: 'people' | 'chat'): Page {
    const page: Page = construct('.mobilepage')
    page.dataset.swipeid = name
    page.notifierPlace = page
    this.stack.addPage(page, true)
    this.shell.setTabPage(name, page)
    return page
  }

  private placeParts(): void {
    const { holder, tabs, chat, peoplePage, chatPage } = this
    this.updateLookers()
    if (this.isPhone && peoplePage) {
      if (tabs.parentElement !== peoplePage) {
        tabs.takeOut(chat)
        moveNode(peoplePage, tabs)
      }
      if (chatPage && chat.parentElement !== chatPage) {
        moveNode(chatPage, chat)
        chat.style.display = ''
      }
      return
    }
    if (tabs.parentElement !== holder) moveNode(holder, tabs)
    if (chat.parentElement === peoplePage || chat.parentElement === chatPage) moveNode(holder, chat)
    this.chatPlace.check()
    // Whoever turns the phone would look at a page that has just lost everything to the panel.
    this.leavePhonePage()
  }

  private leavePhonePage(): boolean {
    if (!this.isPhonePage(this.page)) return false
    if (!this.lastPlace?.isConnected) return this.shell.goto('room')
    this.stack.replace(this.lastPlace)
    return true
  }

  private isPhonePage(page: Page | undefined): boolean {
    return page !== undefined && (page === this.peoplePage || page === this.chatPage)
  }

  /** On high screens the user's own block stands here instead of in the header. */
  private placeMyself(): void {
    const isHere = this.visible && media('mediaRightPanelRoomy').matches
    const myself = this.myselfBox.querySelector('.myself') ?? this.header.querySelector('.myself')
    const slot = this.header.querySelector('.myselfwrap')
    const place = isHere ? this.myselfBox : slot
    if (myself && slot && place && myself.parentElement !== place) moveNode(place, myself)
    this.myselfBox.hidden = !isHere
    this.holder.classList.toggle('nomyself', !isHere)
    this.serving.serve()
  }

  // ---- People and chat

  /** Shows the people of the place while no friend is online. A tab that the user or a page has opened stays. */
  private chooseList(): void {
    const { tabs, friends, lookers, groups } = this
    if (this.userChose || groups.club || (tabs.open !== friends && tabs.open !== lookers.list)) return
    tabs.selectChild(groups.count > 0 || lookers.count === 0 ? friends : lookers.list)
  }

  private tabPressed({ child, cell, reclick }: TabClick): void {
    this.userChose = true
    if (child === this.friends) {
      if (reclick) this.groups.openMenu(cell)
      else if (this.friends.dataset.chat === 'byicon') this.groups.writeTo(media('mediaPanelSplit').matches)
    } else if (child === this.lookers.list) {
      addressee.choose()
      if (media('mediaPanelSplit').matches && this.visible) this.chat.focus()
    }
  }

  private followChat(chat: PanelChat): void {
    chat.recipientOptions = () => [this.groups.asRecipient, this.groups.chosen]
    this.friends.addEventListener('click', event => this.tapPerson(event, chat), { capture: true })
    void customElements.whenDefined('ozu-chat').then(() => {
      customElements.upgrade(chat)
      this.channels.update()
      this.channels.updateRoom()
    })
    void greet(
      () => this.visible,
      line => this.pushEther(line),
    )
  }

  /** A tap on a person turns the chat to them; pictures open the card, links lead to where the person is. */
  private tapPerson(event: MouseEvent, chat: PanelChat): void {
    const onPhone = this.peoplePage?.contains(this.friends) ?? false
    if (!onPhone && !this.shell.wide && !this.shell.panelover) return
    const target = event.target as Element
    if (target.closest('img, [data-action], a[href]')) return
    const entry = target.closest<HTMLElement>('.viewelement')
    const id = entry?.dataset.vid
    if (!id) return
    event.stopPropagation()
    event.preventDefault()
    const name = User.get(id)?.getShowName || entry.querySelector('.username')?.textContent || id
    log(`rightpanel: people tap -> private to ${id} (${onPhone ? 'mobile' : 'panel'})`)
    addressee.choose({ recipient: id, title: name, kind: 'private' })
    if (onPhone) {
      if (this.shell.goto('chat')) chat.focus()
      return
    }
    if (this.tabs.contains(chat)) this.tabs.selectChild(chat)
    if (matchMedia('(pointer: fine)').matches) chat.focus()
  }
}

function makeChat(): PanelChat {
  const chat: PanelChat = document.createElement('ozu-chat')
  Object.assign(chat.dataset, {
    keep: '1',
    catchkey: '1',
    showsource: '1',
    nodays: '1',
    caption: '{Chat}',
    icon: 'chat',
  })
  chat.style.order = '20'
  chat.addressee = addressee
  return chat
}
