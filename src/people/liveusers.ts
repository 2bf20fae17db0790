/*
 * Shows the people of a live record and keeps their order by where they are. `bind` follows the
 * record named by `data-key`, and each value goes through `take` to `draw`, which merges the
 * record's people, the assistant and the absent members into one map for the view. Place changes
 * come back from the entries as 'livechange' events and become CSS orders. `bound`, `value` and
 * `silent` together decide whether an empty list may say so. `unbind` resets what belongs to one
 * record, and must run before another is followed.
 */
import { Bus } from '../base/bus'
import { log } from '../base/log'
import type { End } from '../base/scope'
import { slot } from '../base/slots'
import { followRecord } from '../core/follow-record'
import { mapOf } from '../gate/read'
import { session } from '../gate/session'
import { setLabel } from '../lang/phrases'
import { glideChildren } from '../runtime/animation/glide'
import { icon } from '../runtime/icons'
import { prefersStillness } from '../runtime/kit/elements'
import { loadModule } from '../runtime/modules/loader'
import { EmptyCover, type EmptyOffer } from './empty-cover'
import { LiveComponent } from './live-component'
import type { LiveChange, OzuPerson } from './person'
import { NOWHERE, PlaceOrder } from './place-order'
import { markPushOff } from './push-mark'
import { Userlist } from './users/list'

export { markPushOff }

/** How many people the list shows, and how many its record holds. */
export interface CountChange {
  count: number
  total: number
}

declare module '../base/slots' {
  interface Slots {
    /** The help assistant, who is listed among friends. */
    assistant(): { uid: string; present: boolean; onChange(changed: () => void): End }
  }
}
declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/liveusers': unknown
  }
}
declare global {
  interface HTMLElementTagNameMap {
    'ozu-liveusers': OzuLiveusers
  }
  interface HTMLElementEventMap {
    countchange: CustomEvent<CountChange>
    groupchat: Event
    emptyaction: Event
  }
}

/**
 * Other attributes, such as `data-hideself` or `data-detailsub`, are read at the next drawing or
 * binding but do not cause one.
 */
const ATTRIBUTES = ['key', 'chat', 'showoffline', 'allcount', 'exclude', 'empty', 'empty-action']
const EMPTY_AFTER = 2000
/** So long a list waits at most until it knows the order of its people. */
const ORDER_PATIENCE = 500
/** Those who begin to play within this time move to the top together. */
const GATHER_MOVES = 15_000
/** Larger groups do not offer to show everyone. */
const SMALL_GROUP = 15
const PUFF_MS = 250
/**
 * A string, because it is compared with `style.order`.
 */
const OFFLINE_ORDER = '9'

/**
 * People of a live record, such as the friends who are online: its value is a map of ids.
 * <ozu-liveusers data-key="_me.friendsonline" data-detailsub="1" data-empty="{nooneonline}"></ozu-liveusers>
 */
export class OzuLiveusers extends LiveComponent {
  static readonly observedAttributes = ATTRIBUTES.map(name => `data-${name}`)
  static override observeVisibility = true

  /** Gives the ids of all members of the group. Owners may set it before this module has loaded. */
  declare loadAll: (() => Promise<readonly unknown[] | undefined>) | undefined
  view: Userlist | undefined
  /**
   * `undefined` while the record has said nothing; a record that is null is kept as ''.
   */
  private value: unknown
  private bound = false
  /** The record has said nothing for so long that the list counts as empty. */
  private silent = false
  private silence: ReturnType<typeof setTimeout> | undefined
  private offline: readonly string[] = []
  /**
   * Rises with each request and each binding, so that a late answer of `loadAll` can be told from
   * the current one.
   */
  private loading = 0
  private watched: ReadonlySet<string> = new Set()
  private readonly order = new PlaceOrder()
  /** The list was or is unseen until the places of its people are there: they would jump about. */
  private ordering: ReturnType<typeof setTimeout> | undefined
  /**
   * The newest order of each person who moved while `gathering` runs.
   */
  private readonly moves = new Map<string, number>()
  private gathering: ReturnType<typeof setTimeout> | undefined
  private readonly cover = new EmptyCover(this)
  private chatButton: HTMLElement | undefined

