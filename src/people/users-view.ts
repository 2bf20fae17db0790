import { messageOf } from '../base/failure'
import { log } from '../base/log'
import { markup } from '../base/markup'
import { withApostrophes } from '../base/text'
import { checkMS } from '../base/time'
import { shortid } from '../core/users/id'
import { User } from '../core/users/user'
import { numberOf, recordOf, textOf } from '../gate/read'
import { session } from '../gate/session'
import { type Content, setContent } from '../lang/phrases'
import { dayString, nameDay } from '../runtime/badges/days'
import { localBrowser } from '../runtime/client-pages'
import { icon } from '../runtime/icons'
import { construct, hide, html } from '../runtime/kit/elements'
import { cssInject } from '../runtime/styles'
import { balanceOf, type Entry, makeEntry, searchText, showBalanceOn } from './users/card'
import { Userlist } from './users/list'
import type { FixedAction, Item, ItemRecord, ListOptions, UsersviewOptions } from './users/options'
import { Remote } from './users/remote'
import { Selection } from './users/selection'
import { Sorting } from './users/sorting'
import { SHORTEST_SEARCH, textIndex } from './users/text-index'
import { prepareTransactions } from './users/transactions'

export { fullid } from './users/list'
export type * from './users/options'
export { shortid }

/** Gives the pages of a long list: { __type: 'datalist', __data: rows, __nextid }. */
export interface PagedSource {
  get(nextId?: string): Promise<unknown>
  mainvalue?: string | undefined
}

export interface FirstItems {
  popular?: readonly Item[] | undefined
  prefetch?: readonly Item[] | undefined
  apiOptions?: object | undefined
}

/** So many cards are laid out at first, and so many more whenever the list is scrolled to its end. */
const BATCH = 100
/** Popular people stand before everybody, and items that came before the fetch before them. */
const POPULAR_ORDER = -100
const PINNED_ORDER = -1000

/** The one list of people and of things shaped like people: it draws each card once, then orders, filters and chooses. */
export class Usersview extends Userlist {
  static readonly prepareTransactions = prepareTransactions

  /** The API path of `fetch`. */
  apiFetch: string | undefined
  filterText = ''
  readonly win = this.mainHolder.closest<HTMLElement>('.bigwindow') ?? undefined
  readonly more = construct('button.showmore.hideempty.control[type=button]', () => this.showMore(), this.mainHolder)
  readonly sorting: Sorting
  private readonly selection: Selection
  private readonly remote = new Remote(this)
  private readonly items = new Map<string, Entry>()
  private readonly dayTitles = new Map<string, HTMLElement>()
  private readonly end = construct('.listend', this.holder)
  private readonly empty = construct('.listempty.hideempty', this.holder)
  private emptyText: Content
  private shown: readonly Entry[] = []
  private popular: readonly string[] = []
  private pinned: ReadonlySet<string> = new Set()
  private skipIds: ReadonlySet<string> = new Set()
  private laidOut = BATCH
  private showedAll = false
  private source: PagedSource | undefined
  private nextId: string | undefined
  private fixedList: HTMLElement | undefined
  private rows = 0

  constructor(options: UsersviewOptions = {}) {
    super(options)
    void cssInject('usersview')
    const { classes, closebutton, filterInput, filtersHolder, avatar } = options
    this.holder.classList.add('managed', ...(classes?.split(' ').filter(Boolean) ?? []))
    this.sorting = new Sorting(filtersHolder, this.win?.id, () => this.arrange())
    this.selection = new Selection(options, this.cards, this.win, () => this.showFixed())
    this.fixedList = options.fixedList
    this.mainHolder.addEventListener('click', event => this.click(event))
    for (const part of [this.holder, filterInput]) part?.addEventListener('keydown', event => this.key(event))
    filterInput?.addEventListener('input', () => this.filterChanged())
    if (closebutton) {
      html(
        markup`<button type="button" class="closebutton" data-closeselect="close" aria-label="{Close}">${icon('close')}</button>`,
        this.mainHolder,
      )
    }
    if (avatar) followPictures(new WeakRef(this))
    new IntersectionObserver(([end]) => end?.isIntersecting && this.layOutMore(), { rootMargin: '400px' }).observe(
      this.end,
    )
  }

