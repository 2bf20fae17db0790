/*
 * Turns the records of one gate topic into child elements, one for each listed object. `start`
 * builds a `Run` with the helpers for order, waiting and nearness and then subscribes; from there
 * each record goes through `take` to `put` or `drop`, which keep `items` in step with the service.
 * New items either show at once or wait among the arrivals until `reveal`, and they report back by
 * events that bubble up to the list. Far from the screen the list gives up its subscription but
 * keeps its items. `stop` has to undo one start before the next, as both use the same fields.
 */
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { textOf } from '../../gate/read'
import type { Change, Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { construct } from '../../runtime/kit/elements'
import { Arrangement } from './arrangement'
import { Arrivals } from './arrivals'
import { type Brief, parseBrief } from './brief'
import { type ListItem, trailingNumber, UNPLACED } from './list-item'
import { type Listed, readListValue } from './list-value'
import { Nearby } from './nearby'
import { rootOf, scrollerOf } from './scroller'
import { messages, watchSilence } from './silence'

declare module '../../base/bus' {
  interface BusEvents {
    /** A live list has taken a record, lost an item, or shows the first of its items. */
    listchanged: OzuList
  }
}
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/list': unknown
  }
}
declare global {
  interface HTMLElementTagNameMap {
    'ozu-list': OzuList
  }
}

/**
 * Milliseconds, used when `data-grace` is missing, zero or no number.
 */
const GRACE = 800
const LOADING_LIMIT = 8000
/** A list this far from the screen holds no subscription, px. */
const FAR = 2000
const SKELETONS = 6

/** What lives between a start and a stop. */
interface Run {
  /**
   * The attributes that this run was started with; a restart is needed only when they differ from
   * the present ones.
   */
  signature: string
  topic: string
  /** The list record; undefined when every record of the topic is an item. */
  record: string | undefined
  /**
   * Stands before "_" in list ids: "9" makes "9_101" of the object 101. When empty, the ids stay
   * bare.
   */
  prefix: string
  arrangement: Arrangement
  arrivals: Arrivals
  nearby: Nearby
  /** The record that tells places has come: the plain one counts no more. */
  hasPlaces: boolean
  /** How many items came without a place. */
  unplaced: number
}

/**
 * A live list: one item element for each object that a record of the gate lists, in the service's order.
 * <ozu-list data-topic="games_9.list" data-tiles="tiles" data-item="ozu-tableitem" data-itemtopic="gbrief_*"
 * data-itemtopic-byvalue data-empty="{Notables}"></ozu-list>
 */
export class OzuList extends HTMLElement {
  /**
   * Only `data-empty` changes without a restart. Attributes that are not named here, such as
   * `data-itemtopic`, are read when needed and take effect with the next record.
   */
  static readonly observedAttributes = ['data-topic', 'data-item', 'data-prefix', 'data-empty', 'data-tiles']

  resumedAt = 0
  private readonly items = new Map<string, ListItem>()
  /**
   * When items said that their object does not exist, by list id. It outlives a restart, and items
   * that the service merely took off the list are not entered.
   */
  private readonly deadTimes = new Map<string, number>()
  private run: Run | undefined
  private subscription: Subscription | undefined
  private observer: IntersectionObserver | undefined
  /**
   * While this is set, the list is not known to be empty, and `showCount` gives no notice.
   */
  private loading: ReturnType<typeof setTimeout> | undefined
  private notice: HTMLElement | undefined
  private paused = false
  private restarting = false

  get count(): number {
    return this.items.size
  }

  // ---- Starting and stopping

  connectedCallback(): void {
    // The handlers are arrow fields, so `disconnectedCallback` can remove the very same functions.
    this.addEventListener('itemresolved', this.resolved)
    this.addEventListener('itemresort', this.resorted)
    this.start()
  }

  disconnectedCallback(): void {
    this.removeEventListener('itemresolved', this.resolved)
    this.removeEventListener('itemresort', this.resorted)
    this.stop()
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (!this.isConnected || before === after) return
    if (name === 'data-empty') this.showCount()
    else if (!this.restarting) {
      // Several attributes change at once: one start serves them all.
      this.restarting = true
      queueMicrotask(() => {
        this.restarting = false
        // Attributes that changed and changed back need no restart, and one that
        // `connectedCallback` has already served is not started twice.
        if (!this.isConnected || this.signature === this.run?.signature) return
        this.stop()
        this.start()
      })
    }
  }

