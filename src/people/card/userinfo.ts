/*
 * Shows one reusable window about a person, with either the information pane or a private chat in
 * it. show() turns its argument into an id and hands it to setUser(), which loads what is needed,
 * draws the card and then opens the chat or asks for the ratings. Clicks are caught on the window
 * and looked up by their data-action. Since much of this waits for modules or replies, a counter
 * of openings and comparisons with the current user keep late results off a card that has moved
 * on.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { asWritten, markup } from '../../base/markup'
import { hasApi } from '../../base/params'
import { slot } from '../../base/slots'
import type { Chat } from '../../chat/windows/chat'
import { API } from '../../core/commands/api'
import { mayReview } from '../../core/me/sign-in'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { commandLine } from '../../gate/protocol/command-line'
import { recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { icon } from '../../runtime/icons'
import { closeDropDown, dropDownMenu } from '../../runtime/kit/dropdown'
import { hide, type ShownHooks } from '../../runtime/kit/elements'
import { makeBigWindow, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'
import { orderRatings, ratingsTable } from './ratings'

declare module '../../base/bus' {
  interface BusEvents {
    /** The full record of a person has come. */
    userfull: { id: string | number }
  }
}
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/userinfo': typeof import('./userinfo')
  }
}

export interface CardParams {
  /** The ratings are those within this club. */
  club_id?: string | number | undefined
  /** Games of this chain of tournaments come first. */
  chainid?: string | undefined
  /**
   * Adds a note under the badge; drawButtons() does not look at it.
   */
  nochat?: boolean | undefined
}

/** A record, an id, an origin, or the data of a control that asks for a card. */
type Somebody = User | string | number | { id?: unknown; origin?: unknown }

/** The service knows nobody of this id; guests and robots it is not asked about. */
const isNobody = (user: User) => !user.getShowName && !user.isrobot && !(Number(user.id) < 0)
/**
 * A module that fails to load gives undefined, and the callers then do without chats.
 */
const loadChats = async () => (await loadModule('mods/chat').catch(() => undefined))?.Chat

/** The one card that shows whoever was clicked: who it is, ratings, what can be done, and the private chat. */
class Userinfo {
  /**
   * Has to stay the first field: the initialisers below search in it through part().
   */
  readonly window = makeBigWindow(
    { id: 'userinfo', closeable: true, compact: true },
    markup`<div class="usercard">
      <button type="button" class="closebutton" data-action="close" aria-label="{Close}">${icon('close')}</button>
      <div class="userinfowindow"><div class="userinfo"></div><div class="userbuttons hideempty"></div><div class="userratings" tabindex="-1"></div></div>
      <div class="userchats" hidden></div>
    </div>`,
  )
  readonly infowindow = this.part('.userinfowindow')
  readonly chats = this.part('.userchats')
  user: User | undefined
  game: string | undefined
  params: CardParams = {}
  /**
   * The chat in the pane, or undefined while the information pane is shown.
   */
  private lastChat: Chat | undefined
  /** The chat shown here, when it stood open somewhere else. */
  private borrowed: { chat: string; place: HTMLElement } | undefined
  /**
   * Unknown until loadRecord() has the chat module; before that no complaint is offered.
   */
  private senders: ReadonlySet<string> | undefined
  /**
   * Ids whose complaint was accepted. The set lives as long as the card, so the button does not
   * return when the same person is opened again.
   */
  private readonly complained = new Set<string>()
  /** Counts the openings: what was asked for an earlier one is dropped. */
  private opening = 0

  /**
   * These listeners are never taken off, which fits a card that is created once and reused.
   */
  constructor() {
    this.window.addEventListener('click', event => this.click(event))
    // A chat in the pane has a show hook of its own, which has to hear that the window around it
    // has appeared.
    this.window.onShow = () => (this.lastChat?.holder as ShownHooks | undefined)?.onShow?.()
    this.window.onHide = () => {
      closeDropDown()
      this.giveChatBack()
    }
    // Which buttons there are depends on session.uid, so an open card redraws them when that
    // changes.
    Bus.on(['loggedin', 'loggedout'], () => this.window.open && this.drawButtons())
    Bus.on('userfull', ({ id }) => {
      if (this.window.open && String(id) === this.user?.id) this.draw()
    })
  }