  get selected(): ReadonlySet<string> {
    return this.selection.ids
  }

  // ---- Listing

  /** Lists the items in their order. Cards that stand already are moved, not made again. */
  setUsers(list: Iterable<Item> | ReadonlyMap<string, unknown> | null | undefined, options: ListOptions = {}): void {
    if (!list) return
    const { mode, clear = this.options.usedaystring && mode !== 'append', popular, exclude } = options
    if (clear || mode === 'clear') this.clear()
    if (popular) this.popular = typeof popular === 'string' ? popular.split(',').filter(Boolean) : popular.map(String)
    if (mode !== 'append') for (const entry of this.items.values()) entry.wanted = this.isKept(entry)
    const excluded = new Set([...(exclude?.map(String) ?? []), !this.options.withme && session.uid])
    let order = mode === 'append' ? this.items.size : 0
    for (const given of list instanceof Map ? list.keys() : (list as Iterable<Item>)) {
      const item = typeof given === 'object' ? given : { id: given }
      const id = shortid(textOf(item.id ?? item.itemid) ?? `row${++this.rows}`)
      if (excluded.has(id)) continue
      if (item.search) textIndex.add(id, item.search)
      Object.assign(this.entryOf(id, item, options), { order: ++order, rank: undefined, wanted: true })
    }
    this.nextId = options.showmore
    this.sorting.counted(this.count)
    this.updateFriends()
    this.arrange()
    super.show()
  }

  append(list: Iterable<Item>): void {
    this.setUsers(list)
  }

  parse(text: string, separator = ' '): void {
    this.setUsers(text.split(separator).filter(Boolean))
  }

  override add(given: Item): void {
    const item = typeof given === 'object' ? given : { id: given }
    const id = String(item.id ?? item.itemid)
    if (this.items.has(id)) return
    const rank = this.popular.indexOf(id)
    this.entryOf(id, item, {}).order =
      numberOf(item._priority ?? item.priority) ?? (rank < 0 ? undefined : rank + POPULAR_ORDER)
    this.arrangeSoon()
  }

  /** Somebody whom the service knows by exactly this text. */
  addStrictHit(id: string, text: string): void {
    if (id === session.uid && !this.options.withme) return
    const entry = this.entryOf(id, { id }, {})
    entry.card.dataset.stricthit = text
    entry.wanted = text === this.filterText
    this.arrange()
  }

  override clear(): void {
    super.clear()
    for (const title of this.dayTitles.values()) title.remove()
    this.dayTitles.clear()
    this.laidOut = BATCH
  }

  override show(): void {
    super.show()
    this.remote.lookedUp.clear()
    this.showFixed()
  }

  /** What stands in the list while no card does. */
  onEmpty(content: Content): void {
    this.emptyText = content
    this.arrange()
  }

  updateBalance(card: HTMLElement, balance: number): void {
    showBalanceOn(card, balance)
    this.arrangeSoon()
  }

  protected override drop(id: string): void {
    super.drop(id)
    this.items.delete(id)
    this.arrangeSoon()
  }

  private entryOf(id: string, item: ItemRecord, options: ListOptions): Entry {
    const known = this.items.get(id)
    const balance = balanceOf(item)
    if (known && balance !== undefined) showBalanceOn(known.card, balance)
    const line = item.undername ? known?.card.querySelector('.undername') : undefined
    if (line) setContent(line, item.undername)
    if (known?.user) User.set({ ...item, id })
    if (known) return known
    const entry = makeEntry(id, item, this.options, options)
    this.items.set(id, entry)
    this.cards.set(id, entry.card)
    this.selection.mark(id)
    if (this.options.usedaystring && item.time) this.titleDay(entry.card, dayString(checkMS(item.time)))
    this.holder.append(entry.card)
    // Read now, so that the first typed letter need not read them all.
    if (this.options.filterInput) searchText(entry)
    return entry
  }

  private titleDay(card: HTMLElement, day: string): void {
    card.dataset.daystring = day
    if (this.dayTitles.has(day)) return
    const title = construct('.listdaytitle', this.holder)
    nameDay(title, day)
    this.dayTitles.set(day, title)
  }