  get count(): number {
    return this.view?.count ?? 0
  }

  get disabled(): boolean {
    return this.hasAttribute('disabled')
  }
  set disabled(on: boolean) {
    this.toggleAttribute('disabled', on)
  }

  clear(): void {
    this.view?.clear()
  }

  protected override build(): void {
    // Read once, when the inside is made; later changes to these attributes do not reach the view.
    const { onclick, style, person, personsize, contacts } = this.dataset
    this.view = new Userlist({
      parent: this,
      contacts: contacts === '1',
      show: true,
      nohide: true,
      onclick,
      style,
      person,
      personsize: Number(personsize) || undefined,
    })
    this.addEventListener('livechange', event => this.placeChanged(event.target as OzuPerson, event.detail))
    // A click on the free area asks for the chat too. Clicks on buttons are left out, so the chat
    // button does not ask twice.
    this.addEventListener('click', ({ target }) => {
      const isFree = !(target as Element).closest('ozu-person, button, a, .control')
      if (isFree && this.dataset.chat === 'byicon') this.tell('groupchat')
    })
    this.makeChatButton()
  }

  protected override onLive(): void {
    this.sub('push', () => ({ release: Bus.on('pushstate', () => markPushOff(this)) }))
    if (!this.bound) this.bind()
  }

  protected override onVisible(): void {
    // Takes up the record again after `onHidden` has let go of it.
    if (!this.bound) this.bind()
  }

  protected override onHidden(): void {
    // Nobody sees the list now, so everyone can be put in order without a visible jump.
    this.orderAll()
    // There are no rectangles when the list is not rendered at all, as with `display: none`. A
    // list that is merely scrolled away keeps its record.
    if (this.getClientRects().length === 0) this.unbind()
  }

  protected override onDead(): void {
    // The held things are already released here; this resets the timers and the remaining state.
    this.unbind()
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    // Before the inside is made there is nothing to update, and `onLive` will read the attributes
    // then.
    if (!this.isBuilt || before === after) return
    if (name === 'data-key') this.bind()
    else if (name === 'data-chat') this.makeChatButton()
    else if (name === 'data-showoffline') void this.loadOffline()
    else if (name === 'data-exclude') this.draw()
    else this.drawEmpty()
  }

  // ---- The record

  private bind(): void {
    // Must come first: `sub` would otherwise find the old 'record' and never open the new one.
    this.unbind()
    this.offline = []
    this.loading++
    // Removing the attribute calls `loadOffline` at once, which clears the absent members and
    // redraws.
    delete this.dataset.showoffline
    const { key, alwayson, assist } = this.dataset
    this.disabled = !key && alwayson !== '1'
    if (!key || !this.isConnected) {
      this.draw()
      return
    }
    // `followAssistant` and `drawEmpty` both depend on this, so it is set before either can run.
    this.bound = true
    this.sub('record', () => followRecord(key, value => this.take(value)))
    this.awaitValue()
    if (assist && slot('assistant')) this.followAssistant()
    else if (assist) void loadModule('mods/assist').then(() => this.followAssistant())
    this.draw()
  }

  private followAssistant(): void {
    // The module may have loaded after the list let go of its record; then nothing is followed.
    const assistant = this.bound ? slot('assistant')?.() : undefined
    if (!assistant) return
    this.sub('assistant', () => ({ release: assistant.onChange(() => this.draw()) }))
    this.draw()
  }

  private take(value: unknown): void {
    // `undefined` starts the wait for a value again, while null counts as an answer.
    if (value === undefined) this.awaitValue()
    else this.value = value ?? ''
    this.draw()
  }

  private awaitValue(): void {
    clearTimeout(this.silence)
    this.value = undefined
    this.silent = false
    // The people do not change when the wait ends, so only the cover is drawn again.
    this.silence = setTimeout(() => {
      this.silent = true
      this.drawEmpty()
    }, EMPTY_AFTER)
  }