  private get signature(): string {
    const { topic = '', item = '', prefix = '', tiles = '' } = this.dataset
    return [topic, item, prefix, tiles].join('\n')
  }

  /**
   * Without a topic or an item name there is no run, and the methods that need one return early.
   * "games_9.list" gives the topic "games_9" and the record "list"; "briefs_9_tables" has no
   * record, so each of its records is an item.
   */
  private start(): void {
    const { topic: given, item, prefix } = this.dataset
    if (!given || !item) return
    const [topic = '', ...rest] = given.split('.')
    const scroller = scrollerOf(this)
    this.run = {
      signature: this.signature,
      topic,
      record: rest.join('.') || undefined,
      prefix: prefix ?? prefixOf(topic),
      arrangement: new Arrangement(this, scroller),
      arrivals: new Arrivals(
        this,
        () => Number(this.dataset.grace) || GRACE,
        (arrival, isKnown) => this.reveal(arrival, isKnown),
        items => this.run?.arrangement.sort(items),
      ),
      nearby: new Nearby(scroller, waking => this.watch(waking)),
      hasPlaces: false,
      unplaced: 0,
    }
    // The timer and the skeletons stand before the subscription, so that even an answer given
    // during `subscribe` finds them and can end them.
    this.awaitAnswer()
    this.classList.add('loading')
    for (let count = 0; count < SKELETONS; count++) construct('.skeletontile', this)
    this.subscribe(this.run)
    const area = { root: rootOf(scroller), rootMargin: `${FAR}px` }
    // Several crossings may arrive together; only the last tells where the list is now.
    this.observer = new IntersectionObserver(entries => this.pause(!entries.at(-1)?.isIntersecting), area)
    this.observer.observe(this)
  }

  private stop(): void {
    this.subscription?.release()
    this.subscription = undefined
    this.observer?.disconnect()
    this.run?.arrangement.end()
    this.run?.arrivals.end()
    this.run?.nearby.end()
    // From here on, late events and callbacks find no run and do nothing.
    this.run = undefined
    this.paused = false
    this.items.clear()
    clearTimeout(this.loading)
    this.loading = undefined
    this.classList.remove('loading')
    this.notice = undefined
    this.replaceChildren()
  }

  private subscribe(run: Run): void {
    this.subscription = wsGate.subscribe(run.topic, (value, record, change) => this.take(run, value, record, change))
  }

  /**
   * Being far away costs the subscription, not the items. On return the topic is subscribed anew,
   * and its records are matched against the items kept in `items`.
   */
  private pause(on: boolean): void {
    const { run } = this
    if (on === this.paused || !run) return
    this.paused = on
    if (on) {
      this.subscription?.release()
      this.subscription = undefined
      log(`list: ${run.topic} hidden — subscriptions dropped, ${this.count} tiles kept`)
    } else {
      this.resumedAt = Date.now()
      if (this.count > 0) log(`list: ${run.topic} shown — resubscribe over ${this.count} stale tiles`)
      this.subscribe(run)
    }
    run.nearby.off = on
  }

  /** A service that says nothing at all has not said that the list is empty. */
  private awaitAnswer(): void {
    const before = messages()
    // If the message count is still 12 after the limit, the wait begins again; at 13 the service
    // is alive, and the list may count as empty even if its own topic was silent.
    this.loading = setTimeout(() => (messages() > before ? this.endLoading() : this.awaitAnswer()), LOADING_LIMIT)
  }

  private endLoading(): void {
    clearTimeout(this.loading)
    this.loading = undefined
    this.showCount()
  }

  private endSkeletons(): void {
    // The class serves as a guard: skeletons go once per start, and the event below is fired only
    // then.
    if (!this.classList.contains('loading')) return
    this.classList.remove('loading')
    for (const skeleton of this.querySelectorAll(':scope > .skeletontile')) skeleton.remove()
    Bus.fire('listchanged', this)
  }

  // ---- Records