  /** What a new list does not hide. */
  private isKept({ id, card }: Entry): boolean {
    return this.filterText ? card.dataset.stricthit === this.filterText : this.pinned.has(id)
  }

  // ---- Fetching

  fetch(apiOptions?: object): Promise<void> {
    return this.remote.fetch(apiOptions)
  }

  /** Lists what is known at once, then what the service says. */
  async beforeShow({ popular = [], prefetch = [], apiOptions }: FirstItems): Promise<void> {
    const first = [...popular, ...prefetch]
    this.remote.callbackdata = undefined
    this.pinned = new Set(first.map(item => shortid(String(typeof item === 'object' ? item.id : item))))
    this.setUsers(first)
    await this.fetch(apiOptions)
  }

  showLoading(on: boolean): void {
    this.mainHolder.closest('.listholder')?.querySelector('.loading')?.toggleAttribute('hidden', !on)
    this.drawEmpty()
  }

  setTransactions(rows: unknown): void {
    this.setUsers(prepareTransactions(rows), { clear: true, mainvalue: 'amount' })
  }

  fillData(source: PagedSource): Promise<void> {
    this.source = source
    return this.loadPage(source)
  }

  private async loadPage(source: PagedSource, id?: string): Promise<void> {
    this.more.disabled = true
    const page = recordOf(
      await source.get(id).catch(failure => log(`usersview: a page of the list failed: ${messageOf(failure)}`)),
    )
    this.more.disabled = false
    if (source !== this.source || page.__type !== 'datalist') return
    const options: ListOptions = {
      mode: id ? 'append' : 'clear',
      mainvalue: source.mainvalue,
      showmore: textOf(page.__nextid),
    }
    this.setUsers(prepareTransactions(page), options)
  }

  private showMore(): void {
    if (this.source && this.nextId) void this.loadPage(this.source, this.nextId)
    else {
      this.showedAll = true
      this.arrange()
    }
  }

  // ---- Filtering

  /** Takes the filter field's text. */
  filterChanged(): void {
    const typed = this.options.filterInput?.value.trim().toLowerCase().replace(/\s+/g, ' ') ?? ''
    this.filterText = withApostrophes(typed)
    this.showFixed()
    this.filterElements()
    this.remote.typed(this.filterText, this.shown.length > 0)
  }

  filterElements(): void {
    const text = this.filterText
    const ranks = new Map(textIndex.search(text)?.map((id, index) => [id, index]))
    for (const entry of this.items.values()) {
      const { stricthit } = entry.card.dataset
      entry.rank = ranks.get(entry.id)
      // Somebody who was only looked up belongs to that one text.
      const isStranger = stricthit !== undefined && entry.order === undefined
      entry.wanted =
        stricthit === text || (!isStranger && (!text || entry.rank !== undefined || searchText(entry).includes(text)))
    }
    this.laidOut = BATCH
    this.arrange()
  }

  /** Hides these people, named by id or as "user_17". */
  setSkip(ids: Iterable<string | number> = []): void {
    this.skipIds = new Set([...ids].map(id => shortid(String(id))))
    this.arrange()
  }

  // ---- Choosing

  setSelection(ids: Iterable<string | number> = []): void {
    this.clearSelection()
    this.selection.set(ids)
  }

  clearSelection(): void {
    this.selection.set([])
    const { filterInput } = this.options
    if (!filterInput?.value) return
    filterInput.value = this.filterText = ''
    this.filterElements()
    this.showFixed()
  }

  setFixedList(actions: readonly FixedAction[] = [], holder?: HTMLElement): void {
    this.fixedList ??= holder
    const lines = actions.map(
      ({ action, caption }) =>
        markup`<button type="button" class="control" data-closeselect="${action}">${caption}</button>`,
    )
    if (this.fixedList) setContent(this.fixedList, markup`${lines}`)
    this.showFixed()
  }

  private showFixed(): void {
    this.fixedList?.toggleAttribute('hidden', this.filterText !== '' || this.selected.size > 0)
  }