  /**
   * The entries stay in the view until the next drawing; `bind` draws again itself.
   */
  private unbind(): void {
    clearTimeout(this.silence)
    this.bound = this.silent = false
    this.unsub('record')
    this.unsub('assistant')
    this.value = undefined
    this.watch(new Set())
    this.order.reset()
    clearTimeout(this.gathering)
    this.gathering = undefined
    this.endOrdering()
    this.ordering = undefined
  }

  /** Shows the group's absent members too. */
  private async loadOffline(): Promise<void> {
    const { loadAll } = this
    const loading = ++this.loading
    if (this.dataset.showoffline !== '1' || !loadAll) {
      this.offline = []
      this.draw()
      return
    }
    const all = await loadAll().catch((failure: unknown) => log(`liveusers: loadAll failed ${failure}`))
    // Say this was request 3 and the key has changed since: the counter has moved on, and the
    // answer is dropped.
    if (loading !== this.loading || this.dataset.showoffline !== '1') return
    if (all?.length) {
      // The keys of the record's map are strings, so a member 18 must become '18' to be recognised
      // as present.
      this.offline = all.map(String)
      this.draw()
    } else delete this.dataset.showoffline
  }

  // ---- Drawing

  private draw(): void {
    const { view } = this
    if (!view) return
    const people = this.people()
    // Taken before the assistant and the absent members join, since only the record's own people
    // are followed by place.
    const watched = new Set(people.keys())
    this.addAssistant(people)
    const isHere = (id: string) => people.has(id)
    // With members 18 and 19 and a record that holds 19, only 18 is absent.
    const absent = this.offline.filter(id => !isHere(id) && !this.isSkipped(id))
    for (const id of absent) people.set(id, 'offline')
    // Stands before the view changes, while the entries are still at their old places.
    this.glide()
    view.mset(people)
    for (const [id, entry] of view.entries()) {
      const isOffline = people.get(id) === 'offline'
      entry.classList.toggle('offline', isOffline)
      // Someone who comes back loses only this order; one that came from their place is kept.
      if (isOffline) entry.style.order = OFFLINE_ORDER
      else if (entry.style.order === OFFLINE_ORDER) entry.style.order = ''
      entry.dataset.presence = this.offline.length > 0 && !isOffline ? 'here' : ''
    }
    markPushOff(this)
    this.drawEmpty()
    this.watch(this.dataset.detailsub === undefined ? new Set() : watched)
    this.orderAll()
    // `count` includes the assistant and the absent members, while `total` is the size of the
    // record before anyone is left out.
    const detail: CountChange = { count: view.count, total: mapOf(this.value).size }
    this.dispatchEvent(new CustomEvent('countchange', { detail }))
  }

  private people(): Map<string, string> {
    return new Map([...mapOf(this.value)].filter(([id]) => !this.isSkipped(id)))
  }

  private isSkipped(id: string): boolean {
    const { hideself, exclude = '' } = this.dataset
    // The mere presence of `data-hideself` is enough, whatever its value. Whole ids are compared,
    // so '20 19' leaves out 19 but not 1.
    return (hideself !== undefined && id === session.uid) || exclude.split(/\s+/).includes(id)
  }

  private addAssistant(people: Map<string, string>): void {
    const { assist, key } = this.dataset
    const assistant = assist && assist === key && session.uid ? slot('assistant')?.() : undefined
    if (assistant?.present) people.set(assistant.uid, 'true')
  }

  private drawEmpty(): void {
    const { empty, emptyAction } = this.dataset
    const isEmpty = this.count === 0
    if (this.chatButton) this.chatButton.hidden = isEmpty
    // An empty list that still waits for its record shows no cover, since people may be about to
    // come.
    const isKnown = this.bound && (this.value !== undefined || this.silent)
    const offer: EmptyOffer = {
      text: empty ?? '',
      main: emptyAction ? [emptyAction, () => this.tell('emptyaction')] : undefined,
      other: this.everyone(),
    }
    this.cover.show(isEmpty && isKnown && empty ? offer : undefined)
  }

  /** Small groups offer to show their absent members. */
  private everyone(): EmptyOffer['other'] {
    const { allcount, showoffline } = this.dataset
    const members = Number(allcount)
    // Offers for 1 to 14 members. A missing `allcount` gives NaN, which fails both comparisons.
    if (!(members > 0 && members < SMALL_GROUP) || !this.loadAll || showoffline === '1') return undefined
    return [`{Showeveryone} (${members})`, () => this.setAttribute('data-showoffline', '1')]
  }