  /**
   * Shows the given person. A string in `given` is a wish for the chat and leaves the params
   * empty; an object holds the params. The window is shown at the end, once the content is in
   * place.
   */
  async setUser(id: string, game: string | undefined, given: string | CardParams = {}): Promise<void> {
    const opening = ++this.opening
    const words = typeof given === 'string' ? given : ''
    // Everything is fetched side by side, and a person whose name is already known is not waited
    // for. The chat module is loaded here only if words were given.
    const [Chat] = await Promise.all([
      words ? loadChats() : undefined,
      cssInject('userinfo'),
      User.get(id)?.name ? undefined : User.whenloaded(id),
    ])
    const user = User.get(id)
    // A later call has raised the counter during the wait, so this one gives up before it touches
    // the card.
    if (!user || isNobody(user) || opening !== this.opening) return
    // Its entries are about whoever the card shows.
    if (user !== this.user) closeDropDown()
    this.user = user
    this.game = game
    this.params = typeof given === 'string' ? {} : given
    // The longer word has to be tested first, as the pattern would match "showchat" inside
    // "showchatnotempty". That word opens only a chat that already exists; the others open one in
    // any case.
    const isWished = words.includes('showchatnotempty') ? Chat?.isexist(user.id) : /showchat|forcechat/.test(words)
    // For the assistant the chat is wanted without any word and whatever mayReview() says.
    const wantsChat = user.id === slot('assistant')?.().uid || (isWished && !mayReview())
    // Must come before openChat(): drawing ends with the information pane and would put the chat
    // away again.
    this.draw()
    if (wantsChat && !user.isMe) await this.openChat()
    else this.loadRecord(user)
    // Opening the chat may have taken a while, so the counter is asked once more.
    if (opening === this.opening) await this.window.show()
  }

  /**
   * The result is not checked: the selector must match something that is in the window at that
   * moment, and "[name=ratings1]" is there only after a ratings table was drawn.
   */
  private part(selector: string): HTMLElement {
    return this.window.querySelector(selector)!
  }

  private draw(): void {
    const { user } = this
    if (!user) return
    const badge = fillPlayerHTML(user, { name: '{Player}', size: 96, nozoom: true, noinfo: true })
    setContent(this.part('.userinfo'), markup`${badge}${this.params.nochat && markup`<p class="soft">🚫 {Nochat}</p>`}`)
    this.window.ariaLabel = user.getShowName
    this.drawButtons()
    this.showPane(undefined)
  }

  private drawButtons(): void {
    const { user } = this
    const row = this.part('.userbuttons')
    // No buttons without a session, on one's own card, or for anything but a user, such as a club.
    if (!user || !session.uid || user.isMe || user.objectid !== 'user') {
      setContent(row, '')
      return
    }
    const { id, isrobot } = user
    const [isMuted, isFriend] = [core.myMutes.has(id), core.myFriends.has(id)]
    // Has to be read before setContent() replaces the buttons, as the focus goes with the old
    // ones; the first new button gets it back.
    const hadFocus = row.contains(document.activeElement)
    // Muting outranks friendship: somebody in both sets is shown as muted.
    const label = isMuted ? '🔕 {Mutedperson}' : isFriend ? '🤝 {Friend}' : '{Addtofriend}'
    const button = (action: string, text: string) =>
      markup`<button type="button" data-action="${action}">${text}</button>`
    setContent(
      row,
      markup`<span class="relation${isFriend && !isMuted && ' isfriend'}">${button('friend', label)}${
        !isFriend &&
        markup`<button type="button" data-action="add_dropdown" aria-label="{More}" aria-haspopup="menu">${icon('down')}</button>`
      }</span>${!isMuted && !isrobot && !mayReview() && button('openchat', '💬 {Chat}')}${
        hasApi() && !isrobot && this.senders?.has(id) && !this.complained.has(id) && button('complain', '{Complain}')
      }${core.ADMIN && button('forcepetition', 'Petition!')}`,
    )
    if (hadFocus) row.querySelector('button')?.focus()
  }