  private click(event: MouseEvent): void {
    const entry = this.items.get((event.target as Element).closest<HTMLElement>('.viewelement')?.dataset.vid ?? '')
    const { onclick, multiselect } = this.options
    if (!entry || (typeof onclick !== 'function' && !multiselect)) return
    event.stopPropagation()
    const { card, item } = entry
    if (typeof onclick !== 'function') this.selection.toggle(entry.id)
    else if (card.dataset.openlocalbrowser) localBrowser(card.dataset.openlocalbrowser)
    else onclick(event, card, item)
  }

  private key(event: KeyboardEvent): void {
    const { filterInput } = this.options
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      const next = this.shown.findIndex(({ card }) => card === event.target) + step
      ;(next < 0 ? filterInput : this.shown[next]?.card)?.focus()
      event.preventDefault()
    }
    if (event.key !== 'Enter' || event.target !== filterInput) return
    if (this.filterText.length < SHORTEST_SEARCH || this.selected.size > 0) return
    const [only, second] = this.shown
    if (!only || second) this.remote.hurry()
    else if (this.options.closeselect && this.win) void hide(this.win, only.id)
    else only.card.click()
    event.preventDefault()
  }

  // ---- Drawing

  private isArranging = false

  private arrangeSoon(): void {
    if (this.isArranging) return
    this.isArranging = true
    queueMicrotask(() => this.isArranging && this.arrange())
  }

  /** Shows the cards that are wanted, in their order. Of a long list only the beginning is laid out. */
  arrange(): void {
    this.isArranging = false
    const { maxvisible, avatar } = this.options
    const wanted = [...this.items.values()].filter(
      ({ id, card, wanted }) => wanted && !this.skipIds.has(id) && !this.sorting.hides(card),
    )
    const seen = avatar && !this.showedAll ? wanted.filter(({ user }) => user?.hasPicture) : wanted
    const orders = new Map(seen.map(entry => [entry, this.orderOf(entry)]))
    seen.sort((a, b) => orders.get(a)! - orders.get(b)!)
    this.shown = maxvisible && !this.showedAll ? seen.slice(0, maxvisible === 2 ? 2 : 5) : seen
    const drawn = new Set(this.shown.slice(0, this.laidOut))
    for (const entry of this.items.values()) entry.card.classList.toggle('visible', drawn.has(entry))
    for (const entry of drawn) entry.card.style.order = String(orders.get(entry))
    this.drawDividers([...drawn])
    const rest = wanted.length - this.shown.length
    setContent(this.more, this.nextId ? '{More}...' : rest > 0 && !this.source ? `+${rest}` : '')
    this.drawEmpty()
  }

  private orderOf({ id, card, rank, order = 0 }: Entry): number {
    if (Number(card.dataset.badge) > 0) return -1
    if (rank !== undefined) return rank - this.items.size
    return this.sorting.orderOf(card) ?? order + (this.pinned.has(id) ? PINNED_ORDER : 0)
  }

  private drawDividers(drawn: readonly Entry[]): void {
    for (const [day, title] of this.dayTitles) {
      const first = drawn.find(({ card }) => card.dataset.daystring === day)
      title.hidden = !first
      title.style.order = first?.card.style.order ?? ''
    }
    const lastPopular = drawn.findLast(({ id }) => this.popular.includes(id))
    for (const entry of drawn) entry.card.classList.toggle('lastpopular', entry === lastPopular && !this.filterText)
  }

  private drawEmpty(): void {
    const isEmpty = this.shown.length === 0 && !this.remote.isBusy
    const text = this.remote.isLost ? '{Noanswertryagain}' : this.filterText ? '{Nothingfound}' : this.emptyText
    setContent(this.empty, isEmpty ? text : '')
  }

  private layOutMore(): void {
    if (this.laidOut >= this.shown.length) return
    this.laidOut += BATCH
    this.arrange()
  }
}

/** The view is held weakly: nobody tells when it is done with. */
function followPictures(held: WeakRef<Usersview>): void {
  document.addEventListener('avatarupdated', function arrange(event) {
    const view = held.deref()
    if (!view) document.removeEventListener('avatarupdated', arrange)
    else if ((event as CustomEvent<User>).detail.hasPicture) view.arrange()
  })
}