  private take(run: Run, value: unknown, record: string | null, { type }: Change): void {
    if (type === 'done') {
      // A topic that is not found is an answer too: the list is empty. Other endings leave the
      // items as they are.
      if (value === 'NOTFOUND') this.endLoading()
      return
    }
    // A change without a record name empties the list, since undefined reads like an empty text
    // and makes all known ids gone.
    if (record === null) this.applyList(run, undefined, false)
    else if (run.record === undefined) this.applyRecord(run, record, value)
    else if (record === this.dataset.tiles) {
      if (!run.hasPlaces) log(`list: ${run.topic} switched to .${record} — order known before briefs`)
      // Stays set until the next start, also through a pause, so a later plain record cannot undo
      // the places.
      run.hasPlaces = true
      this.applyList(run, value, true)
    } else if (record === run.record && !run.hasPlaces) this.applyList(run, value, false)
    else return
    run.arrivals.open(this.paused)
    this.endLoading()
    Bus.fire('listchanged', this)
  }

  private applyRecord(run: Run, id: string, value: unknown): void {
    const isGone = value === null || ['', '-', '0'].includes(value as string)
    if (isGone) this.drop(this.items.get(idIn(run, id)))
    else this.put(run, { id, value: textOf(value) ?? '' })
  }

  private applyList(run: Run, value: unknown, withPlaces: boolean): void {
    // Takes off the prefix and its "_", as records name bare ids: "9_101" becomes "101".
    const known = Array.from(this.items.keys(), listId => (run.prefix ? listId.slice(run.prefix.length + 1) : listId))
    const change = readListValue(value, known, withPlaces)
    if (!change) {
      log(`list: ${run.topic} sent what is no list`, 'warn')
      return
    }
    const before = this.count
    for (const id of change.gone) this.drop(this.items.get(idIn(run, id)))
    const removed = before - this.count
    for (const listed of change.put) this.put(run, listed)
    // With 5 items before, 2 dropped and 3 made, the count is 6 and this gives 6 - 5 + 2 = 3. It
    // relies on the removals being done first.
    const added = this.count - before + removed
    if (value instanceof Map && added + removed > 0) {
      log(`list: ${run.topic} sync — +${added} -${removed} (server has ${value.size})`)
    }
  }

  private put(run: Run, { id, value, order }: Listed): void {
    const listId = idIn(run, id)
    const byValue = this.dataset.itemtopicByvalue !== undefined
    const brief = byValue ? {} : parseBrief(value)
    let item = this.items.get(listId)
    // A value that yields no brief removes the object; `drop` accepts that there may be no item
    // yet.
    if (!brief) {
      this.drop(item)
      return
    }
    // The list's own place goes before the one in the brief, and a place of 0 counts as told.
    const place = order ?? (brief.o ? Number(brief.o) : undefined)
    const isNew = !item
    // Items listed by topic get rising keys from UNPLACED on, which keeps the service's order
    // until they learn better.
    if (!item) item = this.make(listId, place ?? (byValue ? UNPLACED + run.unplaced++ : 0))
    else if (place !== undefined && place !== (item.sortKey ?? 0) - (item.sortBias ?? 0)) {
      // The key includes the bias: place 7 with a bias of 100 is 107, and the comparison above
      // takes the bias off again.
      item.sortKey = place + (item.sortBias ?? 0)
      // Only a place told by the list moves the item here; one from a brief changes just the key.
      if (order !== undefined) run.arrangement.place(item)
    }
    const topic = this.topicOf(byValue ? value : listId)
    // Writing an equal value would still call the item's attribute callback, hence the comparison.
    if (topic && item.dataset.topic !== topic) item.dataset.topic = topic
    if (!byValue && value && item.dataset.brief !== value) item.dataset.brief = value
    // Comes last, so that the item has its topic and brief when it is placed.
    if (isNew) this.admit(run, item, brief)
  }

  private make(listId: string, place: number): ListItem {
    const item: ListItem = document.createElement(this.dataset.item!)
    item.listId = listId
    item.dataset.id = listId
    // Set before the item enters the page, so that it neither subscribes nor draws until this is
    // lifted.
    item.dataset.paused = 'far'
    item.sortKey = place + (item.sortBias ?? 0)
    item.sortIndex = trailingNumber(listId)
    this.items.set(listId, item)
    return item
  }

