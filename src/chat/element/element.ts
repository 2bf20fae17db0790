import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { Scope } from '../../base/scope'
import { tabStored } from '../../base/storage'
import type { Addressee, Recipient } from '../../core/addressee'
import { isMute } from '../../core/core'
import { isGuest, session } from '../../gate/session'
import type { StatusLine } from '../../panel/frame'
import '../../people/person'
import { construct } from '../../runtime/kit/elements'
import { embedded, getHiresIcon } from '../../runtime/pictures/addresses'
import { dress } from '../../runtime/styles'
import { assist } from '../assist/assist'
import { claimTab } from '../tab-cache'
import { Composer } from './composer'
import { type ChatEntry, normalizeWire } from './entry'
import { Feed } from './feed'
import { dropOldHistories } from './history'
import { type Label, Sources } from './sources'

const ATTRIBUTES = ['title', 'channel', 'recipient', 'recipientkind', 'recipienticon', 'key', 'readonly']
/** An element that is only moved is back in the page sooner. */
const RELEASE_MS = 1000

interface Parts {
  feed: Feed
  sources: Sources
  composer: Composer
}

/**
 * One running list of chat lines with an input under it. It shows the chat of `data-key`, or the topic of
 * `data-channel` and whatever channels its owner adds: <ozu-chat data-key="table:77"></ozu-chat>
 */
export class OzuChat extends HTMLElement {
  static readonly observedAttributes = ATTRIBUTES.map(name => `data-${name}`)

  // Owners set these hooks also before the element is defined: nothing here may overwrite them.
  declare messageFilter: ((entry: ChatEntry) => boolean) | undefined
  declare recipientOptions: (() => Recipient[]) | undefined
  /** Whom lines are for, if others have a say in that; else the attributes name the place. */
  declare addressee: Addressee | undefined
  /** Takes the typed text instead of a chat. */
  declare onsend: ((text: string) => void) | undefined
  /** Gets the unread count as `data-badge`. */
  declare badgeIcon: HTMLElement | undefined

  private built: Parts | undefined
  private connection: Scope | undefined
  private releasing: ReturnType<typeof setTimeout> | undefined
  private cover: HTMLElement | undefined
  private count = 0
  private isOnScreen = false
  /** Whose lines these are. */
  private user: string | undefined
  private wasGuest = false

  connectedCallback(): void {
    clearTimeout(this.releasing)
    const { sources, composer } = this.parts
    if (this.connection) return
    const scope = (this.connection = new Scope())
    const watcher = new IntersectionObserver(changes => {
      this.isOnScreen = changes.at(-1)?.isIntersecting ?? false
      if (this.isSeen) this.markRead()
    })
    scope.listen(document, 'visibilitychange', () => this.isSeen && this.markRead())
    watcher.observe(this)
    scope.add(() => watcher.disconnect())
    scope.add(Bus.on('loggedin', () => this.userChanged(session.uid)))
    scope.add(Bus.on('loggedout', () => this.userChanged(undefined)))
    scope.add(Bus.on('mutes', () => this.parts.feed.list.hideWriters(isMute)))
    scope.add(() => sources.pause())
    composer.connect(scope)
    sources.resume()
    this.userChanged(session.uid)
  }

  disconnectedCallback(): void {
    clearTimeout(this.releasing)
    this.releasing = setTimeout(() => {
      this.connection?.end()
      this.connection = undefined
    }, RELEASE_MS)
  }

  private get isSeen(): boolean {
    return this.isOnScreen && !document.hidden
  }

  get unread(): number {
    return this.count
  }

  showLastLine(): void {
    this.parts.feed.list.follow()
  }

  markRead(): void {
    this.setUnread(0)
  }

  addChannel(topic: string, source?: Label): void {
    this.parts.sources.addChannel(topic, source)
  }

  /** Of all that the topic carries, only lines between two people. */
  addPrivateChannel(topic: string, source?: Label): void {
    this.parts.sources.addPrivateChannel(topic, source)
  }

  removeChannel(topic: string): void {
    this.parts.sources.removeChannel(topic)
  }

  /** Hears all topics that begin alike ("marker_*"), without subscribing any. */
  addGroupChannel(mask: string, source?: (postfix: string) => string): void {
    this.parts.sources.addGroupChannel(mask, source)
  }

  removeGroupChannel(mask: string): void {
    this.parts.sources.removeGroupChannel(mask)
  }