  /**
   * Switches between the two panes: a chat hides the information, and undefined brings it back.
   */
  private showPane(chat: typeof this.lastChat): void {
    this.lastChat = chat
    // Earlier chats may still stand in the pane, so all but the chosen one are hidden.
    for (const other of this.chats.children) if (other !== chat?.holder) void hide(other)
    // A chat has a close control in its head.
    this.part('.usercard > .closebutton').hidden = chat !== undefined
    this.chats.hidden = !chat
    this.infowindow.hidden = chat !== undefined
  }

  private loadRecord(user: User): void {
    void loadChats().then(Chat => {
      this.senders = Chat?.allSenders
      // Only now can the complaint button appear, so the buttons are drawn again for somebody who
      // has written.
      if (this.senders?.has(user.id)) this.drawButtons()
    })
    const hasRatings = hasApi() && user.objectid === 'user'
    this.part('.userratings').hidden = !hasRatings
    if (!hasRatings) return
    // What the reply tells reaches the page through the fields that follow the person.
    void API('/user_getfull', { user_id: user.id, team_id: this.params.club_id }, 'internal')
    void this.loadRatings(user)
  }

  private async loadRatings(user: User): Promise<void> {
    // Both are taken before the wait. If the card has been opened anew when the reply comes, the
    // numbers differ and the reply is dropped.
    const { opening, params } = this
    const place = this.part('.userratings')
    setContent(place, markup`${[1, 2, 3].map(() => markup`<div class="skeleton"></div>`)}`)
    const reply = await API('/user_getratings', { user_id: user.id, team_id: params.club_id }, 'internal')
    if (opening !== this.opening) return
    // False means that the request failed and brings the button for another try. An empty list is
    // truthy and goes to ratingsTable(), which says that there are no ratings yet.
    const ratings = !!reply?.ok && orderRatings(recordOf(reply.result ?? reply).gamestat, this.game, params.chainid)
    setContent(
      place,
      ratings
        ? ratingsTable(ratings)
        : markup`<button type="button" data-action="reloadratings">{Reloadratings}</button>`,
    )
  }

  private showAllRatings(control: HTMLElement): void {
    this.part('[name=ratings1]').hidden = false
    control.hidden = true
    // The button that had the focus is hidden now, so the focus moves to the ratings, which can
    // take it through their tabindex of -1.
    this.part('.userratings').focus()
  }

  private async openChat(): Promise<void> {
    const { user } = this
    const Chat = await loadChats()
    // The card may have turned to somebody else while the module was loading.
    if (!user || !Chat || user !== this.user) return
    const holder = Chat.getBychatid(user.id)?.holder
    // Only a chat that can be seen elsewhere is borrowed; a hidden one has no place to go back to.
    const place = holder?.checkVisibility() ? holder.parentElement : undefined
    // The chat borrowed before goes back first, since the next line would overwrite the note of
    // where it belongs. If the wanted chat is already in this pane, nothing is returned.
    if (place !== this.chats) this.giveChatBack()
    if (place && place !== this.chats) this.borrowed = { chat: user.id, place }
    this.showPane(Chat.putChat(user.id, this.chats))
  }

  /** A chat has one window: the page that had it open misses it. */
  private giveChatBack(): void {
    const { borrowed } = this
    // Cleared at once, so that a second call, say from closing the window, does not return the
    // same chat twice.
    this.borrowed = undefined
    // The page may be gone, or show another chat by now.
    if (!borrowed?.place.checkVisibility() || borrowed.place.querySelector('.chat_area.visible')) return
    void loadChats().then(Chat => Chat?.putChat(borrowed.chat, borrowed.place))
  }

  private click(event: MouseEvent): void {
    const control = (event.target as Element).closest<HTMLElement>('[data-action]')
    const { user } = this
    // The chat in the pane has actions of the same names.
    if (!control || !user || this.chats.contains(control)) return
    // The table is built for each click, so its entries follow the mutes and friends of that
    // moment. An action it does not hold is left to other listeners.
    const act = this.actions(user, control, event).get(control.dataset.action ?? '')
    if (!act) return
    event.stopPropagation()
    void act()
  }