  /** An item that knows its place shows at once; the others wait for what they learn. */
  private admit(run: Run, item: ListItem, brief: Brief): void {
    const isKnown = !!brief.o || brief.legacy !== undefined
    if (!isKnown) run.arrivals.add(item)
    run.arrangement.place(item)
    if (isKnown) this.reveal(item, true)
  }

  /** "event_*" and the key, or the pattern followed by it. */
  private topicOf(key: string): string | undefined {
    const { itemtopic } = this.dataset
    if (itemtopic === undefined) return undefined
    // The function keeps a "$" in the key from being read as a replacement pattern.
    return itemtopic.includes('*') ? itemtopic.replace('*', () => key) : itemtopic + key
  }

  // ---- Items

  private reveal(item: ListItem, isKnown: boolean): void {
    const { run } = this
    if (!run) return
    this.endSkeletons()
    run.arrangement.reveal(item)
    run.nearby.watch(item)
    if (!isKnown) this.watch(item)
    if (run.arrangement.isOpening && run.arrivals.isEmpty) {
      // The captured `run` is changed, not `this.run`, which may belong to a new start by the next
      // frame.
      requestAnimationFrame(() => {
        run.arrangement.isOpening = false
      })
    }
  }

  private watch(item: ListItem): void {
    if (item.resolved === undefined) watchSilence(item, this)
  }

  private readonly resolved = ({ target, detail }: CustomEvent<{ alive: boolean }>): void => {
    const { run } = this
    const item = target as ListItem
    // Item events bubble, so those of a list nested in this one, or of an element already dropped,
    // may arrive here too.
    if (!run || !this.isOwn(item)) return
    if (detail.alive) {
      run.arrangement.place(item)
      run.arrivals.settle(item)
    } else {
      // Noted before the drop, as that fires `listchanged` and a listener may ask `deadAt` at
      // once.
      this.deadTimes.set(item.listId!, Date.now())
      this.drop(item)
    }
  }

  private readonly resorted = ({ target }: Event): void => {
    const item = target as ListItem
    const { run } = this
    if (!run || !this.isOwn(item)) return
    // Shown at the end of a list that is still filling, it would be pushed on by every comer.
    if (run.arrangement.isOpening && run.arrivals.isAsking) run.arrivals.add(item)
    run.arrangement.place(item)
  }

  drop(item: ListItem | undefined): void {
    const { run } = this
    // Deleting from the map first makes a second call return here, and events that the item sends
    // while it is removed no longer pass `isOwn`.
    if (!run || !item?.listId || !this.items.delete(item.listId)) return
    run.nearby.forget(item)
    run.arrangement.remove(item)
    run.arrivals.settle(item)
    this.showCount()
    Bus.fire('listchanged', this)
  }

  expects(item: ListItem): boolean {
    return this.isOwn(item) && !this.paused
  }

  deadAt(listId: string): number | undefined {
    return this.deadTimes.get(listId)
  }

  private isOwn(item: ListItem): boolean {
    // Compares the element and not just the id, since a dropped item may have a successor of the
    // same id.
    return item.listId !== undefined && this.items.get(item.listId) === item
  }

  /** Tells the count, and says so in words when there is nothing to see. */
  private showCount(): void {
    this.dispatchEvent(new CustomEvent('listcount', { detail: { count: this.count }, bubbles: true }))
    const isLoaded = this.loading === undefined
    // Skeletons stay while items are still waiting, even after the service has answered.
    if (isLoaded && this.run?.arrivals.isEmpty) this.endSkeletons()
    const text = this.count === 0 && isLoaded && this.dataset.empty
    this.notice?.remove()
    this.notice = text ? construct(`.emptylist ${text}`, this) : undefined
  }
}

const idIn = ({ prefix }: Run, id: string) => (prefix ? `${prefix}_${id}` : id)

/** "9" for "games_9", "room_9" for "games_room_9_tables". */
const prefixOf = (topic: string) =>
  topic
    .replace(/_tables$/, '')
    .split('_')
    .slice(1)
    .join('_')

// Comes last: defining the element upgrades lists already in the page at once, and their `start`
// needs `prefixOf`.
customElements.define('ozu-list', OzuList)