  private makeChatButton(): void {
    this.chatButton?.remove()
    this.chatButton = undefined
    if (this.dataset.chat !== 'byicon') return
    const button = document.createElement('button')
    button.className = 'groupchat'
    button.onclick = () => {
      if (!prefersStillness()) button.animate({ scale: [1, 1.2, 1] }, PUFF_MS)
      this.tell('groupchat', button)
    }
    setLabel(button, '{Chat}', 'title')
    button.innerHTML = icon('chat').html
    button.hidden = this.count === 0
    this.chatButton = button
    this.append(button)
  }

  private tell(event: 'groupchat' | 'emptyaction', from: HTMLElement = this): void {
    from.dispatchEvent(new Event(event, { bubbles: true }))
  }

  // ---- Where people are

  private watch(people: ReadonlySet<string>): void {
    this.watched = people
    // Each binding waits only once: `ordering` keeps its old timer id after the wait has ended.
    if (people.size > 0 && this.order.pending && this.ordering === undefined) {
      this.classList.add('ordering')
      this.ordering = setTimeout(() => this.endOrdering(), ORDER_PATIENCE)
    }
    for (const [id, entry] of this.view?.entries() ?? []) entry.dataset.live = people.has(id) ? '1' : ''
  }

  private placeChanged(entry: OzuPerson, { minor }: LiveChange): void {
    const id = entry.dataset.vid
    if (minor !== 'where' || !id || !this.watched.has(id)) return
    // Read before `placeChanged`, which may settle the pending order. The first order is placed
    // whole, and later changes are gathered.
    const isFirstOrder = this.order.pending
    const orders = this.order.placeChanged(id, this.places())
    if (isFirstOrder) this.place(orders)
    else this.gather(orders)
    if (!this.order.pending) this.endOrdering()
  }

  /** One move shows at once; those that follow it wait for each other. */
  private gather(orders: ReadonlyMap<string, number> = new Map()): void {
    for (const [id, order] of orders) this.moves.set(id, order)
    // A move at 0 s shows at once. Others at 3 s and 9 s show together at 15 s, and that starts
    // the next wait.
    if (this.gathering !== undefined || this.moves.size === 0) return
    this.place(this.moves)
    this.moves.clear()
    this.gathering = setTimeout(() => {
      this.gathering = undefined
      this.gather()
    }, GATHER_MOVES)
  }

  /**
   * Leaves `ordering` set on purpose for `watch`; only `unbind` clears it and so allows a new
   * wait.
   */
  private endOrdering(): void {
    clearTimeout(this.ordering)
    this.classList.remove('ordering')
  }

  private orderAll(): void {
    // The full order below covers everyone watched, so the gathered moves are out of date.
    this.moves.clear()
    if (this.watched.size > 0) this.place(this.order.orderAll(this.places()))
  }

  /** People who are on the screen move to their new places; those who are being put in order are not seen yet. */
  private glide(): void {
    if (this.view && !this.order.pending) glideChildren(this.view.holder, this.view.mainHolder)
  }

  private places(): Map<string, unknown> {
    return new Map(
      [...(this.view?.entries() ?? [])].flatMap(([id, entry]) => (this.watched.has(id) ? [[id, whereOf(entry)]] : [])),
    )
  }

  private place(orders: ReadonlyMap<string, number>): void {
    if (orders.size > 0) this.glide()
    for (const [id, entry] of this.view?.entries() ?? []) {
      const order = orders.get(id)
      // NOWHERE is written only to an entry that has a place or no order yet. Someone whose place
      // has just gone therefore stays where they stand until a real order comes.
      if (order !== undefined && (order !== NOWHERE || whereOf(entry) || !entry.style.order)) {
        entry.style.order = String(order)
      }
    }
  }
}

const whereOf = (entry: HTMLElement) => (entry as OzuPerson).where

// Must stay below `whereOf`: lists already in the page are upgraded during this call, and their
// first drawing may use it.
customElements.define('ozu-liveusers', OzuLiveusers)
