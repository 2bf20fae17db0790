import { Bus } from '../../base/bus'
import { slot } from '../../base/slots'
import { User } from '../../core/users/user'
import { construct, makeVisible } from '../../runtime/kit/elements'
import '../person'
import type { UsersviewOptions } from './options'

declare module '../../base/slots' {
  interface Slots {
    /** How many messages of a chat are unread; filled while the chats are loaded. */
    unreadOf(chatid: string): number | undefined
  }
}

/** A chat as the contacts list needs it. */
export interface ContactChat {
  id: string | number
  unread?: number | undefined
}

export const fullid = (id: string | number): string => (/^-?\d+$/.test(String(id)) ? `user_${id}` : String(id))

/**
 * People who follow a map of ids, with the badges of their chats. This much the first screen needs; `Usersview` adds
 * searching, fetching and choosing.
 */
export class Userlist {
  /** The list that the chats put their people into. */
  static contacts: Userlist | undefined

  readonly mainHolder = construct('.sheet.usersview.rem.noborder.display_none')
  readonly holder = construct('.userlist', this.mainHolder)
  protected readonly cards = new Map<string, HTMLElement>()

  constructor(readonly options: UsersviewOptions) {
    const { style, onclick, parent, contacts, show } = options
    this.holder.classList.toggle('line', style === 'line')
    if (typeof onclick === 'string' && onclick.includes('chat')) this.mainHolder.dataset.userclickparams = onclick
    this.mainHolder.classList.toggle('visible', show === true)
    parent?.append(this.mainHolder)
    if (!contacts) return
    Userlist.contacts = this
    Bus.on('loggedout', clearContacts)
  }

  get count(): number {
    return this.cards.size
  }

  entries(): IterableIterator<[id: string, card: HTMLElement]> {
    return this.cards.entries()
  }

  show(): void {
    this.mainHolder.classList.add('visible')
  }

  hide(): void {
    this.mainHolder.classList.remove('visible')
  }

  /** Lists exactly the people of the map; those who stay keep their cards, and so do clubs. */
  mset(map: ReadonlyMap<string, unknown> = new Map()): void {
    for (const id of [...this.cards.keys()]) if (!map.has(id) && !id.startsWith('team_')) this.drop(id)
    for (const id of map.keys()) this.add(id)
    if (!this.options.nohide) void makeVisible(this.mainHolder, this.count > 0)
    this.updateFriends()
  }

  clear(): void {
    for (const id of [...this.cards.keys()]) this.drop(id)
  }

  add(id: string): void {
    const user = this.cards.has(id) ? null : User.set(id)
    if (!user) return
    const card = personElement(user.id, this.options)
    markCard(card, id, user.itemid)
    // The person's name is the button, beside the link to where they play; the keyboard goes on from whoever was pressed.
    Object.assign(card, { role: 'listitem', tabIndex: -1 })
    this.holder.role = 'list'
    this.cards.set(id, card)
    this.holder.append(card)
  }

  addChat(chat: ContactChat): void {
    const id = String(chat.id)
    this.add(id)
    const card = this.cards.get(id)
    if (card) putChatBadge(card, id, chat.unread)
    this.show()
  }

  removeChat({ id }: ContactChat): void {
    if (this.cards.get(String(id))?.dataset.forchatid) this.drop(String(id))
  }

  updateFriends(): void {
    if (!this.options.showChatCounter && this.options.onclick !== 'chat') return
    for (const [id, card] of this.cards) putChatBadge(card, id)
  }

  protected drop(id: string): void {
    this.cards.get(id)?.remove()
    this.cards.delete(id)
  }
}

const clearContacts = () => Userlist.contacts?.clear()

export function personElement(id: string, { style, person = 'full', personsize = 48 }: UsersviewOptions): HTMLElement {
  const element = document.createElement('ozu-person')
  Object.assign(element.dataset, { id, caption: person, size: personsize, layout: style === 'line' ? 'column' : 'row' })
  return element
}

export function markCard(card: HTMLElement, vid: string, origin: string): void {
  card.classList.add('viewelement', 'visible', 'control')
  Object.assign(card.dataset, { vid, origin })
}

function putChatBadge(card: HTMLElement, id: string, unread = slot('unreadOf')?.(id)): void {
  card.classList.add('badge', 'chatbadge', 'unreadcounter')
  card.dataset.forchatid = id
  if (unread === undefined && card.dataset.badge !== undefined) return
  card.dataset.badge = unread ? String(unread) : ''
  if (unread) card.style.order = '-1'
}