  private actions(user: User, control: HTMLElement, event: MouseEvent): Map<string, () => unknown> {
    const { id } = user
    const { myMutes, myFriends } = core
    const isKnown = myMutes.has(id) || myFriends.has(id)
    // Sends the command first and changes the local sets only if it succeeded; after a refusal the
    // buttons stay as they are.
    const relate = async (type: string, note?: () => unknown) => {
      if (!(await wsGate.sendCommand(commandLine(type, { data: id }))).ok) return
      note?.()
      this.drawButtons()
    }
    // Hung on the parent of the button, the element that also holds the label beside the arrow.
    const menu = () => dropDownMenu(relationMenu(isKnown), event, { target: control.parentElement ?? control })
    return new Map<string, () => unknown>([
      ['close', () => hide(this.window)],
      ['openchat', () => this.openChat()],
      ['reloadratings', () => this.loadRatings(user)],
      ['showall', () => this.showAllRatings(control)],
      ['add_dropdown', menu],
      ['friend', isKnown ? menu : () => relate('addtofriend', () => core.myFriends.set(id, ''))],
      ['mute', () => relate('mute', () => core.myMutes.set(id, ''))],
      ['noplay', () => relate('noplay')],
      ['forcepetition', () => relate('forcepetition', () => toast('{Petitionrequested}'))],
      [
        'relclear',
        myMutes.has(id)
          ? () => relate('removebad', () => core.myMutes.delete(id))
          : () => relate('removefriend', () => core.myFriends.delete(id)),
      ],
      ['complain', async () => (await this.complain(user)) && relate('mute', () => core.myMutes.set(id, ''))],
    ])
  }

  /** Whether a complaint was taken. */
  private async complain(user: User): Promise<boolean> {
    const kinds = [
      { action: 'abuse', name: '{Abuse}', picture: 'alert' },
      { action: 'other', name: '{Otherreason}', picture: 'flag' },
    ]
    // Without a choice, or without the module, there is no type and nothing is sent.
    const type = await (await loadModule('mods/tools'))?.select(kinds, {
      title: markup`${asWritten(user.getShowName)}: {complaint}`,
    })
    if (!type) return false
    const reply = await API('/complain', { abuser: user.id, type }, 'internal')
    toast(reply?.ok ? '{Complaintsent}' : textOf(reply?.error) || '{Noanswertryagain}')
    // Marked only on success, so after a failure the button stays for another try.
    if (reply?.ok) this.complained.add(user.id)
    this.drawButtons()
    return Boolean(reply?.ok)
  }
}

/**
 * A friend or a muted person can only be removed; the other choices are for those who are neither.
 */
const relationMenu = (isKnown: boolean) =>
  isKnown
    ? markup`<div class="decrement" data-action="relclear">{Remove}</div>`
    : markup`<div data-action="friend">🤝 {Addtofriend}</div><div data-action="mute">🔕 {Mute}</div><div data-action="noplay">⛔ {Noplay}</div>`

/**
 * Created by the first show() and kept from then on.
 */
let card: Userinfo | undefined

/** Opens the card of a person or club. `params` may be a word that asks for the chat: "showchatnotempty", "showchat". */
export async function show(given: Somebody, game?: string | null, params?: string | CardParams | null): Promise<void> {
  // A record's id goes before its origin, and the origin counts only if the id is null or
  // undefined.
  const named = typeof given === 'object' ? (given.id ?? (given as { origin?: unknown }).origin) : given
  const id = User.acceptId(textOf(named) ?? '')
  if (!id || (env.ZENTOLA && id === session.uid)) return
  card ??= new Userinfo()
  // Null has to become undefined here: a default value replaces only undefined, and setUser()
  // would otherwise keep null as its params.
  await card.setUser(id, game ?? undefined, params ?? undefined)
}

/** What `data-execute="userinfo."` calls. */
export default show

/**
 * "forcechat" asks for the chat even if there is none with this person yet.
 */
export const openChat = (given: Somebody): Promise<void> => show(given, undefined, 'forcechat')