  override focus(): void {
    this.input.focus()
  }

  get input(): HTMLInputElement {
    return this.parts.composer.line.input
  }

  /** The user turns to somebody; without a recipient to the place in view. */
  selectRecipient(recipient?: string, title?: string, kind?: string): void {
    this.parts.composer.addressee.choose(recipient ? { recipient, title, kind } : undefined)
  }

  /** The same while nobody is chosen. */
  selectDefaultRecipient(recipient?: string, title?: string): void {
    if (!this.parts.composer.addressee.choice) this.selectRecipient(recipient, title)
  }

  /** A line from another part of the page, as an entry or as it came over the wire. */
  receiveExternal(value: unknown): void {
    const entry = normalizeWire(value)
    if (entry) this.parts.feed.accept(entry, false)
  }

  attributeChangedCallback(): void {
    if (this.connection) this.refresh()
  }

  /** To be called when another `messageFilter` holds, or the same one judges otherwise. */
  checkLines(): void {
    this.built?.feed.checkLines()
  }

  addStatus(text: string): StatusLine {
    return this.parts.feed.addStatus(text)
  }

  /** Gives the line's element; with `loading` it is history, neither stored nor counted. */
  addMessage(entry: ChatEntry | string, loading = false): HTMLElement | undefined {
    return this.parts.feed.show(typeof entry === 'string' ? { text: entry } : entry, loading)?.body
  }

  clear(): void {
    this.parts.feed.clear()
  }

  private get parts(): Parts {
    if (this.built) return this.built
    log('ozu-chat: built (upgrade complete)')
    assist.start()
    dress(this, 'chat')
    this.classList.add('chat_area')
    const feed = new Feed({
      dataset: this.dataset,
      passes: entry => this.messageFilter?.(entry) ?? true,
      isKeptByService: () => sources.isService,
      shown: (entry, loading, block) => this.shown(entry, loading, block),
      arrived: seed => composer.arrived(seed),
    })
    const sources: Sources = new Sources(this, feed)
    const composer: Composer = new Composer(this, feed)
    this.built = { feed, sources, composer }
    this.append(feed.list.element, composer.bugOffer, composer.line.element)
    feed.restore()
    composer.restoreDraft()
    return this.built
  }

  private userChanged(user: string | undefined): void {
    const hasLeft = this.user !== undefined && user !== this.user
    const { composer, sources } = this.parts
    const former = this.wasGuest ? undefined : this.user
    this.user = user
    this.wasGuest = isGuest()
    if (user) tabStored.set('chatuser', user)
    if (hasLeft && !Number(this.dataset.keeponlogout)) {
      this.clear()
      composer.leave(former)
      sources.pause()
      sources.resume()
    }
    composer.enter(user)
    this.refresh()
  }

  private refresh(): void {
    const { composer, sources } = this.parts
    const { recipientkind, key, readonly } = this.dataset
    const isCovered = (recipientkind === 'table' || key?.startsWith('table:') === true) && isGuest()
    composer.line.element.hidden = readonly === '1' || isCovered
    composer.placeChanged()
    sources.bind(isCovered)
    if (isCovered) {
      this.clear()
      this.cover ??= this.appendChild(makeCover())
    }
    if (this.cover) this.cover.hidden = !isCovered
  }

  private shown(msg: ChatEntry, loading: boolean, block: HTMLElement): void {
    if (!loading && !msg.mine && !this.isSeen) this.setUnread(this.count + 1)
    this.dispatchEvent(new CustomEvent('message', { detail: { msg, loading, block } }))
  }

  private setUnread(count: number): void {
    if (count === this.count) return
    this.count = count
    if (count > 0) this.badgeIcon?.setAttribute('data-badge', String(count))
    else this.badgeIcon?.removeAttribute('data-badge')
    this.dispatchEvent(new CustomEvent('unreadchange', { detail: { count } }))
  }
}

/** What a guest sees in the place of a table's chat. */
function makeCover(): HTMLElement {
  const cover = construct('.guestlogo')
  const { logo } = coreParams()
  if (logo) construct('img[alt=]', cover).src = logo.includes('/') ? embedded(logo) : getHiresIcon(logo, 128)
  construct('button[type=button] {Signintochat}', cover, () => Bus.fire('signin'))
  return cover
}

claimTab()
dropOldHistories()
customElements.define('ozu-chat', OzuChat)
